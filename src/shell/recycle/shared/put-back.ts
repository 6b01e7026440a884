import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { LoadedKey } from '../../store/shared/keys';
import { inKeyOrder } from '../../store/shared/order';

interface Home {
  key: LoadedKey;
  /**
   * The stored value with the record in it, once: a deletion that was cut off leaves it in its list, too. null when
   * another one has taken its place since.
   */
  put: (stored: unknown, record: JsonRecord) => unknown;
}

function withRecord(list: unknown, record: JsonRecord, unique = 'id'): unknown[] | null {
  const others = Array.isArray(list) ? list : [];
  const twin = others.find((other) => isRecord(other) && other[unique] === record[unique]);
  if (!twin || record[unique] === undefined) return [...others, record];
  return twin.id === record.id ? others : null;
}

/** `unique`: the field that no two records share. */
const list = (key: LoadedKey, unique = 'id'): Home => ({
  key,
  put(stored, record) {
    const records = withRecord(stored, record, unique);
    return records && inKeyOrder(key, records);
  },
});

/** What every record has of its own. */
const OWN = new Set(['id', 'createdAt', 'updatedAt']);

/** Whether another record of that day says something else in the same field. Of the two only the newer one would show. */
function isContradicted(records: unknown, record: JsonRecord): boolean {
  const fields = Object.keys(record).filter((field) => record[field] && !OWN.has(field));
  const differs = (other: unknown): boolean =>
    isRecord(other) &&
    other.id !== record.id &&
    other.date === record.date &&
    fields.some((field) => other[field] && other[field] !== record[field]);
  return Array.isArray(records) && records.some(differs);
}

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
  ['memory', list('aiMemories')],
  [
    'bodyStat',
    {
      key: 'bodyStats',
      put: (stored, record) => {
        const stats = isRecord(stored) ? stored : { heightCm: null };
        if (isContradicted(stats.records, record)) return null;
        return { ...stats, records: withRecord(stats.records, record) };
      },
    },
  ],
]);

/** Where deleted records of a type came from; undefined for types that no list holds. */
export function homeOf(type: string): Home | undefined {
  return HOMES.get(type);
}
