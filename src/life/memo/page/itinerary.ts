/*
 * Shows tasks as one long list under headings for the day and, where there is one, the part of the
 * day. Each drawing reads the tasks anew, lets itineraryOf group them, flattens the groups into
 * rows and hands these to a single LongList, made at the first drawing. The ids of the tasks drawn
 * are remembered between drawings and given to the next grouping, until a drawing that counts as a
 * new visit forgets them.
 */
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { weekDay } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { type ItineraryGroup, itineraryOf } from '../shared/task-groups';
import { getTasks } from './task-records';

const emptyItinerary = html`<div class="empty-state">
  <svg class="icon"><use href="#i-route"></use></svg>
  <p>暂无行程安排，给任务添加截止日期即可在这里查看</p>
</div>`;

/** The days' titles, the parts of each day, and their tasks. */
type Row = { day: string } | { day: string; part: string } | TaskRecord;

/**
 * A part without a title adds no heading, so its tasks follow directly: day A with an untitled
 * part holding t1 and a part B holding t2 becomes A, t1, B, t2.
 */
function rowsOf(groups: readonly ItineraryGroup[]): Row[] {
  return groups.flatMap(({ title: day, parts }) => [
    { day },
    ...parts.flatMap(({ title: part, tasks }) => [...(part ? [{ day, part }] : []), ...tasks]),
  ]);
}

/**
 * A part's row carries its day as well, so the same part under two days still gets two different
 * keys.
 */
const keyOf = (row: Row): string => ('id' in row ? row.id : Object.values(row).join(' '));

function drawRow(row: Row): TemplateResult {
  if ('id' in row) return entry(row);
  return 'part' in row ? html`<h3>${row.part}</h3>` : html`<h2 class="task-group-title">${row.day}</h2>`;
}

let list: LongList<Row> | undefined;

/** Tasks that have been shown in this visit. One that is ticked meanwhile stays in its place, so that it can be unticked. */
const seen = new Set<string>();

/**
 * The order matters: forget first, then group with what was seen before, and only then add the ids
 * of this drawing.
 */
export function renderItinerary(isNewVisit = false): void {
  if (isNewVisit) seen.clear();
  const rows = rowsOf(itineraryOf(getTasks(), new Date(), seen));
  for (const row of rows) if ('id' in row) seen.add(row.id);
  list ??= new LongList(byId('itinerary-view')!, { key: keyOf, draw: drawRow, empty: emptyItinerary });
  list.show(rows, true);
}

/** Ticked and changed like one of the lists. */
function entry({ id, text, time, dueDate, completed }: TaskRecord): TemplateResult {
  // A click changes the checkbox without lit-html knowing; live compares with the box's real
  // state, so a redraw can also set it back.
  return html`<div class="task-item list-row ${completed ? 'completed' : ''}" data-id=${id}>
    <input class="task-check" type="checkbox" .checked=${live(completed)} aria-label=${nameInRow('完成', text)} />
    <button class="task-item-text" type="button" title="修改">${text}</button>
    ${time ? html`<time class="task-when">${time}</time>` : nothing}
    <span class="task-when">${weekDay(dueDate!)}</span>
  </div>`;
}
