/*
 * Places a character on the home page and answers a click on its stage with a celebration and a
 * random spoken line. The character is looked up in instances at each use, so the delayed step
 * deals with whichever one is there by then.
 */
import { oneOf } from '../../../base/data/shared/random';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { sleepAfterOf } from '../shared/idle-times';
import { createNamed, instances, updateActivity } from './avatars';
import { showSpeech } from './speech-line';

const QUOTES = [
  '今天想聊点什么？',
  '我在这里陪着你。',
  '有什么我可以帮你的吗？',
  '你来了，真好。',
  '慢慢说，不着急。',
] as const;

/** How long a click keeps it happy. */
const HAPPY_MS = 1400;

/** The character on the home page, when that page has a place for it. */
export function createWelcome(): void {
  const stage = byId('welcome-avatar-stage');
  if (!stage) return;
  const sleepAfter = sleepAfterOf(Store.load('petState')?.behavior);
  createNamed('welcome', stage, { idle: { standbyAfter: 45_000, sleepAfter } });
  stage.addEventListener('click', () => greet(stage));
}

function greet(stage: HTMLElement): void {
  const mate = instances.welcome?.mate;
  mate?.celebrate();
  mate?.setEmotion('10');
  updateActivity();
  void showSpeech(stage, oneOf(QUOTES));
  setTimeout(() => {
    const now = instances.welcome?.mate;
    // An emotion that came in the meantime stays. Each click has its own timer: after clicks at 0
    // and 1000 ms the first timer already ends the smile at 1400 ms.
    if (now?.emotionId === '10') now.setEmotion('02');
  }, HAPPY_MS);
}
