import { steadyNow } from '../../../base/data/shared/steady-time';
import { byId } from '../../../base/dom/page/elements';
import type { Ms } from '../../../shell/store/shared/records';
import type { Mate } from '../../engine/page/api';
import { Clicks } from '../shared/clicks';
import { Cooldowns } from '../shared/cooldowns';
import { careFor } from './interactions';
import { faceLater, keepFace, pageMate, settle } from './mood';

type Timer = ReturnType<typeof setTimeout> | undefined;

const ASLEEP = '00';
const CALM = '02';

/** After a gesture the next one waits. A flip and a drop don't. */
const REST_MS = 800;
const DIZZY_LOCK_MS = 8000;
const DIZZY_RETRY_MS = 250;

let lastGesture: Ms = 0;
let dizzyLockedUntil: Ms = 0;

const cooldowns = new Cooldowns();
let pendingDizzy: Timer;
const effectTimers = new Map<string, Timer>();

export const petElement = (): HTMLElement | null => byId('pet-page-avatar-stage');
const isAsleep = (mate: Mate): boolean => mate.emotionId === ASLEEP;
const isResting = (): boolean => steadyNow() - lastGesture < REST_MS;

const calmDown = (ms: number): void => faceLater(CALM, ms, settle);

/** A pointer moving about wakes it gently. */
export function wakeUp(mate: Mate): void {
  if (isAsleep(mate)) calmDown(0);
}

interface Act {
  emotion?: string;
  antic?: string;
  /** Until the face is calm again, in ms. */
  lasts: number;
  /** Holds back the next gesture. */
  marks?: false;
}

function perform(mate: Mate, { emotion, antic, lasts, marks }: Act): void {
  if (marks !== false) lastGesture = steadyNow();
  if (emotion) mate.setEmotion(emotion);
  if (antic) mate.antic(antic);
  mate.keepAlive();
  calmDown(lasts);
}

/** A class that plays a movement of the whole pet; setting it again lets it run on. */
function playEffect(name: string, ms: number): void {
  petElement()?.classList.add(name);
  clearTimeout(effectTimers.get(name));
  effectTimers.set(
    name,
    setTimeout(() => petElement()?.classList.remove(name), ms),
  );
}

/** Woken by a poke it glares, and sleeps on. */
function glare(mate: Mate): void {
  lastGesture = steadyNow();
  mate.setEmotion('01');
  faceLater('03', 800, () => faceLater(ASLEEP, 900));
}

function poke(): void {
  const mate = pageMate();
  if (!mate || isResting()) return;
  if (isAsleep(mate)) glare(mate);
  else perform(mate, { emotion: '03', lasts: 1800 });
}

function hop(): void {
  const mate = pageMate();
  if (!mate || isResting()) return;
  mate.setActive(true);
  mate.celebrate();
  perform(mate, { emotion: '10', lasts: 2400 });
}

/** The one gesture that counts as care. */
function pat(): void {
  const mate = pageMate();
  if (!mate || isResting()) return;
  careFor('pet', null, true);
  perform(mate, { emotion: '10', antic: 'pat', lasts: 2800 });
}

function flip(): void {
  const mate = pageMate();
  if (!mate || !cooldowns.begin('flip')) return;
  perform(mate, { emotion: '21', antic: 'shiver', lasts: 2200 });
  playEffect('pet-flip-shake', 900);
}

export function giveCandy(): void {
  clicks.forget();
  const mate = pageMate();
  if (!mate || isResting() || !cooldowns.begin('candy')) return;
  perform(mate, { emotion: '98', lasts: 2400 });
}

export function lift(): void {
  const mate = pageMate();
  if (!mate) return;
  lastGesture = steadyNow();
  clearTimeout(pendingDizzy);
  keepFace();
  mate.setEmotion('34');
  petElement()?.classList.add('pet-held');
}

export function drop(): void {
  petElement()?.classList.remove('pet-held');
  const mate = pageMate();
  if (!mate) return;
  playEffect('pet-drop-bounce', 1100);
  perform(mate, { emotion: '12', lasts: 2600, marks: false });
}

const clicks = new Clicks({ one: poke, two: hop, more: pat, flurry: flip });

export function clickPet(): void {
  const mate = pageMate();
  if (!mate) return;
  if (isAsleep(mate)) {
    clicks.forget();
    if (!isResting()) glare(mate);
  } else clicks.click();
}

/** What a waved pointer does to the pet. Unlike clicks it never interrupts a motion. */
export function tease(kind: 'excited' | 'dizzy'): void {
  const mate = pageMate();
  if (!mate || steadyNow() < dizzyLockedUntil) return;
  if (isAsleep(mate)) calmDown(0);
  else if (kind === 'dizzy') makeDizzy(mate);
  else if (!mate.acting() && !isResting()) perform(mate, { emotion: '10', lasts: 1800, marks: false });
}

function makeDizzy(mate: Mate): void {
  clearTimeout(pendingDizzy);
  if (mate.acting()) {
    pendingDizzy = setTimeout(() => tease('dizzy'), DIZZY_RETRY_MS);
    return;
  }
  dizzyLockedUntil = steadyNow() + DIZZY_LOCK_MS;
  if (!isResting()) perform(mate, { antic: 'whirl', lasts: 5200 });
}

/** Ends everything that waits. The locks go on. */
export function endGestures(): void {
  for (const timer of [pendingDizzy, ...effectTimers.values()]) clearTimeout(timer);
  clicks.forget();
  dizzyLockedUntil = 0;
  petElement()?.classList.remove('pet-held', 'pet-flip-shake', 'pet-drop-bounce');
}
