/*
 * Tells how regularly the user checks in and which moods were noted. Whether today is done is
 * judged by `eveningDay(now)`, while days are worded relative to `today`. Moods go through
 * `inOrder` before anything else, as `byMood` takes the last of each list for the latest. A short
 * stretch is told day by day, a longer one as counts per mood.
 */
import { addDays, eveningDay, localDateStr, tsToLocalDate } from '../../../../../base/data/shared/dates';
import { shiftDay } from '../../../../../base/data/shared/days';
import { longestRun } from '../../../../../base/data/shared/days-in-a-row';
import { compareText } from '../../../../../base/data/shared/text';
import { checkinStreak } from '../../../../../life/calendar/shared/check-ins';
import { moodName, normalizeMood } from '../../../../../life/calendar/shared/moods';
import type { Day, MoodRecord } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, within } from '../area';
import type { Period } from '../periods';
import { dayText, listed } from '../telling';

/**
 * Also the number of moods up to which `during` tells them one by one.
 */
const RECENT_DAYS = 14;
const COUNTED_DAYS = 90;
const SHOWN_MOODS = 12;
const SHOWN_MISSED = 3;

/**
 * `toSorted` makes a copy, so the stored list keeps its order.
 */
const inOrder = (records: UserRecords): MoodRecord[] =>
  records.list('moodRecords').toSorted((a, b) => compareText(a.date, b.date));

const nameOf = ({ mood }: MoodRecord): string => moodName(normalizeMood(mood));

const byDay = (moods: readonly MoodRecord[], today: Day): string =>
  moods.map((record) => `${dayText(record.date, today)}${nameOf(record)}`).join('、');

/**
 * How often each was noted since a day, and when last: that may be long ago. From `toldSince` on the days are told one by
 * one. `moods` are in their order.
 */
function byMood(moods: readonly MoodRecord[], since: Day, toldSince: Day, today: Day): string {
  // Since the moods come in order of date, each list of days ends with the latest.
  const days = new Map<string, Day[]>();
  for (const record of moods) {
    const all = days.get(nameOf(record));
    if (all) all.push(record.date);
    else days.set(nameOf(record), [record.date]);
  }
  // The count takes only days after `since`, but `last` looks at all of them. So a mood not noted
  // lately is still told, with 0 days and the day it was last noted.
  const told = [...days]
    .map(([name, all]) => ({ name, last: all.at(-1)!, count: all.filter((day) => day > since).length }))
    .sort((a, b) => b.count - a.count)
    .map(({ name, last, count }) => `${name} ${count} 天${last < toldSince ? `（上次 ${dayText(last, today)}）` : ''}`);
  return listed(told, SHOWN_MOODS, '种');
}

/** The days without a check-in, the latest first: those of a period, else the last ones. */
function missedDays({ checkIns, now, today }: UserRecords, period?: Period): string {
  // Days before the first check-in aren't missed. Without any check-in, `today` stands in, so that
  // no earlier day counts.
  const first = Object.keys(checkIns).sort()[0] ?? today;
  const evening = eveningDay(now);
  // Starts one day before the current one, which can still be checked in.
  const before = Array.from({ length: COUNTED_DAYS }, (_, ago) => shiftDay(evening, -ago - 1));
  const missed = before.filter((day) => day >= first && !checkIns[day] && (!period || within(period, day)));
  const told = missed.map((day) => dayText(day, today));
  // The span is named only if check-ins reach back beyond it, because then older gaps may have
  // been left out.
  const since = !period && first < before.at(-1)! ? `近 ${COUNTED_DAYS} 天` : '';
  return told.length > 0 ? `，${since}漏签 ${told.length} 天：${listed(told, SHOWN_MISSED, '天')}` : '';
}

/** Check-ins and moods: nobody's secret. */
export const days: Area = {
  title: '签到和心情',
  tellsToday: true,
  nudge(records) {
    const { checkIns, today, now } = records;
    // One message of today still passes as the first talk; from the second on, the reminder stays
    // away.
    const isFirstTalk =
      records.list('aiChatHistory').filter(({ role, ts }) => role === 'user' && tsToLocalDate(ts) === today).length <=
      1;
    return !checkIns[eveningDay(now)] && isFirstTalk && '今天还没签到，可以在末尾轻轻提醒一次。';
  },

  now(records) {
    const { checkIns, today, now } = records;
    const evening = eveningDay(now);
    const moods = inOrder(records);
    const mood = moods.find(({ date }) => date === evening);
    // The limit itself is left out: on the 20th, `dayAgo(14)` is the 6th, so the 7th to the 20th
    // are recent. `dayAgo(13)` is that same 7th, from which on `byMood` needn't say when a mood
    // was last noted.
    const dayAgo = (count: number): Day => localDateStr(addDays(now, -count));
    const recent = moods.filter(({ date }) => date > dayAgo(RECENT_DAYS));
    return [
      `签到累计 ${Object.keys(checkIns).length} 天，连续 ${checkinStreak(checkIns, evening)} 天，最长连续 ${longestRun(Object.keys(checkIns).filter((day) => checkIns[day]))} 天，今日${
        checkIns[evening] ? '已签到' : '⚠️ 未签到'
      }，今日心情：${mood ? nameOf(mood) : '还没记'}${missedDays(records)}`,
      moods.length > 0 && `近两周心情：${byDay(recent, today) || '没有记'}`,
      moods.length > recent.length &&
        `近 ${COUNTED_DAYS} 天各种心情：${byMood(moods, dayAgo(COUNTED_DAYS), dayAgo(RECENT_DAYS - 1), today)}`,
    ];
  },

  during(records, period) {
    const { today, checkIns } = records;
    if (period.from > today) return [];
    // For the counts, '' lies before every date, so each mood of the period is counted, and '~'
    // sorts after any digit, so each is told with its last day.
    const moods = inOrder(records).filter(({ date }) => within(period, date));
    const marked = Object.keys(checkIns).filter((day) => within(period, day)).length;
    return [
      `${period.name}签到 ${marked} 天${missedDays(records, period)}；心情：${
        moods.length > RECENT_DAYS ? byMood(moods, '', '~', today) : byDay(moods, today) || '没有记'
      }`,
    ];
  },
};
