import { addDays, eveningDay, localDateStr, tsToLocalDate } from '../../../base/data/shared/dates';
import { recordsOf } from '../../../base/data/shared/objects';
import { COUNT_MIN, focusStats } from '../../../life/focus/shared/focus-stats';
import { isPetDiary } from '../../../life/memo/shared/diaries';
import { dayDone } from '../../../life/memo/shared/tasks';
import type {
  Day,
  DiaryRecord,
  GrowthEvent,
  KnowledgeCard,
  PomodoroRound,
  TaskRecord,
  TransactionRecord,
} from '../../../shell/store/shared/records';

export interface GrowthRecords {
  rounds: readonly PomodoroRound[];
  tasks: readonly TaskRecord[];
  cards: readonly KnowledgeCard[];
  diaries: readonly DiaryRecord[];
  transactions: readonly TransactionRecord[];
  checkIns: Readonly<Record<Day, unknown>>;
  /** Also of what no week is told by, such as sticky notes and study goals. */
  growth: readonly GrowthEvent[];
}

interface Footprint {
  rounds: number;
  tasks: number;
  cards: number;
  /** Of the best explanation; 0 without any. */
  score: number;
  line: string;
}

/** Only more than yesterday is worth a word. */
function focusLine(minutes: number, yesterday: number): string {
  const more = minutes > yesterday ? ` · 比昨天多 ${minutes - yesterday} 分钟` : '';
  return `今天专注 ${minutes} 分钟${more}`;
}

const hasWritten = ({ diaries, transactions, checkIns }: GrowthRecords, day: Day): boolean =>
  day in checkIns ||
  transactions.some(({ date }) => date === day) ||
  diaries.some((diary) => diary.date === day && !isPetDiary(diary));

/** From this hour on nobody is asked to begin. */
const EVENING = 20;

/** What the user has done today. */
export function footprintOf(records: GrowthRecords, now: number): Footprint {
  const { rounds, tasks, cards } = records;
  const today = tsToLocalDate(now);
  const isToday = (ms: number): boolean => ms > 0 && tsToLocalDate(ms) === today;
  const focus = focusStats(rounds, now);
  const scores = cards.flatMap(({ feynmanLog }) =>
    recordsOf<KnowledgeCard['feynmanLog'][number]>(feynmanLog).filter(({ at }) => isToday(at)),
  );
  const counts = {
    rounds: focus.todayCount,
    tasks: tasks.filter((task) => dayDone(task) === today).length,
    cards: cards.filter(({ createdAt }) => isToday(createdAt)).length,
    score: scores.reduce((best, { score }) => Math.max(best, Number(score) || 0), 0),
  };
  const hasBegun = Object.values(counts).some((count) => count > 0) || hasWritten(records, today);
  const isLate = eveningDay(new Date(now)) < today || new Date(now).getHours() >= EVENING;
  if (!hasBegun) return { ...counts, line: isLate ? '今天就好好歇着吧' : '今天还没开始，先来 25 分钟？' };
  const line =
    focus.todayMinutes > 0 ? focusLine(focus.todayMinutes, focus.last7[5]!.minutes) : '今天的每一步都算数 ✨';
  return { ...counts, line };
}

const dayOf = (ms: number): Day | '' => (ms > 0 ? tsToLocalDate(ms) : '');

/** What a week is told by, and the days on which there was one. */
const TOLD: readonly [name: string, unit: string, days: (records: GrowthRecords) => readonly (Day | '')[]][] = [
  [
    '番茄',
    '轮',
    (all) => all.rounds.filter(({ minutes }) => minutes >= COUNT_MIN).map(({ endedAt }) => dayOf(endedAt)),
  ],
  ['任务', '件', ({ tasks }) => tasks.map(dayDone)],
  ['知识卡', '张', ({ cards }) => cards.map(({ createdAt }) => dayOf(createdAt))],
  ['日记', '篇', ({ diaries }) => diaries.filter((diary) => !isPetDiary(diary)).map(({ date }) => date)],
  ['记账', '笔', ({ transactions }) => transactions.map(({ date }) => date)],
  ['签到', '天', ({ checkIns }) => Object.keys(checkIns)],
];
/** The first ones are told together, also with a 0 among them. */
const TOGETHER = 3;

/** The greeting of a new week with the numbers of the last; null on other days than Monday. */
export function freshStartOf(records: GrowthRecords, now: Date): { title: string; text: string } | null {
  if (now.getDay() !== 1) return null;
  const today = localDateStr(now);
  const begin = localDateStr(addDays(now, -7));
  const counts = TOLD.map(([, , days]) => days(records).filter((day) => day >= begin && day < today).length);
  const hasLearned = counts.slice(0, TOGETHER).some((count) => count > 0);
  const week = TOLD.map(([name, unit], place) => `${name} ${counts[place]} ${unit}`).filter(
    (_, place) => counts[place]! > 0 || (hasLearned && place < TOGETHER),
  );
  if (week.length > 0) return { title: '新的一周 · 重新出发', text: `上周：${week.join(' · ')}` };
  const midnight = addDays(now, 0);
  const wasHere =
    TOLD.some(([, , days]) => days(records).some((day) => day && day < today)) ||
    records.tasks.some(({ createdAt }) => createdAt < midnight.getTime()) ||
    records.growth.some(({ timestamp }) => timestamp < midnight.toISOString());
  return { title: wasHere ? '欢迎回来' : '开始记录的第一周', text: '从一件小事开始，慢慢来' };
}
