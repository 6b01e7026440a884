// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { el } from '../../../base/dom/page/elements';
import { readPet } from '../shared/record';
import { say, startTalking, stopTalking } from './quote';

// `say` refuses to speak without a pet, so the test supplies a fresh one instead of starting the
// real one.
vi.mock('./pet', () => ({ currentPet: () => readPet(undefined, '2026-03-11') }));

test('whoever leaves in the middle of a sentence finds it whole', () => {
  // The hour matters as well, since `say` asks `mayTalk` about it.
  vi.useFakeTimers({ now: new Date('2026-03-11T15:00:00') });
  document.body.append(el('p', { id: 'pet-page-quote' }));
  startTalking();
  say('今天也要好好吃饭');
  // The first step shows no letter, then one comes every 90 ms: after 300 ms there are three.
  vi.advanceTimersByTime(300);
  const text = (): string | null => document.body.textContent;
  expect(text()).toBe('今天也要'.slice(0, text()!.length));
  stopTalking();
  expect(text()).toBe('今天也要好好吃饭');
  vi.useRealTimers();
});
