// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';

/**
 * Calls to vi.mock are lifted above the other statements, so the spy its factory returns must be
 * hoisted with them.
 */
const showToast = vi.hoisted(() => vi.fn());
vi.mock('./toast', () => ({ showToast }));
const { tellCutPastes } = await import('./long-paste');

test('whoever pastes more than a field holds hears how much is missing', () => {
  const field = Object.assign(document.createElement('input'), { maxLength: 60 });
  document.body.append(field);
  tellCutPastes();
  const paste = (length: number): void => {
    const clipboardData = { getData: () => '字'.repeat(length) };
    field.dispatchEvent(Object.assign(new Event('paste', { bubbles: true }), { clipboardData }));
  };
  paste(60);
  expect(showToast).not.toHaveBeenCalled();
  // The dispatched event types nothing, so the field is still empty: room is 60, and 75 - 60
  // leaves 15.
  paste(75);
  expect(showToast.mock.lastCall![0]).toContain('最后 15 字没有贴进来');
});
