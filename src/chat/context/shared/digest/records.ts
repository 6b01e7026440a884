import { tsToLocalDate } from '../../../../base/data/shared/dates';
import { compareText, cutText } from '../../../../base/data/shared/text';
import { presentWeather } from '../../../../desk/weather/shared/present';
import { focusStats } from '../../../../life/focus/shared/focus-stats';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { dayDone, isTaskDueToday, isTaskOverdue, tasksDueToday } from '../../../../life/memo/shared/tasks';
import { isFinished } from '../../../../life/study/shared/goals';
import type { Day, StudyGoal, TaskRecord, wmNode } from '../../../../shell/store/shared/records';
import { byFolder, diaryDay, titleOf } from '../record-texts';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_DIARIES = 3;
const MOST_DIARIES = 10;
const DIARY_CHARS = 200;
const SHOWN_TASKS = 5;
const SHOWN_LATER = 20;
const SHOWN_DONE = 30;
const MANY_OVERDUE = 3;
/** Goals; the newest stand last. */
const SHOWN_FINISHED = 30;
const NOTES_PER_FOLDER = 5;
const NOTE_CHARS = 50;
const SHOWN_PROJECTS = 5;
const SHOWN_NODES = 8;
const NODE_CHARS = 40;

const quoted = (texts: readonly string[]): string => texts.map((text) => `「${text}」`).join('、');
const withDays = (tasks: readonly TaskRecord[]): string =>
  tasks.map(({ text, dueDate }) => `「${text}」${dueDate ? `（截止${dueDate}）` : ''}`).join('、');
const withList = (count: string, list: string): string => (list ? `${count}：${list}` : count);
const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ');

/** The newest ones, and all of the days that the message speaks of. */
export function diaries(records: UserRecords, message: UserMessage): string {
  const shown = records
    .list('diaries')
    .filter((diary) => !isPetDiary(diary))
    .filter(({ date }, place) => place < SHOWN_DIARIES || message.spans.some(({ holds }) => holds(date)))
    .slice(0, MOST_DIARIES)
    .map((diary) => `${diaryDay(diary)}：${cutText(oneLine(diary.content), DIARY_CHARS, '…')}`);
  if (shown.length > 0) return `【近期日记】\n${shown.join('\n')}`;
  return message.isAbout('diary') ? '【近期日记】还没有日记' : '';
}

const overdueOf = (records: UserRecords): TaskRecord[] =>
  records.list('tasks').filter((task) => isTaskOverdue(task, records.today));

export function tasks(records: UserRecords, message: UserMessage): string {
  const all = records.list('tasks');
  const open = all.filter(({ completed }) => !completed);
  const overdue = overdueOf(records);
  const done = message.spans.map(({ name, holds }) => {
    const texts = all.filter((task) => holds(dayDone(task))).map(({ text }) => text);
    return withList(`  ${name}完成 ${texts.length} 条`, quoted(texts.slice(0, SHOWN_DONE)));
  });
  const count = `【任务】未完成 ${open.length} 条`;
  if (message.isAbout('tasks')) return [count, ...done, ...openTasks(open, overdue, records.today)].join('\n');
  if (open.length + done.length === 0) return '';
  return [overdue.length > 0 ? `${count}，其中逾期 ${overdue.length} 条` : count, ...done].join('\n');
}

function openTasks(open: readonly TaskRecord[], overdue: readonly TaskRecord[], today: Day): string[] {
  const due = tasksDueToday(open, today).map(({ text }) => text);
  const urgent = open.filter(({ priority }) => priority === 'high').map(({ text }) => text);
  const later = open
    .filter((task) => !isTaskOverdue(task, today) && !isTaskDueToday(task, today))
    .sort((a, b) => compareText(a.dueDate || '~', b.dueDate || '~'));
  return [
    overdue.length > 0 && `  逾期（${overdue.length} 条）：${withDays(overdue.slice(0, SHOWN_TASKS))}`,
    due.length > 0 && `  今日：${quoted(due)}`,
    urgent.length > 0 && `  高优先级：${quoted(urgent.slice(0, SHOWN_TASKS))}`,
    later.length > 0 && `  其他（${later.length} 条）：${withDays(later.slice(0, SHOWN_LATER))}`,
  ].filter((line) => line !== false);
}

export function overdueInsight(records: UserRecords): string {
  const count = overdueOf(records).length;
  return count >= MANY_OVERDUE ? `⚡ 洞察：用户有 ${count} 条逾期任务` : '';
}

/** All of them when the message is about learning, else those underway. */
export function studyGoals(records: UserRecords, message: UserMessage): string {
  const goals = records.list('studyGoals');
  const isAsked = message.isAbout('study');
  if (goals.length === 0) return isAsked ? '【学习】还没有学习目标' : '';
  const open = goals.filter((goal) => !isFinished(goal));
  const finished = goals.filter(isFinished);
  if (!isAsked && open.length === 0) return '';
  const underway = withList(`【学习】进行中 ${open.length} 个`, goalTexts(open));
  if (!isAsked || finished.length === 0) return underway;
  return `${underway}\n  已完成 ${finished.length} 个：${goalTexts(finished.slice(-SHOWN_FINISHED))}`;
}

const goalTexts = (goals: readonly StudyGoal[]): string =>
  goals
    .map(({ title, completed, total, unit, deadline }) => {
      const until = deadline ? `，截止${deadline}` : '';
      return `「${title}」(${completed || 0}/${total}${unit}${until})`;
    })
    .join('、');

/** Rounds count here as they do on the home page. */
export function focus(records: UserRecords, message: UserMessage): string {
  const rounds = records.list('pomodoroHistory');
  const spans = message.spans.map(({ name, holds }) => {
    const { totalRounds, totalMinutes } = focusStats(rounds.filter(({ endedAt }) => holds(tsToLocalDate(endedAt))));
    return `${name} ${totalRounds} 轮，共 ${totalMinutes} 分钟`;
  });
  return spans.length > 0 ? `【专注】${spans.join('；')}` : '';
}

export function stickyNotes(records: UserRecords): string {
  const notes = records.list('stickynotes');
  if (notes.length === 0) return '';
  const lines = [...byFolder(records)].flatMap(([folder, inside]) => [
    `  · ${folder}（${inside.length} 条）`,
    ...inside.slice(0, NOTES_PER_FOLDER).map((note) => {
      const content = note.content ? `：${cutText(oneLine(note.content), NOTE_CHARS, '…')}` : '';
      return `    - ${titleOf(note)}${content}`;
    }),
    ...(inside.length > NOTES_PER_FOLDER ? [`    …还有 ${inside.length - NOTES_PER_FOLDER} 条`] : []),
  ]);
  return [`【便利贴】共 ${notes.length} 条`, ...lines].join('\n');
}

export function weather({ read, now }: UserRecords): string {
  const present = presentWeather(read('weatherCache'), now.getTime());
  if (!present) return '';
  const { desc, temp, humidity, city } = present.record;
  return `【天气】${[`${desc ?? ''} ${temp}°C`, `湿度${humidity}%`, city, present.updated].filter(Boolean).join('，')}`;
}

export function projects(records: UserRecords): string {
  const lines = records
    .list('workModeProjects')
    .slice(0, SHOWN_PROJECTS)
    .flatMap(({ name, nodes = [] }) => [
      `项目「${name || '未命名项目'}」（${nodes.length} 个节点）`,
      ...(nodes.length > 0 ? [`  节点：${nodes.slice(0, SHOWN_NODES).map(nodeText).join('，')}`] : []),
    ]);
  return lines.length > 0 ? ['【思维链项目】', ...lines].join('\n') : '';
}

function nodeText(node: wmNode): string {
  return `「${titleOf(node)}」${node.content ? `：${cutText(node.content, NODE_CHARS, '…')}` : ''}`;
}
