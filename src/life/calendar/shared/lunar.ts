import { DAY_MS } from '../../../base/data/shared/dates';
import { clamp } from '../../../base/data/shared/numbers';

export interface LunarDate {
  /** Named by the Gregorian year in which it began. */
  year: number;
  /** 1 to 12; a leap month has the number of the month that it follows. */
  month: number;
  day: number;
  leap: boolean;
}

interface DayPillar {
  gan: string;
  zhi: string;
  ganIdx: number;
  zhiIdx: number;
}

const TIAN_GAN = [...'甲乙丙丁戊己庚辛壬癸'];
export const DI_ZHI = [...'子丑寅卯辰巳午未申酉戌亥'];
const LUNAR_NAMES = [...' 一二三四五六七八九'];
const LUNAR_TEN = [...'初十廿'];
const LUNAR_MONTHS = [...'正二三四五六七八九十冬腊'];
const FESTIVALS: Readonly<Record<string, string>> = { '1-1': '春节', '5-5': '端午', '8-15': '中秋', '9-9': '重阳' };

/**
 * The lunar years 1900 to 2100. Bits 0x8000 down to 0x10 say of months 1 to 12 whether they have 30 days, else 29. The
 * lowest digit is the month that a leap month follows, 0 for none; 0x10000: that leap month has 30 days.
 */
const YEARS = `
04bd8 04ae0 0a570 054d5 0d260 0d950 16554 056a0 09ad0 055d2 04ae0 0a5b6 0a4d0 0d250 1d255 0b540 0d6a0 0ada2 095b0 14977
04970 0a4b0 0b4b5 06a50 06d40 1ab54 02b60 09570 052f2 04970 06566 0d4a0 0ea50 16a95 05ad0 02b60 186e3 092e0 1c8d7 0c950
0d4a0 1d8a6 0b550 056a0 1a5b4 025d0 092d0 0d2b2 0a950 0b557 06ca0 0b550 15355 04da0 0a5b0 14573 052b0 0a9a8 0e950 06aa0
0aea6 0ab50 04b60 0aae4 0a570 05260 0f263 0d950 05b57 056a0 096d0 04dd5 04ad0 0a4d0 0d4d4 0d250 0d558 0b540 0b6a0 195a6
095b0 049b0 0a974 0a4b0 0b27a 06a50 06d40 0af46 0ab60 09570 04af5 04970 064b0 074a3 0ea50 06b58 05ac0 0ab60 096d5 092e0
0c960 0d954 0d4a0 0da50 07552 056a0 0abb7 025d0 092d0 0cab5 0a950 0b4a0 0baa4 0ad50 055d9 04ba0 0a5b0 15176 052b0 0a930
07954 06aa0 0ad50 05b52 04b60 0a6e6 0a4e0 0d260 0ea65 0d530 05aa0 076a3 096d0 04afb 04ad0 0a4d0 1d0b6 0d250 0d520 0dd45
0b5a0 056d0 055b2 049b0 0a577 0a4b0 0aa50 1b255 06d20 0ada0 14b63 09370 049f8 04970 064b0 168a6 0ea50 06b20 1a6c4 0aae0
092e0 0d2e3 0c960 0d557 0d4a0 0da50 05d55 056a0 0a6d0 055d4 052d0 0a9b8 0a950 0b4a0 0b6a6 0ad50 055a0 0aba4 0a5b0 052b0
0b273 06930 07337 06aa0 0ad50 14b55 04b60 0a570 054e4 0d160 0e968 0d520 0daa0 16aa6 056d0 04ae0 0a9d4 0a2d0 0d150 0f252
0d520`
  .trim()
  .split(/\s+/)
  .map((code) => Number.parseInt(code, 16));
const FIRST_YEAR = 1900;

const yearCode = (year: number): number => YEARS[year - FIRST_YEAR]!;

/** 0: it has none. */
export const getLunarLeapMonth = (year: number): number => yearCode(year) & 0xf;

export const getLunarLeapDays = (year: number): number => (yearCode(year) & 0x10000 ? 30 : 29);

export const getLunarMonthDays = (year: number, month: number): number =>
  yearCode(year) & (0x10000 >> month) ? 30 : 29;

interface LunarMonth {
  month: number;
  leap: boolean;
  days: number;
}

function monthsOf(year: number): LunarMonth[] {
  const months = Array.from({ length: 12 }, (_, index) => {
    const month = index + 1;
    return { month, leap: false, days: getLunarMonthDays(year, month) };
  });
  const leapMonth = getLunarLeapMonth(year);
  if (leapMonth) months.splice(leapMonth, 0, { month: leapMonth, leap: true, days: getLunarLeapDays(year) });
  return months;
}

const getLunarYearDays = (year: number): number => monthsOf(year).reduce((sum, { days }) => sum + days, 0);

/** Calendar days since the first day of 1900. Local midnights would not do: some days have none. */
const dayNumber = (year: number, month: number, day: number): number =>
  (Date.UTC(year, month - 1, day) - Date.UTC(FIRST_YEAR, 0, 1)) / DAY_MS;

/** On which day each lunar year begins, and the first after the table. */
const NEW_YEARS = [dayNumber(1900, 1, 31)];
for (const index of YEARS.keys()) NEW_YEARS.push(NEW_YEARS[index]! + getLunarYearDays(FIRST_YEAR + index));

/** Of a Gregorian date, its month from 1 to 12. Dates that the table doesn't reach give its nearest day. */
export function solarToLunar(year: number, month: number, day: number): LunarDate {
  const target = clamp(dayNumber(year, month, day), NEW_YEARS[0]!, NEW_YEARS.at(-1)! - 1);
  const yearIndex = NEW_YEARS.findLastIndex((first) => first <= target);
  const months = monthsOf(FIRST_YEAR + yearIndex);
  let offset = target - NEW_YEARS[yearIndex]!;
  let index = 0;
  while (offset >= months[index]!.days) offset -= months[index++]!.days;
  const { month: lunarMonth, leap } = months[index]!;
  return { year: FIRST_YEAR + yearIndex, month: lunarMonth, day: offset + 1, leap };
}

export const lunarFestival = ({ month, day }: LunarDate): string | undefined => FESTIVALS[`${month}-${day}`];

/** "初八", or the festival of the day. */
export const formatLunarDay = (date: LunarDate): string => lunarFestival(date) ?? lunarDayName(date);

/** "初八". */
export function lunarDayName({ day }: LunarDate): string {
  if (day % 10 > 0) return LUNAR_TEN[Math.floor(day / 10)]! + LUNAR_NAMES[day % 10]!;
  return `${LUNAR_NAMES[day / 10]!.replace('一', '初')}十`;
}

/** "闰六月". */
export const formatLunarMonth = ({ month, leap }: LunarDate): string =>
  `${leap ? '闰' : ''}${LUNAR_MONTHS[month - 1]}月`;

const modulo = (value: number, size: number): number => ((value % size) + size) % size;

/** The stem and branch of a day, for any date. */
export function getDayGanZhi(year: number, month: number, day: number): DayPillar {
  const days = dayNumber(year, month, day);
  const ganIdx = modulo(days, 10);
  const zhiIdx = modulo(10 + days, 12);
  return { gan: TIAN_GAN[ganIdx]!, zhi: DI_ZHI[zhiIdx]!, ganIdx, zhiIdx };
}
