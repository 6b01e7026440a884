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

// The store is there already when this script came late.
if (bridge && !('Store' in globalThis)) {
  const updates: StoreUpdate[] = [];
  const stopListening = bridge.ipc.on('store-external-update', (update) => updates.push(update));
  const answer = bridge.ipc.invoke('store-load-all');
  answer.catch(() => {}); // The store asks again.
  Object.assign(globalThis, { lorwenEarlyData: { answer, updates, stopListening } satisfies EarlyData });
}
