/*
 * Checks the order in which notices reach a page, with a fake window whose load events the test
 * fires by hand. The bridge only records titles, so `sent` shows what has really gone out at each
 * step.
 */
import { expect, test } from 'vitest';
import type { MainContext } from '../../../shell/start/main/context';
import { MainPage } from './main-page';

test('a notice waits for a page that is still loading, at the start and when it reloads', () => {
  const sent: unknown[] = [];
  const listeners: Record<string, () => void> = {};
  const mainWindow = {
    isDestroyed: () => false,
    on: (event: string, listener: () => void) => {
      listeners[event] = listener;
    },
  };
  const bridge = { send: (_window: unknown, _channel: string, { title }: { title: string }) => sent.push(title) };
  // The window counts as loading from here on, so 'a' waits although no 'start-loading' came.
  const page = new MainPage({ bridge, life: { mainWindow } } as unknown as MainContext);
  const notify = (title: string) => page.send('agent-progress', { type: 'notify', title, body: '' });
  notify('a');
  expect(sent).toEqual([]);
  listeners['finish-load']!();
  notify('b');
  expect(sent).toEqual(['a', 'b']);
  listeners['start-loading']!();
  notify('c');
  expect(sent).toEqual(['a', 'b']);
  listeners['finish-load']!();
  expect(sent).toEqual(['a', 'b', 'c']);
});
