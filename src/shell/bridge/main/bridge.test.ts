/*
 * Runs a bridge on a fake host with two windows and plays the pages' side through the handler that
 * the bridge gives to `onMessage`. Calls go in there as if from a page, and broadcasts are counted
 * on each window's `send`.
 */
import { expect, test, vi } from 'vitest';
import type { Host, HostWindow, PageMessageHandler } from '../../host/main/host';
import { createBridge } from './bridge';

test('each channel hears and serves only its own windows, and may learn who asks', async () => {
  const [main, float] = (['main', 'float'] as const).map(
    (name) => ({ name, isDestroyed: () => false, send: vi.fn() }) as unknown as HostWindow,
  ) as [HostWindow, HostWindow];
  let pages!: PageMessageHandler;
  const session = {
    onMessage(handler: PageMessageHandler) {
      pages = handler;
    },
  };
  const bridge = createBridge({ session, windows: () => [main, float] } as unknown as Host);

  bridge.handle('agent-list-files', () => []);
  bridge.handleFrom('agent-is-running', (asker) => ({ running: false, tasks: [asker.name] }));
  const jumped = vi.fn();
  bridge.listen('float-jump', jumped);

  expect(await pages.invoke(main, 'agent-list-files', [])).toEqual([]);
  await expect(pages.invoke(float, 'agent-list-files', [])).rejects.toThrow('Blocked invoke');
  expect(await pages.invoke(float, 'agent-is-running', [])).toEqual({ running: false, tasks: ['float'] });
  // Both windows send, but the channel serves float alone: the other message is dropped without an
  // error, where an invoke would reject.
  for (const window of [main, float]) pages.send(window, 'float-jump', [{ route: 'ai' }]);
  expect(jumped.mock.calls).toEqual([[{ route: 'ai' }]]);

  bridge.broadcast('sync-event', { key: 'tasks' });
  bridge.broadcast('cron-agent-session', {} as never);
  // Both windows are served by sync-event, but only main by cron-agent-session.
  expect([main, float].map((window) => vi.mocked(window.send).mock.calls.length)).toEqual([2, 1]);
});
