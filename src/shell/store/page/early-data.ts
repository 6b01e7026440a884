// The main process answers while the page's other scripts are still on their way.
import { bridge } from '../../bridge/page/bridge';
import type { InvokeChannels } from '../../bridge/shared/channels';
import type { StoreUpdate } from '../shared/updates';

export interface EarlyData {
  answer: Promise<ReturnType<InvokeChannels['store-load-all']>>;
  /** What has reached the disk meanwhile. */
  updates: StoreUpdate[];
  stopListening: () => void;
}

const isMainWindow = location.pathname.endsWith('/index.html');
// Where the host asks before the page's first script, that finds the question asked, or the store already there.
if (bridge && isMainWindow && !('lorwenEarlyData' in globalThis) && !('Store' in globalThis)) {
  const updates: StoreUpdate[] = [];
  const stopListening = bridge.ipc.on('store-external-update', (update) => updates.push(update));
  const answer = bridge.ipc.invoke('store-load-all');
  answer.catch(() => {}); // The store asks again.
  Object.assign(globalThis, { lorwenEarlyData: { answer, updates, stopListening } satisfies EarlyData });
}
