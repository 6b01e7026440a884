import { daysBetween } from '../../../base/data/shared/dates';
import { partsOf, shiftDay } from '../../../base/data/shared/days';
import type { Festival } from '../../../base/data/shared/spoken-days';
import type { Day } from '../../../shell/store/shared/records';
import { solarToLunar } from './lunar';

/** Years before today of which people still speak. */
const PAST_YEARS = 10;

/** Names, first day, and how many days people mean. */
const FIXED: readonly [names: string, first: string, days: number][] = [
  ['元旦 跨年', '01-01', 1],
  ['寒假', '01-15', 35],
  ['情人节', '02-14', 1],
  ['妇女节 三八节', '03-08', 1],
  ['清明', '04-04', 3],
  ['五一 劳动节', '05-01', 5],
  ['儿童节 六一', '06-01', 1],
  ['暑假', '07-01', 62],
  ['国庆 十一', '10-01', 7],
  ['双十一 双11', '11-11', 1],
  ['双十二 双12', '12-12', 1],
  ['平安夜', '12-24', 1],
  ['圣诞', '12-25', 1],
];

/** By lunar month and day: names, and the first and the last day that they mean, counted from there. */
const LUNAR: readonly [day: string, names: string, first: number, last: number][] = [
  ['1-1', '春节 过年', -1, 6],
  ['1-1', '除夕 年三十', -1, -1],
  ...[...'一二三四五六七'].map((name, day): [string, string, number, number] => [
    '1-1',
    `大年初${name} 年初${name}`,
    day,
    day,
  ]),
  ['1-15', '元宵 正月十五', 0, 0],
  ['5-5', '端午', 0, 0],
  ['7-7', '七夕', 0, 0],
  ['8-15', '中秋', 0, 0],
  ['9-9', '重阳', 0, 0],
];

const named = (names: string, from: Day, to: Day): Festival[] => names.split(' ').map((name) => ({ name, from, to }));

function festivalsOf(year: number): Festival[] {
  const festivals = FIXED.flatMap(([names, first, days]) => {
    const from = `${year}-${first}`;
    return named(names, from, shiftDay(from, days - 1));
  });
  for (let day = `${year}-01-20`; day < `${year}-11-20`; day = shiftDay(day, 1)) {
    const { month, day: place, leap } = solarToLunar(...partsOf(day));
    if (leap) continue;
    for (const [lunarDay, names, first, last] of LUNAR)
      if (lunarDay === `${month}-${place}`) festivals.push(...named(names, shiftDay(day, first), shiftDay(day, last)));
  }
  return festivals;
}

const known = new Map<number, readonly Festival[]>();

/** Longer times are a season, no day to wish somebody well. */
const FEAST_DAYS = 7;

/** What people call this very day: "除夕", "大年初二", "元宵"; "" for an ordinary one. */
export function feastOn(day: Day): string {
  const length = ({ from, to }: Festival): number => daysBetween(from, to);
  const feasts = festivalsAround(day).filter(
    (feast) => feast.from <= day && day <= feast.to && length(feast) < FEAST_DAYS,
  );
  return feasts.sort((a, b) => length(a) - length(b))[0]?.name ?? '';
}

/** The festivals of which people speak, for `spokenDays`: of the last ten years and the next one. */
export function festivalsAround(today: Day): Festival[] {
  const [thisYear] = partsOf(today);
  return Array.from({ length: PAST_YEARS + 2 }, (_, index) => {
    const year = thisYear + 1 - index;
    const festivals = known.get(year) ?? festivalsOf(year);
    known.set(year, festivals);
    return festivals;
  }).flat();
}
