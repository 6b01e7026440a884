/*
 * Finds the days that a message speaks of, such as "昨天" or "上周". spansIn tries each pattern of
 * SPANS on the text and builds a Span for those that match, counted from the given now. A text can
 * thus give several spans, in the order of the table, or none.
 */
import { addDays, localDateStr, mondayOf } from '../../../base/data/shared/dates';
import type { Day } from '../../../shell/store/shared/records';

/** Days that people speak of as one. */
export interface Span {
  name: string;
  holds(day: Day): boolean;
}

function span(name: string, first: Date, last = first): Span {
  const [from, to] = [localDateStr(first), localDateStr(last)];
  // Days are compared as text, which follows the calendar because year, month and day stand in
  // that order at fixed width.
  return { name, holds: (day) => from <= day && day <= to };
}

/** From Monday to Sunday, whatever month they lie in. */
export function weekOf(date: Date, name = '本周'): Span {
  const monday = mondayOf(date);
  return span(name, monday, addDays(monday, 6));
}

export const THIS_MONTH = '本月';

function monthFrom(now: Date, name: string, months: number): Span {
  const [year, month] = [now.getFullYear(), now.getMonth() + months];
  // Day 0 of the following month is the last day of this one. Date also carries months across the
  // year: in January, -1 gives December of the year before.
  return span(name, new Date(year, month, 1), new Date(year, month + 1, 0));
}

const SPANS: readonly [words: RegExp, days: (now: Date) => Span][] = [
  [/今天|今日|今早|今晚/, (now) => span('今天', now)],
  [/昨天|昨日|昨晚/, (now) => span('昨天', addDays(now, -1))],
  [/(?<!大)前天/, (now) => span('前天', addDays(now, -2))],
  [/[本这][一个]*(?:周|星期|礼拜)|周报/, (now) => weekOf(now)],
  [/上[一个]*(?:周|星期|礼拜)/, (now) => weekOf(addDays(now, -7), '上周')],
  [/[本这][一个]*月/, (now) => monthFrom(now, THIS_MONTH, 0)],
  [/上[一个]*月/, (now) => monthFrom(now, '上个月', -1)],
];

/** The days that a text speaks of. */
export const spansIn = (text: string, now: Date): Span[] =>
  SPANS.filter(([words]) => words.test(text)).map(([, days]) => days(now));
