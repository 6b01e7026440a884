import type { Day, DiaryRecord, StudyGoal, TaskRecord, TransactionRecord } from '../../../shell/store/shared/records';
import { isPetDiary } from '../../memo/shared/diaries';

export interface Sources {
  /** Newest first. */
  tasks: readonly TaskRecord[];
  /** Newest first. */
  diaries: readonly DiaryRecord[];
  transactions: readonly TransactionRecord[];
  goals: readonly StudyGoal[];
}

/** What the user's tools hold for one day. */
export interface DayRecords {
  /** Those that are due, done or not. */
  tasks: TaskRecord[];
  /** The newest that the user has written. */
  diary?: DiaryRecord;
  transactions: TransactionRecord[];
  /** Those whose deadline it is. */
  goals: StudyGoal[];
}

/** In one pass over each list, however many days are asked for. */
export function recordsOfDays(days: readonly Day[], sources: Sources): Map<Day, DayRecords> {
  const found = new Map<Day, DayRecords>(days.map((day) => [day, { tasks: [], transactions: [], goals: [] }]));
  for (const task of sources.tasks) if (task.dueDate) found.get(task.dueDate)?.tasks.push(task);
  for (const diary of sources.diaries) {
    const day = found.get(diary.date);
    if (day && !day.diary && !isPetDiary(diary)) day.diary = diary;
  }
  for (const transaction of sources.transactions) found.get(transaction.date)?.transactions.push(transaction);
  for (const goal of sources.goals) if (goal.deadline) found.get(goal.deadline)?.goals.push(goal);
  return found;
}

export interface Mark {
  label: string;
  color: string;
}

/** What the month shows of a day's records, the dots in their order. */
export function marksOf({ tasks, diary, transactions, goals }: DayRecords, day: Day, today: Day): Mark[] {
  const open = tasks.filter(({ completed }) => !completed).length;
  const isOver = day < today;
  return [
    open > 0 && !isOver && { label: `截止任务 ×${open}`, color: 'var(--chart-4)' },
    open > 0 && isOver && { label: `过期任务 ×${open}`, color: 'var(--color-warning)' },
    diary && { label: '有日记', color: 'var(--color-success)' },
    transactions.some(({ type }) => type === 'expense') && { label: '有支出', color: 'var(--color-danger)' },
    goals.length > 0 && { label: `学习目标截止 ×${goals.length}`, color: 'var(--chart-5)' },
  ].filter((mark) => typeof mark === 'object');
}

export const BIRTHDAY_MARK: Mark = { label: '🎂 生日', color: 'var(--chart-7)' };
export const AUSPICIOUS_MARK: Mark = { label: '吉日', color: 'var(--color-gold)' };

const PRIORITIES = ['high', 'medium'];

/** What is to be done first, by priority; the given order otherwise. */
export function byUrgency(tasks: readonly TaskRecord[]): TaskRecord[] {
  const rank = ({ completed, priority }: TaskRecord): number => {
    const place = PRIORITIES.indexOf(priority ?? '');
    return (completed ? PRIORITIES.length + 1 : 0) + (place < 0 ? PRIORITIES.length : place);
  };
  return tasks.toSorted((a, b) => rank(a) - rank(b));
}
