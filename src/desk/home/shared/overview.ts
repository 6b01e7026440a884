import { isPetDiary } from '../../../life/memo/shared/diaries';
import { isTaskOverdue } from '../../../life/memo/shared/tasks';
import type { Day, DiaryRecord, StudyGoal, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';

/** A card of the day: its number, a line that explains it, and a word from the companion. */
interface DayCard {
  value: number;
  hint: string;
  comment: string;
}

export const overdueTasks = (tasks: readonly TaskRecord[], today: Day): number =>
  tasks.filter((task) => isTaskOverdue(task, today)).length;

function generateTaskComment(openCount: number): string {
  if (openCount === 0) return '今天清闲啦，好好享受吧 ✨';
  if (openCount <= 3) return '任务不多，轻松搞定 💪';
  if (openCount <= 6) return '任务有点多，记得合理安排时间哦';
  return '今天是忙碌的一天，我陪着你 🌟';
}

export function tasksCard(tasks: readonly TaskRecord[], today: Day): DayCard {
  const value = tasks.filter(({ completed }) => !completed).length;
  const overdue = overdueTasks(tasks, today);
  return { value, hint: overdue > 0 ? `已过期 ${overdue} 项` : '', comment: generateTaskComment(value) };
}

function generateDiaryComment(count: number): string {
  if (count === 0) return '今天的点滴，值得被记录下来 ✍️';
  if (count === 1) return '记录了一篇，今天的你很认真呢';
  if (count === 2) return '写了两篇，今天一定有很多感触吧';
  return `记录了 ${count} 篇，生活因记录而丰富 ✨`;
}

export function diaryCard(diaries: readonly DiaryRecord[], today: Day): DayCard {
  const value = diaries.filter((diary) => diary.date === today && !isPetDiary(diary)).length;
  return { value, hint: value > 0 ? '今日已记录' : '还没有今日日记', comment: generateDiaryComment(value) };
}

function generateFinanceComment(expense: number, income: number): string {
  if (income > 0) return '有收入进账，日子越过越好 🎉';
  if (expense === 0) return '今天理性消费，为你点赞 👍';
  if (expense <= 50) return '今天花费不多，继续保持';
  if (expense <= 200) return '合理消费，生活需要仪式感';
  return '今天花费有点多，记得做好预算哦';
}

/** Yuan. */
export function financeCard(transactions: readonly TransactionRecord[], today: Day): DayCard {
  const sums = { expense: 0, income: 0 };
  for (const { date, type, amount } of transactions)
    if (date === today) sums[type === 'expense' ? 'expense' : 'income'] += amount;
  const { expense, income } = sums;
  const hint = expense === 0 && income === 0 ? '暂无记账' : `收入 ¥${income.toFixed(2)}`;
  return { value: expense, hint, comment: generateFinanceComment(expense, income) };
}

type Progress = Pick<StudyGoal, 'completed' | 'total'>;

const ratioOf = ({ completed, total }: Progress): number => (total > 0 ? completed / total : 0);

/** The mean of the goals, in whole percent. */
const meanPercent = (goals: readonly Progress[]): number =>
  Math.round((goals.reduce((sum, goal) => sum + ratioOf(goal), 0) / goals.length) * 100);

function generateStudyComment(goals: readonly Progress[], inProgress: readonly Progress[]): string {
  if (goals.length === 0) return '还没有学习目标，要不要定一个小目标？';
  if (inProgress.length === 0) return '全部达成！你真的很棒 🎉';
  const percent = meanPercent(inProgress);
  if (percent < 30) return '刚起步，每一步都是进步 💪';
  if (percent < 70) return '进展不错，继续坚持';
  if (percent < 100) return '快要完成了，胜利在望 🎯';
  return '继续加油，你会越来越棒 ✨';
}

export function studyCard(goals: readonly Progress[]): DayCard {
  const inProgress = goals.filter((goal) => ratioOf(goal) < 1);
  const done = goals.length > 0 ? '全部达成 🎉' : '还没有学习目标';
  const hint = inProgress.length > 0 ? `平均完成度 ${meanPercent(inProgress)}%` : done;
  return { value: inProgress.length, hint, comment: generateStudyComment(goals, inProgress) };
}

/** What the profile card counts: begun goals, finished ones among them. */
export const begunGoals = (goals: readonly Progress[]): number =>
  goals.filter(({ completed, total }) => total && completed > 0).length;
