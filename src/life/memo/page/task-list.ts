/*
 * Draws the task list for one period and filter, page by page. drawTasks turns the groups into a
 * flat array of rows, and a PagedList then calls drawRows with the number of rows to show. Rows
 * and the wish for an entrance animation are kept in the module, because later pages are drawn
 * without another call of drawTasks. revealTask uses the same rows to find a task that may not be
 * drawn yet.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { SOURCE, SOURCE_LABEL } from '../../../agent/workbench/shared/plan-to-memo';
import { localDateStr, localTimeStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { PagedList } from '../../../base/dom/page/paged-list';
import { leadTo } from '../../../base/dom/page/scroll';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { groupTasks, repeatLabel, type TaskStatus } from '../shared/task-groups';
import { isTaskDueToday, isTaskOverdue } from '../shared/tasks';
import { getTasks } from './task-records';

const PRIORITIES = new Map([
  ['high', '高'],
  ['medium', '中'],
  ['low', '低'],
]);
const icon = (name: string): TemplateResult => html`<svg class="icon"><use href=${name}></use></svg>`;
const PAGE_SIZE = 60;

/** A heading, the line between what is to be done and what is done, or a task. */
type Row = string | TaskRecord;
/**
 * It is a string like the headings, so a row has to be compared with it before it is taken for a
 * heading.
 */
const LINE = '';

let rows: Row[] = [];
let pages: PagedList | undefined;
let staggered = true;

/**
 * `keep` goes to the PagedList, while `stagger` is stored for drawRows, which also runs for later
 * pages.
 */
export function drawTasks(period: string, status: TaskStatus, stagger: boolean, keep: boolean): void {
  const now = new Date();
  const groups = groupTasks(getTasks(period), status, now);
  rows = groups.flatMap(({ title, tasks }, index) => {
    // The line stands before the second group, and only if the first begins with an undone task:
    // undone and done tasks give title, tasks, line, title, tasks. This counts on groupTasks
    // leaving out empty groups, as the first task is read unchecked.
    const followsUndone = index === 1 && !groups[0]!.tasks[0]!.completed;
    return [...(followsUndone ? [LINE] : []), title, ...tasks];
  });
  // Set before pages.show, like the rows: drawRows reads both.
  staggered = stagger;
  pages ??= new PagedList({ end: byId('task-list-end')!, pageSize: PAGE_SIZE, draw: drawRows });
  const empty = status === 'all' ? '还没有任务，添加第一个吧！' : '没有匹配的任务';
  if (rows.length === 0) {
    // Stopped first, so that the pager doesn't go on drawing rows over the message.
    pages.stop();
    render(emptyState(empty), byId('task-list')!);
  } else pages.show(rows.length, keep);
}

export function revealTask(id: string): void {
  const place = rows.findIndex((row) => typeof row !== 'string' && row.id === id);
  if (place < 0) return;
  // The row must be drawn before its element can be looked for: place 75, for example, lies beyond
  // a first page of 60. A task that isn't among the rows has been dealt with above.
  pages!.reach(place);
  leadTo(byId('task-list')!.querySelector<HTMLElement>(`[data-id="${CSS.escape(id)}"]`)!);
}

function emptyState(text: string): TemplateResult {
  return html`<div class="empty-state">
    <svg class="icon"><use href="#i-list-checks"></use></svg>
    <p>${text}</p>
  </div>`;
}

function drawRows(count: number, from: number): void {
  const list = byId('task-list')!;
  // Taken once per drawing, so that all its rows are judged by the same day.
  const today = localDateStr();
  // Headings are told apart by their text alone, so two groups in one list must not share a title.
  const key = (row: Row): string => (typeof row === 'string' ? row : row.id);
  const draw = (row: Row): TemplateResult => {
    if (row === LINE) return html`<hr />`;
    return typeof row === 'string' ? html`<h2 class="task-group-title">${row}</h2>` : taskItem(row, today);
  };
  // All rows from the top are rendered again, not just the new ones; the keys let lit-html reuse
  // the elements that are there.
  render(html`${repeat(rows.slice(0, count), key, draw)}`, list);
  // Each row draws exactly one element, so `from` counts children as well as rows: with count 120
  // and from 60, the last 60 are animated.
  if (staggered) Motion.staggerIn(list, [...list.children].slice(from) as HTMLElement[]);
}

function taskItem(task: TaskRecord, today: string): TemplateResult {
  // A task without a priority, or with one not in the map, gets no mark.
  const priority = PRIORITIES.get(task.priority ?? '');
  const repeats = repeatLabel(task.repeat);
  return html`<div class="task-item list-row ${task.completed ? 'completed' : ''}" data-id=${task.id}>
    <input class="task-check" type="checkbox" .checked=${live(task.completed)} aria-label=${nameInRow('完成', task.text)} />
    ${priority ? html`<span class="task-priority" data-priority=${task.priority} role="img" title=${priority} aria-label="优先级：${priority}"></span>` : nothing}
    <button class="task-item-text" type="button" title="修改">${task.text}</button>
    ${task.source === SOURCE ? html`<span class="tag" title="由 Agent 任务计划转入">${SOURCE_LABEL}</span>` : nothing}
    ${repeats ? html`<span class="tag" title="重复任务">${icon('#i-repeat')}${repeats}</span>` : nothing} ${whenTag(task, today)}
    <button class="icon-btn btn-sm danger task-delete" type="button" title="删除" aria-label=${nameInRow('删除', task.text)}>
      <svg class="icon"><use href="#i-x"></use></svg>
    </button>
  </div>`;
}

/**
 * The first case that fits wins. A completed task shows the time of its completion, if known, and
 * never a warning, even when its due date has passed. After that come overdue, due today, and any
 * other due date; a task without one shows nothing.
 */
function whenTag(task: TaskRecord, today: string): TemplateResult | typeof nothing {
  if (task.completed)
    return task.completedAt
      ? html`<span class="task-when">${localTimeStr(new Date(task.completedAt))}</span>`
      : nothing;
  // The blank belongs to the time, so that a task without one leaves no gap at the end of the tag.
  const time = task.time ? ` ${task.time}` : '';
  if (isTaskOverdue(task, today))
    return html`<span class="tag danger">${icon('#i-alarm-clock')}已过期 ${dayName(task.dueDate!, today)}${time}</span>`;
  if (isTaskDueToday(task, today)) return html`<span class="tag warning">${icon('#i-calendar')}今日截止${time}</span>`;
  return task.dueDate ? html`<span class="task-when">${dayName(task.dueDate, today)}${time}</span>` : nothing;
}
