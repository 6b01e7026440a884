/*
 * Runs registerProxy against a hand-made context whose setProxy records mode and rules as one
 * string, then swaps the stored value and emits an update for its key. The recorded list shows
 * which updates led to a proxy being applied.
 */
import { expect, test } from 'vitest';
import { Listeners } from '../../../base/data/shared/listeners';
import type { MainContext } from '../../start/main/context';
import type { StoreUpdate } from '../../store/shared/updates';
import { registerProxy } from './proxy';

test('a proxy that an import brings is used at once, and one that stays the same is left alone', () => {
  let stored: unknown = null;
  const applied: string[] = [];
  const updates = new Listeners<[StoreUpdate]>();
  const context = {
    host: {
      session: {
        onProxyLogin() {},
        // The push happens during the call itself, so the list can be compared without waiting.
        setProxy: async ({ mode, rules = '' }: { mode: string; rules?: string }) => void applied.push(mode + rules),
      },
    },
    bridge: { handle() {} },
    store: { read: () => stored, updates },
    log: { info() {}, warn() {} },
  } as unknown as MainContext;
  registerProxy(context);
  const bring = (value: unknown): void => {
    stored = value;
    updates.emit({ number: 1, values: [{ key: 'proxyConfig', steps: [{}] }] });
  };
  bring({ mode: 'manual', http: '7890', https: '7890' });
  bring({ mode: 'manual', http: '7890', https: '7890' });
  bring(null);
  // Registering with nothing stored gives the first 'system'; the repeated manual value equals the
  // current one and adds no entry.
  expect(applied).toEqual(['system', 'fixed_servershttp=127.0.0.1:7890;https=127.0.0.1:7890', 'system']);
});
