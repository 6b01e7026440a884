import type { JsonRecord } from '../../../base/data/shared/objects';
import { modules } from '../../start/page/modules';
import type { StoreKey } from '../shared/keys';
import { userDataKeys } from '../shared/snapshot';
import { Store } from './store';

/** All data of the user as they stand in memory: the values themselves, not to be changed. */
export function buildExportPayload(time: '_exportDate' | '_backupDate'): JsonRecord {
  const payload: JsonRecord = {};
  for (const key of userDataKeys(Store.load('agentSessions'))) {
    const value = Store.load(key as StoreKey);
    if (value !== undefined) payload[key] = value;
  }
  return { ...payload, [time]: new Date().toISOString(), _version: modules.VERSION };
}
