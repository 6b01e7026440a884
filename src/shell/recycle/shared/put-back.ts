import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { LoadedKey } from '../../store/shared/keys';
import { inKeyOrder } from '../../store/shared/order';

interface Home {
  key: LoadedKey;
  /** The stored value with the record in it, once: a deletion that was cut off leaves it in its list, too. */
  put: (stored: unknown, record: JsonRecord) => unknown;
}

function withRecord(list: unknown, record: JsonRecord, unique = 'id'): unknown[] {
  const others = Array.isArray(list) ? list : [];
  const isThere = others.some((other) => isRecord(other) && other[unique] === record[unique]);
  return isThere ? others : [...others, record];
}

/** `unique`: the field that no two records share. */
const list = (key: LoadedKey, unique = 'id'): Home => ({
  key,
  put: (stored, record) => inKeyOrder(key, withRecord(stored, record, unique)),
});

const HOMES = new Map<string, Home>([
  ['diary', list('diaries')],
  ['task', list('tasks')],
  ['transaction', list('transactions')],
  ['stickynote', list('stickynotes')],
  ['goal', list('studyGoals')],
  ['workmodeProject', list('workModeProjects')],
  ['reflection', list('dailyReflections', 'date')],
  ['mediaItem', list('mediaCollection')],
  ['knowledgeCard', list('knowledgeCards')],
  [
    'bodyStat',
    {
      key: 'bodyStats',
      put: (stored, record) => {
        const stats = isRecord(stored) ? stored : { heightCm: null };
        return { ...stats, records: withRecord(stats.records, record) };
      },
    },
  ],
]);

/** Where deleted records of a type came from; undefined for types that no list holds. */
export function homeOf(type: string): Home | undefined {
  return HOMES.get(type);
}
