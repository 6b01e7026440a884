import { cutText } from '../../../../base/data/shared/text';
import { presentWeather } from '../../../../desk/weather/shared/present';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { isTaskDueToday, isTaskOverdue } from '../../../../life/memo/shared/tasks';
import { isFinished } from '../../../../life/study/shared/goals';
import type { TaskRecord, wmNode } from '../../../../shell/store/shared/records';
import { byFolder, diaryDay, titleOf } from '../record-texts';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_DIARIES = 3;
const DIARY_CHARS = 200;
const SHOWN_TASKS = 5;
const MANY_OVERDUE = 3;
const NOTES_PER_FOLDER = 5;
const NOTE_CHARS = 50;
const SHOWN_PROJECTS = 5;
const SHOWN_NODES = 8;
const NODE_CHARS = 40;

const quoted = (texts: readonly string[]): string => texts.map((text) => `「${text}」`).join('、');
const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ');

export function diaries(records: UserRecords): string {
  const shown = records
    .list('diaries')
    .filter((diary) => !isPetDiary(diary))
    .slice(0, SHOWN_DIARIES)
    .map((diary) => `${diaryDay(diary)}：${cutText(oneLine(diary.content), DIARY_CHARS, '…')}`);
  return shown.length > 0 ? `【近期日记】\n${shown.join('\n')}` : '';
}

const overdueOf = (records: UserRecords): TaskRecord[] =>
  records.list('tasks').filter((task) => isTaskOverdue(task, records.today));

export function tasks(records: UserRecords, message: UserMessage): string {
  const open = records.list('tasks').filter(({ completed }) => !completed);
  const overdue = overdueOf(records);
  const count = `【任务】未完成 ${open.length} 条`;
  if (!message.isAbout('tasks')) {
    if (open.length === 0) return '';
    return overdue.length > 0 ? `${count}，其中逾期 ${overdue.length} 条` : count;
  }
  const late = overdue.slice(0, SHOWN_TASKS).map(({ text, dueDate }) => `「${text}」（截止${dueDate}）`);
  const today = open.filter((task) => isTaskDueToday(task, records.today)).map(({ text }) => text);
  const urgent = open.filter(({ priority }) => priority === 'high').map(({ text }) => text);
  return [
    count,
    late.length > 0 && `  逾期（${overdue.length} 条）：${late.join('、')}`,
    today.length > 0 && `  今日：${quoted(today)}`,
    urgent.length > 0 && `  高优先级：${quoted(urgent.slice(0, SHOWN_TASKS))}`,
  ]
    .filter(Boolean)
    .join('\n');
}

export function overdueInsight(records: UserRecords): string {
  const count = overdueOf(records).length;
  return count >= MANY_OVERDUE ? `⚡ 洞察：用户有 ${count} 条逾期任务` : '';
}

export function studyGoals(records: UserRecords): string {
  const open = records.list('studyGoals').filter((goal) => !isFinished(goal));
  if (open.length === 0) return '';
  const texts = open.map(({ title, completed, total, unit }) => `「${title}」(${completed}/${total}${unit})`);
  return `【学习】进行中 ${open.length} 个：${texts.join('、')}`;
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
