// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { onEnter } from './keys';

test.each([
  ['Enter', {}, 1],
  ['Enter that picks a candidate', { isComposing: true }, 0],
  ['Enter of an input method that only tells its key code', { keyCode: 229 }, 0],
  ['Shift+Enter', { shiftKey: true }, 0],
])('%s acts %o: %i times', (_, details, times) => {
  const field = document.createElement('input');
  const act = vi.fn();
  onEnter(field, act);
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', ...details }));
  expect(act).toHaveBeenCalledTimes(times);
});
