import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { LoadedKey } from '../../store/shared/keys';
import { inKeyOrder } from '../../store/shared/order';

interface Home {
  key: LoadedKey;
  /** The stored value with the record back in it; the value itself when the record is there already. */
  put: (stored: unknown, record: JsonRecord) => unknown;
}

const listOf = (stored: unknown): unknown[] => (Array.isArray(stored) ? stored : []);

/** A list that holds one record for each value of `unique`: one that has come back another way stays. */
function list(key: LoadedKey, unique?: 'id' | 'date'): Home {
  return {
    key,
    put: (stored, record) => {
      const others = listOf(stored);
      const isThere = unique && others.some((other) => isRecord(other) && other[unique] === record[unique]);
      return isThere ? stored : inKeyOrder(key, [...others, record]);
    },
  };
}

const HOMES = new Map<string, Home>([
  ['diary', list('diaries')],
  ['task', list('tasks')],
  ['transaction', list('transactions')],
  ['stickynote', { key: 'stickynotes', put: (stored, record) => [record, ...listOf(stored)] }],
  ['goal', list('studyGoals')],
  ['workmodeProject', list('workModeProjects', 'id')],
  ['reflection', list('dailyReflections', 'date')],
  ['mediaItem', list('mediaCollection', 'id')],
  ['knowledgeCard', list('knowledgeCards', 'id')],
  [
    'bodyStat',
    {
      key: 'bodyStats',
      put: (stored, record) => {
        const stats = isRecord(stored) ? stored : { heightCm: null };
        return { ...stats, records: [...listOf(stats.records), record] };
      },
    },
  ],
]);

/** Where deleted records of a type came from; undefined for types that no list holds. */
export function homeOf(type: string): Home | undefined {
  return HOMES.get(type);
}
