/*
 * Works out the four cards of the day from plain records: tasks, diaries, money and study goals.
 * Each card function counts first, then picks a hint and a comment from the counts. Nothing here
 * reads the clock or the store; where the day matters, it comes in as an argument, and days are
 * compared as strings. The rules for a due task, a pet's diary or a finished goal come from their
 * own areas, so the cards agree with these.
 */
import { monthOf } from '../../../base/data/shared/days';
import { type Budgets, overBudget } from '../../../life/accounting/shared/budgets';
import { statisticsOf, yuan } from '../../../life/accounting/shared/transactions';
import { isPetDiary } from '../../../life/memo/shared/diaries';
import { dayDone, isTaskOverdue, tasksDueToday } from '../../../life/memo/shared/tasks';
import { isFinished, progressOf } from '../../../life/study/shared/goals';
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
  return '待办不少，先挑要紧的做，我陪着你 🌟';
}

/** Something was done today, and whatever is left, such as the next round of a daily task, is for later days. */
const isDayDone = (tasks: readonly TaskRecord[], today: Day): boolean =>
  tasks.every(({ completed, dueDate }) => completed || (dueDate ?? '') > today) &&
  tasks.some((task) => dayDone(task) === today);

/** What is due today comes before what is overdue: only that can still be done in time. */
export function tasksCard(tasks: readonly TaskRecord[], today: Day): DayCard {
  // All open tasks, with or without a date; the hint then speaks of the pressing ones only.
  const value = tasks.filter(({ completed }) => !completed).length;
  const due = tasksDueToday(tasks, today);
  const overdue = overdueTasks(tasks, today);
  // An open task without a due date isn't one for later, so it holds the praise back. With nothing
  // open and nothing done today, the count of 0 gets its own comment.
  const comment = isDayDone(tasks, today) ? '今天的任务都做完了，好好歇一歇吧 ✨' : generateTaskComment(value);
  if (due.length === 0) return { value, hint: overdue > 0 ? `已过期 ${overdue} 项` : '', comment };
  // Names the first task only, so it relies on tasksDueToday putting the earliest in front.
  const hint = `今日截止 ${due.length} 项：${due[0]!.text}${due.length > 1 ? '…' : ''}`;
  // Overdue tasks have lost the hint to today's, so they take the comment instead: 2 due and 1
  // late give a hint for the 2 and a comment on the 1.
  return { value, hint, comment: overdue > 0 ? `另有 ${overdue} 项已过期，一件一件来` : comment };
}

function generateDiaryComment(count: number): string {
  if (count === 0) return '今天的点滴，值得被记录下来 ✍️';
  if (count === 1) return '记录了一篇，今天的你很认真呢';
  if (count === 2) return '写了两篇，今天一定有很多感触吧';
  return `记录了 ${count} 篇，生活因记录而丰富 ✨`;
}

export function diaryCard(diaries: readonly DiaryRecord[], today: Day): DayCard {
  // The pet's diaries are left out, so a day on which only the pet wrote still asks for one.
  const value = diaries.filter((diary) => diary.date === today && !isPetDiary(diary)).length;
  return { value, hint: value > 0 ? '今日已记录' : '还没有今日日记', comment: generateDiaryComment(value) };
}

/**
 * The order matters: income is praised whatever was spent, and only without it do the limits of 50
 * and 200 count, both inclusive.
 */
function generateFinanceComment(expense: number, income: number): string {
  if (income > 0) return '有收入进账，日子越过越好 🎉';
  if (expense === 0) return '花了什么，随手记一笔就好';
  if (expense <= 50) return '今天花费不多，继续保持';
  if (expense <= 200) return '合理消费，生活需要仪式感';
  return '今天花费有点多，记得做好预算哦';
}

/** Yuan. A broken budget of the month counts more than whatever has come in. */
export function financeCard(transactions: readonly TransactionRecord[], budgets: Budgets, today: Day): DayCard {
  const month = monthOf(today);
  const { expense, income } = statisticsOf(transactions, 'today', today);
  // The whole month's spending is held against the budget, not today's: 240 earlier and 30 today
  // against 250 give 20 over.
  const over = overBudget(budgets, month, statisticsOf(transactions, `month-${month}`, today).expense);
  const hint = expense === 0 && income === 0 ? '暂无记账' : `收入 ${yuan(income)}`;
  const comment = over > 0 ? `这个月超支了 ${yuan(over)}，后面省着点花` : generateFinanceComment(expense, income);
  // The number is what was spent today, not the balance; income shows in the hint only.
  return { value: expense, hint, comment };
}

type Progress = Pick<StudyGoal, 'completed' | 'total'>;

/** The mean of the goals, in whole percent. */
const meanPercent = (goals: readonly Progress[]): number =>
  Math.round((goals.reduce((sum, goal) => sum + progressOf(goal), 0) / goals.length) * 100);

/**
 * The two early returns also guard the mean: with no goal in progress it would divide by 0.
 */
function generateStudyComment(goals: readonly Progress[], inProgress: readonly Progress[]): string {
  if (goals.length === 0) return '还没有学习目标，要不要定一个小目标？';
  if (inProgress.length === 0) return '全部达成！你真的很棒 🎉';
  // Finished goals are left out, or they would lift the mean: 0 and 5 of 10 give 25, whatever else
  // is done.
  const percent = meanPercent(inProgress);
  if (percent < 30) return '刚起步，每一步都是进步 💪';
  if (percent < 70) return '进展不错，继续坚持';
  if (percent < 100) return '快要完成了，胜利在望 🎯';
  // Reached by rounding: 999 of 1000 gives 100 though the goal isn't finished.
  return '继续加油，你会越来越棒 ✨';
}

export function studyCard(goals: readonly Progress[]): DayCard {
  const inProgress = goals.filter((goal) => !isFinished(goal));
  // Only used when nothing is in progress, which means either that all goals are finished or that
  // there are none.
  const done = goals.length > 0 ? '全部达成 🎉' : '还没有学习目标';
  const hint = inProgress.length > 0 ? `平均完成度 ${meanPercent(inProgress)}%` : done;
  return { value: inProgress.length, hint, comment: generateStudyComment(goals, inProgress) };
}
