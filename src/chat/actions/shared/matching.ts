import type { ChatAction } from './actions';
import { keywordOf, NotFound, Refusal, textOf } from './fields';

/** A deletion that would take more than this is a misunderstanding. */
export const MAX_DELETED = 5;

/** Refuses when there are none. */
export function found<T>(records: T[], what: string): T[] {
  if (records.length === 0) throw new NotFound(`没有找到${what}`);
  return records;
}

/** Refuses also when there are more than a misunderstanding may cost. */
export function fewFound<T>(records: T[], what: string): T[] {
  if (records.length > MAX_DELETED)
    throw new Refusal(`对得上的有 ${records.length} 条，超过 ${MAX_DELETED} 条，一条也没删`);
  return found(records, what);
}

/** The records whose text holds the action's keyword. */
export function namedBy<T>(
  action: ChatAction,
  field: string,
  records: readonly T[],
  text: (record: T) => unknown,
): T[] {
  const keyword = keywordOf(action, field);
  return records.filter((record) => textOf(text(record)).includes(keyword));
}

/** The records of the action's id, or without one those that its keyword names. */
export function meantBy<T extends { id: string }>(
  action: ChatAction,
  field: string,
  records: readonly T[],
  text: (record: T) => unknown,
): T[] {
  return action.id ? records.filter(({ id }) => id === action.id) : namedBy(action, field, records, text);
}
