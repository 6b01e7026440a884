import { isRecord } from '../../../base/data/shared/objects';

/** An ISO 8601 date, or date and time; without a zone a time is local. */
const ISO_DATE = /^\d{4}-\d\d-\d\d(?:T\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?)?$/;
const TIME_FIELDS = ['updatedAt', 'modifiedAt', 'createdAt', 'date'];

function timeOf(value: unknown): number {
  if (typeof value === 'number') return Number.isFinite(value) ? value : 0;
  return typeof value === 'string' && ISO_DATE.test(value) ? Date.parse(value) : 0;
}

/** When a record was changed last, in milliseconds; 0 when it doesn't say. The phone decides by it which of two versions is newer. */
export function recTs(record: unknown): number {
  if (!isRecord(record)) return 0;
  for (const field of TIME_FIELDS) {
    const time = timeOf(record[field]);
    if (time > 0) return time;
  }
  return 0;
}
