// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { onEnter } from './keys';

// The time of the last Enter is shared by all fields. Only the first row sets it, as the others
// return earlier; a further row that should act could fall within its 500 ms.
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

test('two quick presses act once, also when the first has led to another field, and the next entry counts again', () => {
  const fields = [document.createElement('input'), document.createElement('input')];
  const act = vi.fn();
  for (const field of fields) onEnter(field, act);
  const type = (text: string): void => {
    fields[0]!.value = text;
    fields[0]!.dispatchEvent(new Event('input'));
  };
  // Typing forgets the last Enter, so the first field acts in each round; the press in the second
  // follows at once and is dropped. Two rounds give two calls.
  for (const text of ['午饭 20', '打车 15']) {
    type(text);
    for (const field of fields) field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  }
  expect(act).toHaveBeenCalledTimes(2);
  type('held');
  // A held key repeats its event: only the first of these three acts, from 2 calls to 3.
  for (const repeat of [false, true, true])
    fields[0]!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', repeat }));
  expect(act).toHaveBeenCalledTimes(3);
});
