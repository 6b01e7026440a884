// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { el } from '../../../../base/dom/page/elements';
import { reducedMotion } from './core';
import { plainToast, toast } from './toasts';

beforeEach(() => {
  // Notices leave by timers and compare nothing with real time, so faked ones can skip a minute.
  vi.useFakeTimers();
  document.body.replaceChildren(el('div', { id: 'toast-container' }));
});
afterEach(() => {
  vi.useRealTimers();
  reducedMotion.forced = null;
});

/**
 * 87 characters: 1.2 + 87 × 0.12 = 11.64 s to read, far more than the 3 s asked for.
 */
const LONG = '工作区的三个文件在别处被改过，Lorwen 没有覆盖它们。'.repeat(3);
const count = (): number => document.querySelectorAll('.toast').length;

const moving = (text: string) => toast('info', text, 3);
const still = (text: string) => {
  reducedMotion.forced = true;
  toast('info', text, 3);
};
const plain = (text: string) => plainToast('info', text, 3);

test.each([
  ['moving', moving],
  ['still', still],
  ['without animations', plain],
])('a short notice goes soon, a long one can be read, and one under the pointer stays: %s', (_how, show) => {
  show('已保存');
  // Enough for the slowest way: 3 s, 0.32 s to arrive and 0.25 s to leave.
  vi.advanceTimersByTime(4000);
  expect(count()).toBe(0);

  show(LONG);
  vi.advanceTimersByTime(8000);
  expect(count()).toBe(1);
  // jsdom lays nothing out, so the notice is given a place, and the pointer is put inside it.
  const place = { left: 300, right: 900, top: 18, bottom: 60 } as DOMRect;
  vi.spyOn(document.querySelector('.toast')!, 'getBoundingClientRect').mockReturnValue(place);
  document.dispatchEvent(new MouseEvent('pointermove', { clientX: 400, clientY: 40 }));
  vi.advanceTimersByTime(60_000);
  expect(count()).toBe(1);
  document.documentElement.dispatchEvent(new MouseEvent('pointerleave'));
  // The next look comes within 300 ms, and leaving takes 250 ms more.
  vi.advanceTimersByTime(1000);
  expect(count()).toBe(0);
});
