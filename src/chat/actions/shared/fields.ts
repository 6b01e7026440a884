import { readTime, timeIn } from '../../../base/data/shared/clock-times';
import { localDateStr } from '../../../base/data/shared/dates';
import { roundTo } from '../../../base/data/shared/numbers';
import { type JsonRecord, ownValue } from '../../../base/data/shared/objects';
import { type Expected, QUANTITIES, readQuantity } from '../../../base/data/shared/quantities';
import { type Calendar, type SpokenDays, spokenDay, spokenDays } from '../../../base/data/shared/spoken-days';
import { festivalsAround } from '../../../life/calendar/shared/festivals';
import type { Clock, Day } from '../../../shell/store/shared/records';

/** Why an action can't be done, in words for the user. It is also logged: the user's own texts don't belong in it. */
export class Refusal extends Error {}
/** Its form alone is at fault: whoever has written it can put that right. */
export class Unclear extends Refusal {}
/** There is no such record; another action may still make it. */
export class NotFound extends Refusal {}

/** Any value as the text that is shown and stored. */
export function textOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (Array.isArray(value)) return value.map(textOf).join('、');
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

export const trimmedText = (value: unknown): string => textOf(value).trim();

/** What an action is to write: also where a model has put it under another name, as the only text that isn't of `others`. */
export function textUnder(action: JsonRecord, field: string, others: readonly string[]): string {
  const text = textOf(action[field]);
  if (text.trim()) return text;
  const unnamed = Object.entries(action).filter(
    ([name, value]) => typeof value === 'string' && value.trim() && name !== 'type' && !others.includes(name),
  );
  return unnamed.length === 1 ? String(unnamed[0]![1]) : '';
}

/** How models write that there is nothing. */
const NOTHING = /^(?:null|undefined|none|n\/a|无|没有|-)$/i;

/** What a field says; "" for nothing. */
export function saidIn(value: unknown): string {
  const text = trimmedText(value);
  return NOTHING.test(text) ? '' : text;
}

/** The one of these that a model has named, by its key or as the user reads it. */
export function keyNamed<Key extends string>(names: Readonly<Record<Key, string>>, value: unknown): Key | undefined {
  const text = saidIn(value).toLowerCase();
  const keys = Object.keys(names) as Key[];
  return keys.find((key) => key === text) ?? keys.find((key) => text && names[key].includes(text));
}

/** How a text is emptied on purpose. */
export const CLEAR = '清空';

/** What a text becomes. undefined: it stays, since models also write down, empty, the fields that they don't mean. */
export function newText(value: unknown): string | undefined {
  const text = textOf(value);
  if (text.trim() === CLEAR) return '';
  return saidIn(text) ? text : undefined;
}

const ENGLISH_DAYS: Readonly<Record<string, string>> = { today: '今天', tomorrow: '明天', yesterday: '昨天' };

/** The only days that a field speaks of, as people and models write them. A day named in words counts from `now`. null: none. */
export function daysOf(value: unknown, now: Date, leans: Calendar['leans']): Pick<SpokenDays, 'from' | 'to'> | null {
  const text = saidIn(value).replace(/^\w+/, (word) => ownValue(ENGLISH_DAYS, word.toLowerCase()) ?? word);
  if (!text) return null;
  const today = localDateStr(now);
  const calendar = { today, leans, festivals: festivalsAround(today) };
  const day = spokenDay(text, calendar);
  const [days, ...others] = day ? [{ from: day, to: day }] : spokenDays(text, calendar);
  if (!days || others.length > 0) throw new Unclear('日期看不懂');
  return days;
}

/** When something was; the moment's own day where nothing is said. */
export const dayOf = (value: unknown, now: Date): Day => knownDayOf(value, now) ?? localDateStr(now);

/** When something was. null: nothing is said. */
export function knownDayOf(value: unknown, now: Date): Day | null {
  const days = daysOf(value, now, 'past');
  if (days && days.from !== days.to) throw new Unclear('没说清楚是哪一天');
  return days?.from ?? null;
}

/** "下周" and "月底" leave time until their end. */
export const dueDayOf = (value: unknown, now: Date): Day | null => daysOf(value, now, 'future')?.to ?? null;

/** The time of a field, or the one that stands in that of the day: "明天下午3点". undefined: not understood. */
export function clockOf(value: unknown, day: unknown): Clock | null | undefined {
  const text = saidIn(value);
  if (!text) return timeIn(trimmedText(day))?.time ?? null;
  return readTime(text).value ?? timeIn(text)?.time ?? undefined;
}

/** An amount, in the unit that it or its own field names. null: not understood. */
export function amountOf(value: unknown, expected: Expected, unit?: unknown): number | null {
  const [, sign, amount = ''] = /^([+-]?)(.*)$/s.exec(trimmedText(value))!;
  const isBare = readQuantity(amount).value !== undefined;
  const number = readQuantity(isBare ? amount + trimmedText(unit) : amount, expected).value;
  return number === undefined ? null : sign === '-' ? -number : number;
}

export function moneyOf(value: unknown): number {
  // A model's own sum, such as a third, has more decimals than money.
  const amount = amountOf(typeof value === 'number' ? roundTo(value, 2) : value, QUANTITIES.money);
  if (amount === null || amount < 0) throw new Unclear('金额看不懂');
  return amount;
}
