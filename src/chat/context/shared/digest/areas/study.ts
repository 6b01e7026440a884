/*
 * Turns the study goals and the finished focus rounds in the user's records into short Chinese
 * lines for the digest. The same goal wording serves the standing summary and the search by words,
 * while the focus figures come from one helper that is given a period, so today and last week are
 * counted alike. Nothing is kept between calls. Entries that come out false are left for the
 * caller, which skips them and omits a title with no lines under it.
 */
import { addDays, localDateStr, mondayOf, tsToLocalDate } from '../../../../../base/data/shared/dates';
import { roundTo } from '../../../../../base/data/shared/numbers';
import { focusStats } from '../../../../../life/focus/shared/focus-stats';
import { isFinished, withNumbers } from '../../../../../life/study/shared/goals';
import type { Day, StudyGoal } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, searchable, within } from '../area';
import { type Period, periodOf } from '../periods';
import { dayText, listed } from '../telling';

const SHOWN = 12;
const SHOWN_FINISHED = 8;

/**
 * Missing or zero targets drop out through filter(Boolean), so a goal may read 「六级真题」7/20套 每天 1套
 * 7月10日截止. With isWhole, the first log entry is told as the latest progress, which holds as long
 * as the log runs newest first.
 */
function goalText(goal: StudyGoal, today: Day, isWhole = false): string {
  const { title, completed, total, unit, deadline, dailyTarget, weeklyTarget } = withNumbers(goal);
  const last = isWhole && goal.progressLog?.[0];
  const details = [
    `${completed}/${total}${unit}`,
    dailyTarget && `每天 ${dailyTarget}${unit}`,
    weeklyTarget && `每周 ${weeklyTarget}${unit}`,
    deadline && `${dayText(deadline, today)}截止`,
    last && `最近一次进度 ${dayText(tsToLocalDate(last.at), today)}`,
  ];
  return `「${title}」${details.filter(Boolean).join(' ')}`;
}

/** Rounds count here as they do on the home page. */
function focused(records: UserRecords, { from, to, name }: Period): string {
  const rounds = records.list('pomodoroHistory').filter(({ endedAt }) => within({ from, to }, tsToLocalDate(endedAt)));
  const { totalRounds, totalMinutes } = focusStats(rounds);
  return `${name} ${totalRounds} 轮 ${totalMinutes} 分钟`;
}

/** What came to each goal in a period. */
function progress(records: UserRecords, period: Period): string[] {
  return records.list('studyGoals').flatMap((goal) => {
    const entries = (goal.progressLog ?? []).filter(({ at }) => within(period, tsToLocalDate(at)));
    // The net change counts: entries 3 to 5 and 5 to 4 give +1, and a goal that went up and back
    // down is left out. Rounding comes before the test for zero, so leftovers of decimal sums
    // don't show as progress.
    const change = roundTo(
      entries.reduce((sum, { from, to }) => sum + to - from, 0),
      2,
    );
    return change === 0 ? [] : [`「${goal.title}」${change > 0 ? '+' : ''}${change}${goal.unit}`];
  });
}

export const study: Area = {
  title: '学习',
  permission: 'study',

  now(records) {
    const { today, now } = records;
    const goals = records.list('studyGoals');
    const open = goals.filter((goal) => !isFinished(goal)).map((goal) => goalText(goal, today));
    // filter makes a new array, so the reverse() further down turns this copy and leaves the
    // stored goals in their order.
    const finished = goals.filter(isFinished).map(({ title }) => `「${title}」`);
    const monday = mondayOf(now);
    const { totalRounds, totalMinutes, streakDays } = focusStats(
      records.list('pomodoroHistory'),
      now.getTime(),
      records.read('focusBefore'),
    );
    // Today, yesterday, this week and last week, both ends included. On Thursday 18 June 2026 the
    // weeks are 15 to 21 June and 8 to 14 June.
    const periods = [
      [now, now],
      [addDays(now, -1), addDays(now, -1)],
      [monday, addDays(monday, 6)],
      [addDays(monday, -7), addDays(monday, -1)],
    ].map(([from, to]) => periodOf(localDateStr(from), localDateStr(to), today));
    return [
      open.length > 0 && `进行中的目标 ${open.length} 个：${listed(open, SHOWN, '个')}`,
      finished.length > 0 && `已完成的目标 ${finished.length} 个：${listed(finished.reverse(), SHOWN_FINISHED, '个')}`,
      records.list('pomodoroHistory').length > 0 &&
        `番茄钟专注：${periods.map((period) => focused(records, period)).join('，')}；一共 ${totalRounds} 轮 ${totalMinutes} 分钟，连续 ${streakDays} 天`,
    ];
  },

  during(records, period) {
    // Days wholly ahead have no rounds to tell, whereas a period that has begun gets its focus
    // line even with 0 rounds.
    if (period.from > records.today) return [];
    const changes = progress(records, period);
    return [
      `专注：${focused(records, period)}`,
      changes.length > 0 && `${period.name}的学习进度：${listed(changes, SHOWN, '个')}`,
    ];
  },

  byWords(records) {
    return searchable(
      records.list('studyGoals'),
      ({ title }) => title,
      ([goal]) => `学习目标${goalText(goal!, records.today, true)}${isFinished(goal!) ? '，已完成' : ''}`,
    );
  },
};
