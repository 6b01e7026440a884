import type { JsonRecord } from '../../../base/data/shared/objects';
import { modules } from '../../modules/page/modules';
import { Store } from '../../store/page/store';
import { keyInfo, type LoadedKey, type OnDemandKey } from '../../store/shared/keys';
import { userDataKeys } from '../../store/shared/snapshot';

/** All data of the user as they stand in memory: the values themselves, not to be changed. */
export async function buildExportPayload(time: '_exportDate' | '_backupDate'): Promise<JsonRecord> {
  const payload: JsonRecord = {};
  for (const key of userDataKeys(Store.load('agentSessions'))) {
    const value = keyInfo(key).onDemand ? await Store.read(key as OnDemandKey) : Store.load(key as LoadedKey);
    if (value !== undefined) payload[key] = value;
  }
  return { ...payload, [time]: new Date().toISOString(), _version: modules.VERSION };
}
