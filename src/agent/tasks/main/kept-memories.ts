/*
 * Hands fragments kept from an earlier run to the memory, using the main model and the user's
 * proxy settings. Without a main model it returns at once.
 */
import { inPresentEpoch } from '../../../base/files/main/epoch';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { memoryDirOf } from '../../loop/main/memory-work';
import { mainModel } from '../../main/main-model';
import { summarizeKept } from '../../memory/main/conveyor/fragments';

/** Tells the memory what it had not heard of when the application ended. */
export async function tellKeptMemories(context: MainContext): Promise<void> {
  const { store, life } = context;
  const apiConfig = mainModel(store);
  if (!apiConfig) return;
  const ending = new AbortController();
  // Registered before the work begins, so that the end of the application can abort it at any
  // point.
  life.onEnd.push(() => ending.abort());
  const call = { memoryDir: memoryDirOf(context), apiConfig, fetch: proxiedFetch(context), signal: ending.signal };
  await inPresentEpoch(() => summarizeKept(call));
}
