import { addDays, localDateStr, mondayOf, parseDay, WEEKDAYS, weekdayOf } from './dates';
import { escapeRegex } from './text';
import { withPlainSigns } from './written-numbers';

/** Days that a text speaks of as one, and where. */
export interface SpokenDays {
  /** "2027-01-05", as `to`; a single day has both alike. */
  from: string;
  to: string;
  index: number;
  length: number;
}

/** One entry for each year, and for each name that people use. */
export interface Festival {
  name: string;
  from: string;
  to: string;
}

export interface Calendar {
  today: string;
  /** Where "周五" or "1月20日" lies when nothing else says it: bills lean to the past, tasks to the future. */
  leans: 'past' | 'future';
  festivals?: readonly Festival[];
}

interface Period {
  from: Date;
  to: Date;
}

/** What a rule has found, by the names of its groups. */
type Parts = Readonly<Record<string, string | undefined>>;

interface Rule {
  words: RegExp;
  /** null for what is no day, such as "2月30日". */
  read(parts: Parts, moment: Moment): Period | null;
}

const DIGITS = '零一二三四五六七八九';
const SEASONS = '春夏秋冬';
const YEARS_AWAY: Parts = { 大前: '-3', 前: '-2', 去: '-1', 今: '0', 本: '0', 明: '1', 后: '2' };
const DAYS_AWAY: Parts = { 大前: '-3', 前: '-2', 昨: '-1', 今: '0', 明: '1', 后: '2', 大后: '3' };
/** "几天". */
const SOME = 7;

/** "12", "十二", "两". */
function numberOf(text: string): number {
  if (/^\d+$/.test(text)) return Number(text);
  const [tens = '', ones] = text.replace('两', '二').split('十');
  const digit = (sign: string, none: number): number => (sign ? DIGITS.indexOf(sign) : none);
  return ones === undefined ? digit(tens, 0) : digit(tens, 1) * 10 + digit(ones, 0);
}

/** "上上" is two back, "这" none. */
const stepsOf = (away: string): number => (/[上下]/.test(away) ? away.length * (away.startsWith('上') ? -1 : 1) : 0);

const days = (from: Date, to = from): Period => ({ from, to });
const weekOf = (date: Date): Period => days(mondayOf(date), addDays(mondayOf(date), 6));
const monthsFrom = (year: number, month: number, count = 1): Period =>
  days(new Date(year, month, 1), new Date(year, month + count, 0));

/** What is said of days is counted from here. */
class Moment {
  readonly today: Date;
  readonly isPast: boolean;
  readonly festivals: readonly Festival[];

  constructor({ today, leans, festivals = [] }: Calendar) {
    this.today = parseDay(today)!;
    this.isPast = leans === 'past';
    this.festivals = festivals;
  }

  /** The nearest of what comes once in each year, month or week. */
  nearest(at: (steps: number) => Period | null): Period | null {
    for (let steps = 0; steps <= 8; steps++) {
      const period = at(this.isPast ? -steps : steps);
      if (period && (this.isPast ? period.from <= this.today : period.to >= this.today)) return period;
    }
    return null;
  }

  month(steps: number): Period {
    return monthsFrom(this.today.getFullYear(), this.today.getMonth() + steps);
  }

  /** The same day some months away, or the last one of a shorter month. */
  monthsAway(steps: number): Date {
    const { from, to } = this.month(steps);
    return new Date(Math.min(addDays(from, this.today.getDate() - 1).getTime(), to.getTime()));
  }

  yearOf(word: string): number {
    const steps = YEARS_AWAY[word];
    if (steps) return this.today.getFullYear() + Number(steps);
    const year = Number(word.replaceAll('〇', '零').replace(/\D/g, (sign) => String(DIGITS.indexOf(sign))));
    return year < 100 ? 2000 + year : year;
  }

  /** Of the year that was said; of the nearest one, if none was. */
  inYear(year: string | undefined, at: (year: number) => Period | null): Period | null {
    return year ? at(this.yearOf(year)) : this.nearest((steps) => at(this.today.getFullYear() + steps));
  }
}

function partOf({ from, to }: Period, part: string): Period {
  if (part === '初' || part === '上旬') return days(from, addDays(from, 9));
  return part.startsWith('中') ? days(addDays(from, 10), addDays(from, 19)) : days(addDays(from, 20), to);
}

/** All of a month, or the days of it that were named. */
function daysIn(month: Period, { part, day, digits = day, firstDay = digits }: Parts): Period | null {
  if (part) return partOf(month, part);
  if (!digits || !firstDay) return month;
  const [first, last] = [numberOf(firstDay), numberOf(digits)];
  const period = days(addDays(month.from, first - 1), addDays(month.from, last - 1));
  return first >= 1 && first <= last && period.to <= month.to ? period : null;
}

function namedMonth({ year, month = '', firstMonth = month, ...parts }: Parts, moment: Moment): Period | null {
  const [first, last] = [numberOf(firstMonth), numberOf(month)];
  if (first < 1 || first > last || last > 12) return null;
  return moment.inYear(year, (number) => daysIn(monthsFrom(number, first - 1, last - first + 1), parts));
}

/** "去年今天" is a day; "去年这时候" nobody remembers exactly. */
const sameTime = (date: Date, same: string): Period =>
  same.startsWith('今') ? days(date) : days(addDays(date, -7), addDays(date, 7));

function monthAway({ away = '', same, ...parts }: Parts, moment: Moment): Period | null {
  const steps = stepsOf(away);
  return same ? sameTime(moment.monthsAway(steps), same) : daysIn(moment.month(steps), parts);
}

function partOfYear({ year, half, quarter, season, part, same }: Parts, moment: Moment): Period | null {
  if (year && same) return sameTime(moment.monthsAway((moment.yearOf(year) - moment.today.getFullYear()) * 12), same);
  return moment.inYear(year, (number) => {
    if (half) return monthsFrom(number, half === '上' ? 0 : 6, 6);
    if (quarter) return monthsFrom(number, numberOf(quarter) * 3 - 3, 3);
    if (season) return monthsFrom(number, SEASONS.indexOf(season) * 3 + 2, 3);
    if (part === '中') return monthsFrom(number, 5, 2);
    return part ? monthsFrom(number, part === '初' ? 0 : 11) : monthsFrom(number, 0, 12);
  });
}

function weekday(week: Period, word: string): Period {
  if (word === '末') return days(addDays(week.from, 5), week.to);
  const place = /\d/.test(word) ? Number(word) : WEEKDAYS.indexOf(word) % 7;
  return days(addDays(week.from, (place > 0 ? place : 7) - 1));
}

function weekAway({ away = '', day, same }: Parts, { today }: Moment): Period {
  const date = addDays(today, stepsOf(away) * 7);
  if (same) return days(date);
  return day ? weekday(weekOf(date), day) : weekOf(date);
}

/** Some units from today: "三周", "半年", "几天". */
function unitsAway({ count = '', unit = '' }: Parts, direction: -1 | 1, moment: Moment): Date {
  const number = direction * (count === '半' ? 0.5 : count === '几' ? SOME : numberOf(count));
  if (unit === '年') return moment.monthsAway(number * 12);
  if (unit === '月' && count !== '半') return moment.monthsAway(number);
  return addDays(moment.today, Math.round(number * (unit === '月' ? 30 : '天日'.includes(unit) ? 1 : 7)));
}

/** "最近三天" ends today, "接下来三天" begins today. */
function stretch(parts: Parts, direction: -1 | 1, moment: Moment): Period {
  const end = unitsAway(parts, direction, moment);
  return direction < 0 ? days(addDays(end, 1), moment.today) : days(moment.today, addDays(end, -1));
}

/** The longer ago, the less exactly: "两天前" is a day, "两年前" a year. */
function ago(parts: Parts, moment: Moment): Period {
  const { count, unit = '', same } = parts;
  const date = unitsAway(parts, -1, moment);
  if (same) return sameTime(date, same);
  if (count === '几') return days(date, unitsAway({ ...parts, count: '两' }, -1, moment));
  if ('天日'.includes(unit)) return days(date);
  if (unit === '年' && count !== '半') return monthsFrom(date.getFullYear(), 0, 12);
  return '月年'.includes(unit) ? monthsFrom(date.getFullYear(), date.getMonth()) : weekOf(date);
}

/** "过几天" is no day yet. */
const later = (parts: Parts, moment: Moment): Period | null =>
  parts.count === '几' ? null : days(unitsAway(parts, 1, moment));

function festivalNamed({ name, year }: Parts, moment: Moment): Period | null {
  const all = moment.festivals
    .filter((festival) => festival.name === name)
    .map(({ from, to }) => days(parseDay(from)!, parseDay(to)!));
  if (year) return all.find(({ from }) => from.getFullYear() === moment.yearOf(year)) ?? null;
  const near = all.filter(({ from, to }) => (moment.isPast ? from <= moment.today : to >= moment.today));
  const distance = ({ from }: Period): number => Math.abs(from.getTime() - moment.today.getTime());
  return near.sort((a, b) => distance(a) - distance(b))[0] ?? null;
}

const PLACE = String.raw`(?:\d{1,2}|[一二三四五六七八九十]{1,3})`;
const YEAR = String.raw`(?<year>大前|[今本去前明后]|(?:19|20)\d\d|二[零〇][零〇一二三四五六七八九]{2}|\d\d(?=年\d{1,2}月))年(?![轻纪级货])(?:的|度)?`;
const AWAY = '(?<away>上+|下+|[这本])一?个?';
const WEEK = '(?:周|星期|礼拜)';
const UNITS = String.raw`(?<count>\d{1,3}|[一二两三四五六七八九十]{1,3}|几|半)个?(?<unit>天|日|周(?![年岁])|星期|礼拜|月|年)`;
const SAME = '(?<same>这个?时候|这会儿|同期|今天|今日)';
/** "年初中考" and "这个月中午" have other words there. */
const PART_WORD =
  '(?<part>初(?![中级恋次步一二三四五六七八九十])|底(?![薪层])|末|[上中下]旬|中(?![秋午国奖间文餐学考医]))';
const PART = `月?${PART_WORD}`;
/** Behind a number these make it a sum or a count: "11月3次", "这周五个任务". "周三天气" speaks of a day. */
const NO_COUNT = '(?! ?(?:[元块毛角万千百个次笔杯条顿份件篇页节遍趟斤级%]|餐(?![厅馆])|天(?!气)|公[里斤]|小时|分钟))';
/** What else has numbers: "3号线", "5号电池". */
const NO_NAME = '(?![线楼桌床机车厅馆门店仓院房员字球位柜屏库电汽柴油染针棉钢签])';
const FIRST_DAY = `(?:(?<firstDay>${PLACE})[日号]?[到至~-])?`;
const DAY = String.raw`(?:的?(?:${FIRST_DAY}(?<day>${PLACE})[日号]|(?<digits>\d{1,2})(?![\d.:])${NO_COUNT}|${PART}|${SAME}))?`;
const ALONE = String.raw`(?<![\d.第续满])`;
/** "这周一共", "上周日记" and "上周三亚" speak of the whole week. */
const WEEKDAY = String.raw`(?<day>一(?!共|直|起(?![床得来不晚早])|定|些|般|切|样|下子)|二(?!手)|三(?![亚峡])|四(?!川)|五(?!花肉)|六|日(?!记(?!账)|[程均常历志报])|末|[1-7](?!\d)|天(?![气天]))${NO_COUNT}`;

const inMonth = (parts: Parts, moment: Moment): Period | null =>
  moment.nearest((steps) => daysIn(moment.month(steps), parts));

const rule = (words: string, read: Rule['read']): Rule => ({ words: new RegExp(words, 'g'), read });

const RULES: readonly Rule[] = [
  rule(String.raw`(?<![\d.])(?<year>(?:19|20)\d\d)[-/.](?<month>\d{1,2})[-/.](?<day>\d{1,2})(?![./-]?\d)`, namedMonth),
  rule(String.raw`(?<![\d.-])(?<year>20\d\d)[-/](?<month>\d{1,2})(?![./-]?\d)`, namedMonth),
  rule(String.raw`(?<![\d.])(?<month>\d{1,2})[./](?<day>\d{1,2})[日号]`, namedMonth),
  rule(
    String.raw`(?<![\d.]|[农阴]历)(?:${YEAR})?(?:(?<firstMonth>${PLACE})月?[到至~-])?(?<month>${PLACE})月(?!龄)份?${DAY}`,
    namedMonth,
  ),
  rule(`${AWAY}月(?![亮饼球])${DAY}`, monthAway),
  rule(
    `${YEAR}(?:(?<season>[${SEASONS}])[天季]|(?<half>[上下])半年|第?(?<quarter>[一二三四1-4])季度|年?${PART}|${SAME})?`,
    partOfYear,
  ),
  rule('(?<half>[上下])半年', partOfYear),
  rule('第?(?<quarter>[一二三四1-4])季度', partOfYear),
  rule(String.raw`(?<![\d半个])年${PART_WORD}`, partOfYear),
  rule(`${AWAY}季度`, ({ away = '' }, { today }) =>
    monthsFrom(today.getFullYear(), (Math.floor(today.getMonth() / 3) + stepsOf(away)) * 3, 3),
  ),
  rule(`${ALONE}${FIRST_DAY}(?<day>${PLACE})号${NO_NAME}`, inMonth),
  rule(String.raw`${ALONE}${FIRST_DAY}(?<day>\d{1,2})日(?![游内间均线元无套常程历志报]|记(?!账))`, inMonth),
  rule(String.raw`(?<![\d满个])月${PART_WORD}`, inMonth),
  rule(`${AWAY}${WEEK}(?:(?:的${WEEK})?${WEEKDAY}|的?${SAME})?`, weekAway),
  rule(String.raw`(?<![一两几半每\d])${WEEK}${WEEKDAY}`, ({ day = '' }, moment) =>
    moment.nearest((steps) => weekday(weekOf(addDays(moment.today, steps * 7)), day)),
  ),
  rule(
    '(?<![以之从目提然往今最随饭课])(?<away>大?前|大?后)[天晚]|(?<![如至当而])(?<near>[昨今明])(?:[天日晚早晨夜]|儿(?![子童科]))',
    ({ away, near }, { today }) => days(addDays(today, Number(DAYS_AWAY[away ?? near!]))),
  ),
  rule(`这(?!一)${UNITS}`, (parts, moment) => stretch(parts, moment.isPast ? -1 : 1, moment)),
  rule(`(?:最近|过去|近|前(?!一))的?这?${UNITS}`, (parts, moment) => stretch(parts, -1, moment)),
  rule(`(?:接下来|未来|往后|今后|之后|[后下](?!一))的?这?${UNITS}`, (parts, moment) => stretch(parts, 1, moment)),
  rule(`${ALONE}${UNITS}[之以]?内`, (parts, moment) => stretch(parts, moment.isPast ? -1 : 1, moment)),
  rule(`${ALONE}${UNITS}[之以]?前(?!后)(?:的?${SAME})?`, ago),
  rule(`${ALONE}${UNITS}[之以]?后(?!天(?!气))`, later),
  rule(`再?过${UNITS}`, later),
];

/** "十一" is no holiday in "二十一", "十一点" and "十一块". */
const nameWords = (name: string): string =>
  /^[一二三四五六七八九十]/.test(name)
    ? `(?<![一二三四五六七八九十])${name}(?![月点])${NO_COUNT}`
    : `${escapeRegex(name)}(?!糕)`;

function festivalRule(festivals: readonly Festival[]): Rule[] {
  const names = [...new Set(festivals.map(({ name }) => name))].sort((a, b) => b.length - a.length);
  return names.length > 0 ? [rule(`(?:${YEAR})?(?<name>${names.map(nameWords).join('|')})`, festivalNamed)] : [];
}

/** Between the first and the last of some days: "周一到周五". */
const UNTIL = /^ ?(?:到|至|[~-]{1,2}|[—–]{1,2}) ?$/;
const UNTIL_NOW = /^(?:以来|至今|(?:一直)?到(?:现在|目前))/;

/** Between two names of one day: "12月14日 周一", "明天（1月1日）". */
const BESIDE = /^ ?[（(]? ?$/;

/** "本周 周日" is no whole week. */
const ENDS_IN_DAY = /[\d日号]$|[前昨今明后]天$/;

/** Whether a text is nothing but the name of a day's weekday. */
const isWeekdayOf = (text: string, day: string): boolean =>
  text.replace(/^(?:星期|礼拜)/, '周').replace('天', '日') === weekdayOf(parseDay(day)!);

/** What both mean, where people and pages name a day twice; null for two that differ. */
function namedTwice(first: SpokenDays, second: SpokenDays, text: string): SpokenDays | null {
  const [one, other] = [first, second].map(({ index, length }) => text.slice(index, index + length));
  const gap = text.slice(first.index + first.length, second.index);
  if (!BESIDE.test(gap)) return null;
  const isSame = first.from === second.from && first.to === second.to;
  const isFirst = isSame || (ENDS_IN_DAY.test(one!) && isWeekdayOf(other!, first.to));
  const days = isFirst ? first : isWeekdayOf(one!, second.from) ? second : null;
  const end = second.index + second.length;
  const closed = gap.trim() && /[）)]/.test(text[end] ?? '') ? 1 : 0;
  return days && { ...days, index: first.index, length: end + closed - first.index };
}

/**
 * The days and periods that a Chinese text speaks of, in its order. What isn't plainly a day, such as "3.5元", "1/2杯" or
 * "12点5分", is none; nor is "2月30日".
 */
export function spokenDays(text: string, calendar: Calendar): SpokenDays[] {
  const plain = withPlainSigns(text);
  const moment = new Moment(calendar);
  const matches = [...RULES, ...festivalRule(moment.festivals)]
    .flatMap(({ words, read }) => [...plain.matchAll(words)].map((match) => ({ match, read })))
    .sort((a, b) => a.match.index - b.match.index || b.match[0].length - a.match[0].length);
  const found: SpokenDays[] = [];
  let end = 0;
  for (const { match, read } of matches) {
    const { index, groups = {} } = match;
    if (index < end) continue;
    end = index + match[0].length;
    const previous = found.at(-1);
    const [untilNow] = UNTIL_NOW.exec(plain.slice(end)) ?? [];
    if (previous && UNTIL.test(plain.slice(previous.index + previous.length, index))) {
      // "周五到周日" are days of one week, whichever way the text leans.
      const last = [moment, new Moment({ ...calendar, today: previous.from, leans: 'future' })]
        .map((from) => textOf(read(groups, from)))
        .find((days) => days && days.to >= previous.from);
      if (last) Object.assign(previous, { to: last.to, length: end - previous.index });
    } else if (untilNow) {
      const first = textOf(read(groups, new Moment({ ...calendar, leans: 'past' })));
      end += untilNow.length;
      if (first) found.push({ from: first.from, to: calendar.today, index, length: end - index });
    } else {
      const days = textOf(read(groups, moment));
      const spoken = days && { ...days, index, length: end - index };
      const whole = spoken && previous && namedTwice(previous, spoken, plain);
      if (whole) Object.assign(previous, whole);
      else if (spoken) found.push(spoken);
    }
  }
  return found;
}

const textOf = (period: Period | null): { from: string; to: string } | null =>
  period && { from: localDateStr(period.from), to: localDateStr(period.to) };

/**
 * The one day that a text names and nothing else, as in a field, where "1/20", "1.20" and "20270120" are days, too. null
 * for all else. `isDue`: what is due "月底" has time until its last day.
 */
export function spokenDay(text: string, calendar: Calendar, isDue = false): string | null {
  const said = withPlainSigns(text)
    .trim()
    .replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3')
    // Whichever sign stands between them, and with a short year, too.
    .replace(/^(?:20)?(\d\d)[^\p{L}\d]+(\d{1,2})[^\p{L}\d]+(\d{1,2})$/u, '20$1-$2-$3')
    .replace(/^(\d{1,2})[-/. ](\d{1,2})$/, '$1月$2日')
    .replace(/(?<=月)[一二三四五六七八九十]+$/, '$&日');
  const [days] = spokenDays(said, calendar);
  // "2027-1" is half a day.
  const hasEnd = isDue && /\p{L}$/u.test(said);
  return days?.length === said.length && (hasEnd || days.from === days.to) ? days.to : null;
}
