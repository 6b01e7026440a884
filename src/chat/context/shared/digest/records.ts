/*
 * Condenses diaries, study goals, focus rounds, sticky notes, weather and projects into short text
 * blocks. Diaries, goals and focus also look at the message: the days it names and its topic
 * decide how much is told. Long texts and lists are cut to the limits below, and a block with
 * nothing to say is an empty string, except that diaries and goals state the lack when the message
 * asks about them.
 */
import { tsToLocalDate } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { presentWeather } from '../../../../desk/weather/shared/present';
import { focusStats } from '../../../../life/focus/shared/focus-stats';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import { isFinished } from '../../../../life/study/shared/goals';
import type { StudyGoal, wmNode } from '../../../../shell/store/shared/records';
import { byFolder, diaryDay, titleOf, withList } from '../record-texts';
import type { UserRecords } from '../user-records';
import type { UserMessage } from './message';

const SHOWN_DIARIES = 3;
const MOST_DIARIES = 10;
const DIARY_CHARS = 200;
/** Goals; the newest stand last. */
const SHOWN_FINISHED = 30;
const NOTES_PER_FOLDER = 5;
const NOTE_CHARS = 50;
const SHOWN_PROJECTS = 5;
const SHOWN_NODES = 8;
const NODE_CHARS = 40;

/**
 * Keeps a record on its own line once the lines are joined; a run of line breaks becomes one
 * space.
 */
const oneLine = (text: string): string => text.replace(/[\r\n]+/g, ' ');

/** The newest ones, and all of the days that the message speaks of. */
export function diaries(records: UserRecords, message: UserMessage): string {
  // Pet diaries are removed first, so the place counts only the user's own and the first three
  // always get in. Older ones need a day named in the message. The cap of ten comes last: twelve
  // matching diaries are cut to the first ten.
  const shown = records
    .list('diaries')
    .filter((diary) => !isPetDiary(diary))
    .filter(({ date }, place) => place < SHOWN_DIARIES || message.spans.some(({ holds }) => holds(date)))
    .slice(0, MOST_DIARIES)
    .map((diary) => `${diaryDay(diary)}：${cutText(oneLine(diary.content), DIARY_CHARS, '…')}`);
  if (shown.length > 0) return `【近期日记】\n${shown.join('\n')}`;
  return message.isAbout('diary') ? '【近期日记】还没有日记' : '';
}

/** All of them when the message is about learning, else those underway. */
export function studyGoals(records: UserRecords, message: UserMessage): string {
  const goals = records.list('studyGoals');
  const isAsked = message.isAbout('study');
  if (goals.length === 0) return isAsked ? '【学习】还没有学习目标' : '';
  const open = goals.filter((goal) => !isFinished(goal));
  const finished = goals.filter(isFinished);
  // Unasked, a user whose goals are all finished gets no study block.
  if (!isAsked && open.length === 0) return '';
  const underway = withList(`【学习】进行中 ${open.length} 个`, goalTexts(open));
  if (!isAsked || finished.length === 0) return underway;
  // The count covers all finished goals, even when only the last 30 are written out.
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
  // Tells only of periods that the message names; without one there is no focus block. The end
  // time of a round is turned into a local date first, because holds tests days, so a round that
  // runs past midnight counts for the day it ended.
  const spans = message.spans.map(({ name, holds }) => {
    const { totalRounds, totalMinutes } = focusStats(rounds.filter(({ endedAt }) => holds(tsToLocalDate(endedAt))));
    return `${name} ${totalRounds} 轮，共 ${totalMinutes} 分钟`;
  });
  return spans.length > 0 ? `【专注】${spans.join('；')}` : '';
}

export function stickyNotes(records: UserRecords): string {
  const notes = records.list('stickynotes');
  if (notes.length === 0) return '';
  // The heading counts all notes, while each folder shows its first five. A folder of 8 lists 5
  // and then says 3 more.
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
  // The filter leaves out a missing city or update text together with its comma.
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
