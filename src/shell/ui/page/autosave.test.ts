// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Autosave } from './autosave';

// Fake timers replace `Date` too, which `soon()` reads to measure the longest wait.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function typeFor(autosave: Autosave, ms: number): void {
  for (let time = 0; time < ms; time += 100) {
    autosave.soon();
    vi.advanceTimersByTime(100);
  }
}

test('it saves after a pause, while typing goes on for long, and before the window is left', () => {
  const save = vi.fn();
  const autosave = new Autosave(save, { pause: 600, longest: 5000 });
  typeFor(autosave, 1000);
  expect(save).toHaveBeenCalledTimes(0);
  vi.advanceTimersByTime(600);
  expect(save).toHaveBeenCalledTimes(1);
  // Typing starts at 1600 ms, so the limit saves at 6600; the last two changes start a new wait.
  typeFor(autosave, 5200);
  expect(save).toHaveBeenCalledTimes(2);
  window.dispatchEvent(new Event('beforeunload'));
  // `beforeunload` has already flushed that wait, so `blur` adds no save.
  window.dispatchEvent(new Event('blur'));
  expect(save).toHaveBeenCalledTimes(3);
  autosave.soon();
  autosave.cancel();
  vi.runAllTimers();
  expect(save).toHaveBeenCalledTimes(3);
});
