// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { modules } from '../../modules/page/modules';
import { registerPage } from './pages';
import { listenForShortcuts } from './shortcuts';

// Each `hold` sends one press and two repeats. "e" acts on the press alone, and so does "z" while
// no page undoes anything. On `workmode`, `undo` answers true to all three, so the recycle bin
// isn't asked again: 1, 1 and 3.
test('a key held down acts once; only undoing on a page goes on', () => {
  const acts = { exportData: vi.fn(), restoreLatestFromTrash: vi.fn() };
  const undo = vi.fn(() => true);
  Object.assign(modules, acts);
  registerPage({ route: 'workmode', undo });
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
  location.hash = '#workmode';
  hold('z');
  expect([acts.exportData, acts.restoreLatestFromTrash, undo].map((act) => act.mock.calls.length)).toEqual([1, 1, 3]);
});
