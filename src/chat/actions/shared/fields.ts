import { addDays, isDay, localDateStr } from '../../../base/data/shared/dates';
import type { Clock, Day } from '../../../shell/store/shared/records';

/** Why an action can't be done, in words for the user. It is also logged: the user's own texts don't belong in it. */
export class Refusal extends Error {}
/** There is no such record; another action may still make it. */
export class NotFound extends Refusal {}

/** Days from today, as people and models name them. */
const DAYS = new Map([
  ['前天', -2],
  ['昨天', -1],
  ['今天', 0],
  ['明天', 1],
  ['后天', 2],
]);

/** Any value as the text that is shown and stored. */
export function textOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (Array.isArray(value)) return value.map(textOf).join('、');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export const trimmedText = (value: unknown): string => textOf(value).trim();

/** How a text is emptied on purpose. */
export const CLEAR = '清空';

/** What a text becomes. undefined: it stays, since models also write down, empty, the fields that they don't mean. */
export function newText(value: unknown): string | undefined {
  const text = textOf(value);
  if (text.trim() === CLEAR) return '';
  return text.trim() ? text : undefined;
}

/** As meant at a moment: a day named in words counts from then, and an absent one is that very day, or `fallback`. */
export function dayOf<F = never>(value: unknown, now: Date, fallback: Day | F = localDateStr(now)): Day | F {
  const text = trimmedText(value);
  if (!text) return fallback;
  const day = DAYS.has(text) ? localDateStr(addDays(now, DAYS.get(text)!)) : text;
  if (!isDay(day)) throw new Refusal('日期看不懂');
  return day;
}

export function clockOf(value: unknown): Clock | null {
  const text = trimmedText(value);
  if (!text) return null;
  const parts = /^([01]?\d|2[0-3])[:：]([0-5]\d)$/.exec(text);
  if (!parts) throw new Refusal('时间看不懂');
  return `${parts[1]!.padStart(2, '0')}:${parts[2]}`;
}
