import { isBetween, tsToLocalDate } from '../../../base/data/shared/dates';
import { dayName, timeName } from '../../../base/data/shared/day-names';
import { readNumber } from '../../../base/data/shared/quantities';
import { yuan } from '../../../life/accounting/shared/transactions';
import { isPetDiary, searchedTexts } from '../../../life/memo/shared/diaries';
import { percentDone, withNumbers } from '../../../life/study/shared/goals';
import { labelOf, trashType } from '../../../shell/recycle/shared/types';
import type {
  DiaryRecord,
  StickyNote,
  StudyGoal,
  TaskRecord,
  TransactionRecord,
  TrashEntry,
} from '../../../shell/store/shared/records';
import { wordsOf } from '../../../shell/ui/shared/emphasis';

/** A section of the help manual. */
export interface HelpEntry {
  id: string;
  title: string;
  text: string;
}

/** What is searched, in the order in which hits are shown. */
export interface Searched {
  diary: DiaryRecord;
  task: TaskRecord;
  stickynote: StickyNote;
  transaction: TransactionRecord;
  goal: StudyGoal;
  trash: TrashEntry;
  help: HelpEntry;
}
export type KindId = keyof Searched;

export interface SearchFilterState {
  /** The one kind that is shown. */
  kind: 'all' | KindId;
  /** Days, both inclusive; "": no bound. */
  start: string;
  end: string;
  taskStatus: 'all' | 'active' | 'completed';
  taskPriority: '' | 'high' | 'medium' | 'low';
  financeType: '' | 'expense' | 'income';
}

export interface SearchHit {
  id: string;
  kind: KindId;
  text: string;
  /** The preview. */
  fullContent: string;
  date: string;
  priority?: TaskRecord['priority'];
  completed?: boolean;
}

interface Kind<T> {
  title: string;
  /** What the keyword is looked for in. */
  texts: (record: T) => unknown[];
  passes?: (record: T, filter: SearchFilterState) => boolean;
  /** It belongs to a day: a range of days finds it without a word. */
  isDated?: true;
  /** What comes first, where the stored list doesn't begin with the newest. */
  order?: (a: T, b: T) => number;
  /** With whole texts: what is shown of them depends on the match. The `head` of a row always is. */
  hit: (record: T) => Omit<SearchHit, 'id' | 'kind'> & { head?: string };
}

const isInRange = (date: string | null, { start, end }: SearchFilterState): boolean =>
  (!start && !end) || (Boolean(date) && isBetween(date!, start, end));

const joined = (...parts: unknown[]): string => parts.filter(Boolean).join(' ');

/** "" where a record doesn't say when it was made. */
const dayOf = (ms: number): string => (Number.isFinite(ms) ? tsToLocalDate(ms) : '');

const newestFirst = (a: { createdAt: number }, b: { createdAt: number }): number =>
  (b.createdAt || 0) - (a.createdAt || 0);

export const KINDS: { readonly [K in KindId]: Kind<Searched[K]> } = {
  diary: {
    title: '日记',
    isDated: true,
    texts: searchedTexts,
    passes: (diary, filter) => !isPetDiary(diary) && isInRange(diary.date, filter),
    hit({ content, date }) {
      const text = wordsOf(content);
      return { text, fullContent: text, date };
    },
  },
  task: {
    title: '任务',
    isDated: true,
    texts: ({ text, dueDate }) => [text, dueDate],
    passes: ({ dueDate, completed, priority }, filter) =>
      isInRange(dueDate, filter) &&
      (filter.kind !== 'task' ||
        ((filter.taskStatus === 'all' || Boolean(completed) === (filter.taskStatus === 'completed')) &&
          (!filter.taskPriority || priority === filter.taskPriority))),
    // A repeating task leaves a finished one behind at each round.
    order: (a, b) => Number(Boolean(a.completed)) - Number(Boolean(b.completed)) || newestFirst(a, b),
    hit: ({ text, dueDate, priority, completed }) => ({
      text,
      fullContent: text,
      date: dueDate ?? '',
      priority,
      completed,
    }),
  },
  stickynote: {
    title: '便利贴',
    isDated: true,
    texts: ({ title, content }) => [title, content],
    passes: ({ createdAt }, filter) => isInRange(filter.start || filter.end ? dayOf(createdAt) : null, filter),
    hit: ({ title, content = '', createdAt }) => ({
      text: joined(title, content),
      fullContent: content,
      date: dayOf(createdAt),
    }),
  },
  transaction: {
    title: '账单',
    isDated: true,
    texts: ({ note, category }) => [note, category],
    passes: ({ date, type }, filter) =>
      isInRange(date, filter) && (filter.kind !== 'transaction' || !filter.financeType || type === filter.financeType),
    hit: ({ category, amount = 0, note, date, type }) => ({
      head: joined(category, String(amount)),
      text: note ?? '',
      fullContent: joined(type === 'income' ? '收入' : '支出', category, yuan(readNumber(amount) ?? 0), note),
      date,
    }),
  },
  goal: {
    title: '学习目标',
    texts: ({ title, category }) => [title, category],
    order: newestFirst,
    hit(goal) {
      const { title, completed, total, unit = '', category, deadline } = withNumbers(goal);
      return {
        text: `${title} (${completed}/${total} ${unit})`,
        fullContent: `进度 ${percentDone(goal)}% | 分类: ${category || '未分类'}${
          deadline ? ` | 截止: ${dayName(deadline)}` : ''
        }`,
        date: deadline ?? '',
      };
    },
  },
  trash: {
    title: '回收站',
    texts: (entry) => [entry.label, labelOf(entry), entry.type],
    hit: (entry) => ({
      text: `[${trashType(entry.type).name}] ${labelOf(entry)}`,
      fullContent: `删除于 ${timeName(entry.deletedAt)}`,
      date: dayOf(entry.deletedAt),
    }),
  },
  help: {
    title: '帮助手册',
    texts: ({ title, text }) => [title, text],
    hit: ({ title, text }) => ({ text: title, fullContent: text, date: '' }),
  },
};
