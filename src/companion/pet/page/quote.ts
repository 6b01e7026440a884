import { byId } from '../../../base/dom/page/elements';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { mayTalk } from '../shared/behavior';
import { type Behaved, PetSpeech } from '../shared/speech';
import { currentPet } from './pet';

const LETTER_MS = 90;
/** The style sheet sets them around every line. */
const BRACKETS = 2;
const LOOK_ROUND_MS = 30_000;
const MAX_RECENT = 20;

const speech = new PetSpeech();
let recent: Behaved[] = [];
let lookingRound: ReturnType<typeof setInterval> | undefined;
let typing: ReturnType<typeof setInterval> | undefined;
/** What it says, also while only half of it is there. */
let sentence = '';

/** What the user does elsewhere gives the pet something to say. */
export function noteBehavior(type: PetBusDetail['type']): void {
  recent = [...recent, { type, at: Date.now() }].slice(-MAX_RECENT);
  speakUp();
}

/** Says what comes to its mind; often nothing. */
function speakUp(): void {
  const pet = currentPet();
  const line = pet && lookingRound && speech.line({ ...pet, recent }, Date.now());
  if (line) say(line);
}

/** The pet talks on its page alone. */
export function startTalking(): void {
  clearInterval(lookingRound);
  lookingRound = setInterval(speakUp, LOOK_ROUND_MS);
  const quote = byId('pet-page-quote');
  if (quote) quote.textContent ||= '……';
  speakUp();
}

export function stopTalking(): void {
  clearInterval(lookingRound);
  lookingRound = undefined;
  endTyping();
}

/** Whoever leaves in the middle of a sentence finds it whole. */
function endTyping(): void {
  clearInterval(typing);
  const quote = byId('pet-page-quote');
  quote?.classList.remove('quote-typing');
  if (quote && sentence) quote.textContent = sentence;
}

/** Types a line letter by letter. False: it isn't there to say it, or wants to be quiet. */
export function say(line: string): boolean {
  const pet = currentPet();
  const quote = byId('pet-page-quote');
  if (!pet || !quote || !lookingRound || !mayTalk(pet.behavior, new Date().getHours())) return false;
  endTyping();
  sentence = line;
  const letters = [...line];
  let shown = Motion.reduce ? letters.length : 0;
  const next = (): void => {
    quote.textContent = letters.slice(0, shown++).join('');
    if (shown > letters.length) endTyping();
  };
  quote.style.setProperty('--letters', String(letters.length + BRACKETS));
  quote.classList.add('quote-typing');
  typing = setInterval(next, LETTER_MS);
  next();
  return true;
}
