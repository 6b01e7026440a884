// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { el } from '../../../base/dom/page/elements';
import { Store } from '../../store/page/store';
import { getWelcomePhrases, startWelcomeTypewriter, stopWelcomeTypewriter } from './typewriter';

const title = el('h1');

beforeEach(() => {
  vi.useFakeTimers();
  // The typewriter stops by itself when its title is not in the page.
  document.body.append(title);
});
afterEach(() => {
  // Before the real timers return, since the pending step belongs to the fake ones.
  stopWelcomeTypewriter(title);
  vi.useRealTimers();
});

/** What the title shows, one entry for each change. */
function watch(milliseconds: number): string[] {
  const seen = [title.textContent];
  // Steps of 10 ms are finer than the shortest pause, 50 ms for deleting, so no change is missed.
  for (let passed = 0; passed < milliseconds; passed += 10) {
    vi.advanceTimersByTime(10);
    if (title.textContent !== seen.at(-1)) seen.push(title.textContent);
  }
  return seen;
}

test('greets by the hour and by name', () => {
  const at = (time: string): string => {
    vi.setSystemTime(new Date(`2026-03-01T${time}:00`));
    return getWelcomePhrases()[0]!;
  };
  expect(['05:30', '12:00', '22:59', '23:00'].map(at)).toEqual([
    '早上好，朋友 ✦',
    '下午好，朋友 ✦',
    '晚上好，朋友 ✦',
    '夜深了，朋友 ✦',
  ]);
  void Store.save('userName', ' 小满 ');
  expect(at('08:00')).toBe('早上好，小满 ✦');
});

test('types, holds and deletes phrase after phrase, whole characters at a time', () => {
  startWelcomeTypewriter(title, ['早🌱', '好'], { holdDuration: 500 });
  expect(title.textContent).toBe('早');
  // The changes come at 90, 590, 640, 730 and 1230 ms; the first phrase would begin again at 1320,
  // just after the watch ends.
  expect(watch(1300)).toEqual(['早', '早🌱', '早', '', '好', '']);
});

test('only the last animation drives a title, and a stopped one leaves its text', () => {
  const stopFirst = startWelcomeTypewriter(title, ['一二三']);
  startWelcomeTypewriter(title, ['四五六']);
  // The first animation is already replaced, so its late stop must not touch the second.
  stopFirst();
  expect(watch(200)).toEqual(['四', '四五', '四五六']);
  stopWelcomeTypewriter(title);
  expect(watch(10_000)).toEqual(['四五六']);
  expect(title.className).toBe('');
});
