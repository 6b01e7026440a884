// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modules } from '../../modules/page/modules';
import { listenForShortcuts } from './shortcuts';

test('a key held down acts once; only undoing in work mode goes on', () => {
  const acts = { exportData: vi.fn(), restoreLatestFromTrash: vi.fn() };
  const undoShortcut = vi.fn(() => true);
  Object.assign(modules, acts, { WM: { undoShortcut } });
  listenForShortcuts();
  const hold = (key: string): void => {
    for (const repeat of [false, true, true]) {
      const event = new KeyboardEvent('keydown', { key, ctrlKey: true, repeat, cancelable: true, bubbles: true });
      document.body.dispatchEvent(event);
      expect(event.defaultPrevented).toBe(true);
    }
  };
  hold('e');
  hold('z');
  document.body.className = 'workmode-module-active';
  hold('z');
  expect([acts.exportData, acts.restoreLatestFromTrash, undoShortcut].map((act) => act.mock.calls.length)).toEqual([
    1, 1, 3,
  ]);
});
