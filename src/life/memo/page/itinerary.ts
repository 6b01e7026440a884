import { html, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { type ItineraryGroup, itineraryOf, shortDay } from '../shared/task-groups';
import { getTasks } from './task-records';

const emptyItinerary = html`<div class="empty-state">
  <svg class="icon"><use href="#i-route"></use></svg>
  <p>暂无行程安排，给任务添加截止日期即可在这里查看</p>
</div>`;

/** The days' titles, the parts of each day, and their tasks. */
type Row = { day: string } | { day: string; part: string } | TaskRecord;

function rowsOf(groups: readonly ItineraryGroup[]): Row[] {
  return groups.flatMap(({ title: day, parts }) => [
    { day },
    ...parts.flatMap(({ title: part, tasks }) => [...(part ? [{ day, part }] : []), ...tasks]),
  ]);
}

const keyOf = (row: Row): string => ('id' in row ? row.id : Object.values(row).join(' '));

function drawRow(row: Row): TemplateResult {
  if ('id' in row) return entry(row);
  return 'part' in row ? html`<h3>${row.part}</h3>` : html`<h2 class="task-group-title">${row.day}</h2>`;
}

let list: LongList<Row> | undefined;

export function renderItinerary(): void {
  list ??= new LongList(byId('itinerary-view')!, { key: keyOf, draw: drawRow, empty: emptyItinerary });
  list.show(rowsOf(itineraryOf(getTasks(), new Date())), true);
}

function entry(task: TaskRecord): TemplateResult {
  return html`<div class="itinerary-item">
    <time>${task.time ?? ''}</time>
    <span class="itinerary-dot"></span>
    <span class="task-item-text">${task.text}</span>
    <span class="task-when">${shortDay(task.dueDate!)}</span>
  </div>`;
}
