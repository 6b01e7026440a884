import { addDays, tsToLocalDate } from '../../../base/data/shared/dates';
import { recordsOf } from '../../../base/data/shared/objects';
import { COUNT_MIN, focusStats } from '../../../life/focus/shared/focus-stats';
import type { KnowledgeCard, PomodoroRound, TaskRecord } from '../../../shell/store/shared/records';

export interface GrowthRecords {
  rounds: readonly PomodoroRound[];
  tasks: readonly TaskRecord[];
  cards: readonly KnowledgeCard[];
}

interface Footprint {
  rounds: number;
  tasks: number;
  cards: number;
  /** Of the best explanation; 0 without any. */
  score: number;
  line: string;
}

const finishedAt = ({ completed, completedAt }: TaskRecord): number => (completed && completedAt) || 0;

/** Only more than yesterday is worth a word. */
function focusLine(minutes: number, yesterday: number): string {
  const more = minutes > yesterday ? ` · 比昨天多 ${minutes - yesterday} 分钟` : '';
  return `今天专注 ${minutes} 分钟${more}`;
}

/** What the user has done today. */
export function footprintOf({ rounds, tasks, cards }: GrowthRecords, now: number): Footprint {
  const today = tsToLocalDate(now);
  const isToday = (ms: number): boolean => ms > 0 && tsToLocalDate(ms) === today;
  const focus = focusStats(rounds, now);
  const scores = cards.flatMap(({ feynmanLog }) =>
    recordsOf<KnowledgeCard['feynmanLog'][number]>(feynmanLog).filter(({ at }) => isToday(at)),
  );
  const counts = {
    rounds: focus.todayCount,
    tasks: tasks.filter((task) => isToday(finishedAt(task))).length,
    cards: cards.filter(({ createdAt }) => isToday(createdAt)).length,
    score: scores.reduce((best, { score }) => Math.max(best, Number(score) || 0), 0),
  };
  const hasBegun = Object.values(counts).some((count) => count > 0);
  if (!hasBegun) return { ...counts, line: '今天还没开始，先来 25 分钟？' };
  const line =
    focus.todayMinutes > 0 ? focusLine(focus.todayMinutes, focus.last7[5]!.minutes) : '今天的每一步都算数 ✨';
  return { ...counts, line };
}

/** The greeting of a new week with the numbers of the last; null on other days than Monday. */
export function freshStartOf(
  { rounds, tasks, cards }: GrowthRecords,
  now: Date,
): { title: string; text: string } | null {
  if (now.getDay() !== 1) return null;
  const begin = addDays(now, -7).getTime();
  const end = addDays(now, 0).getTime();
  const inLastWeek = (ms: number): boolean => ms >= begin && ms < end;
  const counts = [
    rounds.filter(({ minutes, endedAt }) => minutes >= COUNT_MIN && inLastWeek(endedAt)).length,
    tasks.filter((task) => inLastWeek(finishedAt(task))).length,
    cards.filter(({ createdAt }) => inLastWeek(createdAt)).length,
  ];
  if (counts.every((count) => count === 0)) return { title: '开始记录的第一周', text: '从一件小事开始，慢慢来' };
  const text = `上周：番茄 ${counts[0]} 轮 · 任务 ${counts[1]} 件 · 知识卡 ${counts[2]} 张`;
  return { title: '新的一周 · 重新出发', text };
}
