import { addDays, daysBetween, localDateStr, mondayOf, parseDay } from '../../../../base/data/shared/dates';
import { type SpokenDays, spokenDays } from '../../../../base/data/shared/spoken-days';
import { festivalsAround } from '../../../../life/calendar/shared/festivals';
import type { Day } from '../../../../shell/store/shared/records';
import { dayText, fullDay, monthText, nearName } from './telling';

/** Days that the user speaks of. */
export interface Period {
  from: Day;
  to: Day;
  /** "昨天", "上周", "11月", "9月16日到12月15日". */
  name: string;
  /** The name with its days, where it doesn't say them. */
  title: string;
}

const MOST = 4;
/** "最近一笔" is no time. */
const LATELY = /最近(?![\d一二两三四五六七八九十几半])|近来|近期|这阵子|这段时间/g;
/** A "周报" or a "月度总结" tells of the one that is passing. */
const REPORT = /([周月年])[度终末]?(?:报(?![名到销])|[总小]结|复盘)/;

interface Spoken {
  /** At most four. */
  periods: Period[];
  /** What the text says but for days that are counted from today. */
  rest: string;
}

/** "周五" may lie behind or ahead: people ask for what was and for what will be in the same words, so both go along. */
export function spokenIn(text: string, today: Day): Spoken {
  const festivals = festivalsAround(today);
  const said = text.replace(LATELY, '最近七天');
  const past = spokenDays(said, { today, leans: 'past', festivals });
  const future = spokenDays(said, { today, leans: 'future', festivals });
  const found = [...past, ...future];
  const [, reported] = REPORT.exec(text) ?? [];
  if (reported && found.length === 0) return spokenIn(`${text}，本${reported}`, today);
  const periods = new Map(found.map(({ from, to }) => [from + to, periodOf(from, to, today)]));
  // "周三" and "11月" may stand in a record, too; "上周" doesn't mean the same there.
  const isFixed = ({ index, from }: SpokenDays): boolean =>
    future.some((days) => days.index === index && days.from === from);
  const rest = past
    .filter(isFixed)
    .reduceRight((text, { index, length }) => `${text.slice(0, index)} ${text.slice(index + length)}`, said);
  return { periods: [...periods.values()].slice(0, MOST), rest };
}

export function periodOf(from: Day, to: Day, today: Day): Period {
  if (from === to)
    return { from, to, name: nearName(from, today) || dayText(from, today), title: fullDay(from, today) };
  const range = `${dayText(from, today)}到${dayText(to, today)}`;
  const week = weekName(from, to, today);
  const name = week || monthName(from, to, today) || range;
  return { from, to, name, title: week ? `${week}（${range}）` : name };
}

const WEEKS = new Map([
  [-14, '上上周'],
  [-7, '上周'],
  [0, '本周'],
  [7, '下周'],
]);

function weekName(from: Day, to: Day, today: Day): string {
  const monday = localDateStr(mondayOf(parseDay(today)!));
  return daysBetween(from, to) === 6 ? (WEEKS.get(daysBetween(monday, from)) ?? '') : '';
}

/** Whole months and years by their numbers. */
function monthName(from: Day, to: Day, today: Day): string {
  const isWhole = from.endsWith('-01') && localDateStr(addDays(parseDay(to)!, 1)).endsWith('-01');
  if (!isWhole || from.slice(0, 4) !== to.slice(0, 4)) return '';
  if (from.slice(5, 7) === '01' && to.slice(5, 7) === '12') return `${from.slice(0, 4)}年`;
  const first = monthText(from, today);
  return from.slice(0, 7) === to.slice(0, 7) ? first : `${first}到${Number(to.slice(5, 7))}月`;
}
