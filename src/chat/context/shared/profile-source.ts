import { parseDay } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import { wordsOn } from '../../../desk/work-mode/shared/records';
import { moneyOf } from '../../../life/accounting/shared/money';
import { amountOf, categoryOf, plainYuan } from '../../../life/accounting/shared/transactions';
import { isPetDiary } from '../../../life/memo/shared/diaries';
import { isTaskDueToday, isTaskOverdue } from '../../../life/memo/shared/tasks';
import { isFinished } from '../../../life/study/shared/goals';
import { hideLogins } from '../../../shell/log/shared/logins';
import type { DataArea } from '../../../shell/store/shared/records';
import { MAX_PROFILE } from './daily-profile';
import { NAMES_LOGIN } from './digest/nearest';
import { portraitOf } from './portrait';
import { diaryDay, folderNames, titleOf } from './record-texts';
import { userFactLines, userRuleLines } from './user-facts';
import type { UserRecords } from './user-records';

const MAX_SOURCE = 14_000; // characters

interface Section {
  title: string;
  /** Only when the user lets the AI read this. */
  area?: DataArea;
  lines: (records: UserRecords) => string[];
}

const SECTIONS: readonly Section[] = [
  { title: '用户资料', lines: ({ user, read }) => userFactLines(user, read) },
  { title: '用户相处偏好', lines: ({ user }) => userRuleLines(user) },
  { title: '已有画像', lines: (records) => [brief(portraitOf(records), MAX_PROFILE)] },
  { title: '记忆银行', lines: memoryLines },
  { title: '日记', area: 'diary', lines: diaryLines },
  { title: '任务清单', area: 'tasks', lines: taskLines },
  { title: '记账', area: 'finance', lines: moneyLines },
  { title: '学习目标', area: 'study', lines: goalLines },
  { title: '便利贴', area: 'stickynotes', lines: noteLines },
  { title: '思维链/思维导图', area: 'workspace', lines: projectLines },
  { title: '心情/签到', lines: moodLines },
  {
    title: '每日一省画像摘要',
    lines: (records) => [records.list('dailyReflectionSummaries').at(-1)?.summary ?? ''],
  },
];

/** What the profile is written from; null when there is nothing to tell. */
export function dailyProfileSource(records: UserRecords): string | null {
  const sections = SECTIONS.filter(({ area }) => !area || records.allows(area)).flatMap((section) => {
    const lines = linesOf(section, records);
    return lines.length > 0 ? ['', `【${section.title}】`, ...lines] : [];
  });
  if (sections.length === 0) return null;
  const opening = `今天是 ${records.today}。以下是用于每日更新用户画像的本地记录摘要。`;
  return cutText(hideLogins([opening, ...sections].join('\n')), MAX_SOURCE);
}

/** A broken record costs only its own section. */
function linesOf({ title, lines }: Section, records: UserRecords): string[] {
  try {
    return lines(records).filter(Boolean);
  } catch (error) {
    console.warn(`[ai] 画像来源「${title}」整理失败:`, error);
    return [];
  }
}

/** One line of at most `max` characters. */
function brief(value: unknown, max: number): string {
  return cutText(
    String(value ?? '')
      .replace(/\s+/g, ' ')
      .trim(),
    max,
  );
}

interface Dated {
  updatedAt?: number;
  createdAt?: number;
  timestamp?: number;
  created_at?: number;
  date?: string;
}

const timeOf = ({ updatedAt, createdAt, timestamp, created_at, date }: Dated): number =>
  updatedAt || createdAt || timestamp || created_at || parseDay(date)?.getTime() || 0;

const newest = <T extends Dated>(records: readonly T[], count = records.length): T[] =>
  [...records].sort((a, b) => timeOf(b) - timeOf(a)).slice(0, count);

function memoryLines(records: UserRecords): string[] {
  return newest(records.list('aiMemories'), 18).map(
    ({ type, valence, importance, content }) =>
      `[${type || 'memory'}｜${valence || 'neutral'}｜重要度${importance || 3}] ${brief(content, 120)}`,
  );
}

/** All of today's come first, then some of the days before. */
function diaryLines(records: UserRecords): string[] {
  const diaries = newest(records.list('diaries').filter((diary) => !isPetDiary(diary)));
  const isToday = ({ date }: { date: string }): boolean => date === records.today;
  const earlier = diaries.filter((diary) => !isToday(diary)).slice(0, 10);
  return [...diaries.filter(isToday), ...earlier]
    .slice(0, 12)
    .map((diary) => `${diaryDay(diary)}：${brief(diary.content, isToday(diary) ? 260 : 180)}`);
}

function taskLines(records: UserRecords): string[] {
  const tasks = records.list('tasks');
  if (tasks.length === 0) return [];
  const { today } = records;
  const done = tasks.filter(({ completed }) => completed).length;
  const overdue = tasks.filter((task) => isTaskOverdue(task, today)).length;
  return [
    `总任务 ${tasks.length} 条，未完成 ${tasks.length - done} 条，已完成 ${done} 条，逾期 ${overdue} 条。`,
    ...tasks
      .filter((task) => isTaskDueToday(task, today))
      .slice(0, 8)
      .map(({ text, priority }) => `今日待办：${brief(text, 80)}${priority ? `｜优先级 ${priority}` : ''}`),
    ...newest(tasks, 12).map(
      ({ text, completed, dueDate }) =>
        `${completed ? '已完成' : '未完成'}：${brief(text, 80)}${dueDate ? `｜截止 ${dueDate}` : ''}`,
    ),
  ];
}

function moneyLines(records: UserRecords): string[] {
  const all = records.list('transactions');
  if (all.length === 0) return [];
  const { income, expense, expenses } = moneyOf(records.billsOfMonth);
  const categories = expenses.slice(0, 8).map(({ category, sum }) => `${category} ${plainYuan(sum)}`);
  return [
    `本月收入 ${plainYuan(income)}，支出 ${plainYuan(expense)}，结余 ${plainYuan(income - expense)}。`,
    categories.length > 0 ? `本月支出分类：${categories.join('、')}` : '',
    ...newest(all, 16).map((record) => {
      const kind = record.type === 'income' ? '收入' : '支出';
      const note = record.note ? `｜${brief(record.note, 50)}` : '';
      return `${record.date}：${kind} ${plainYuan(amountOf(record))} ${categoryOf(record)}${note}`;
    }),
  ];
}

function goalLines(records: UserRecords): string[] {
  return newest(records.list('studyGoals'), 12).map((goal) => {
    const { title, completed = 0, total = 0, unit, category } = goal;
    const state = isFinished(goal) ? '已完成' : '进行中';
    return `${state}：${brief(title, 80)}（${completed}/${total}${unit}，${category || '其他'}）`;
  });
}

function noteLines(records: UserRecords): string[] {
  const folderOf = folderNames(records);
  // A login says nothing of the person.
  const notes = records.list('stickynotes').filter(({ title, content }) => !NAMES_LOGIN.test(`${title} ${content}`));
  return newest(notes, 15).map((note) => {
    const content = note.content ? `：${brief(note.content, 140)}` : '';
    return `${folderOf(note)}｜${brief(titleOf(note), 60)}${content}`;
  });
}

function projectLines(records: UserRecords): string[] {
  return newest(records.list('workModeProjects'), 6).map(({ name, nodes = [] }) => {
    const titles = nodes.slice(0, 8).map((node) => brief(node.title || wordsOn(node) || '无标题', 50));
    const shown = titles.length > 0 ? `，节点：${titles.join('、')}` : '';
    return `项目「${name || '未命名项目'}」：${nodes.length} 个节点${shown}`;
  });
}

function moodLines(records: UserRecords): string[] {
  const { checkIns, today } = records;
  const days = Object.keys(checkIns).length;
  const moods = records.list('moodRecords').slice(-14);
  return [
    days > 0 ? `累计签到 ${days} 天，今日${checkIns[today] ? '已签到' : '未签到'}` : '',
    ...moods.map(({ date, mood }) => `${date}：${mood}`),
  ];
}
