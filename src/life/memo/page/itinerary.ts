import { html, render, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import type { TaskRecord } from '../../../shell/store/shared/records';
import { itineraryOf, shortDay } from '../shared/task-groups';
import { getTasks } from './task-records';

export function renderItinerary(): void {
  const view = byId('itinerary-view');
  if (!view) return;
  const groups = itineraryOf(getTasks(), new Date());
  const content = groups.map(
    ({ title, parts }) => html`<h2 class="task-group-title">${title}</h2>
      ${parts.map((part) => html`${part.title ? html`<h3>${part.title}</h3>` : ''} ${part.tasks.map(entry)}`)}`,
  );
  render(groups.length > 0 ? content : emptyItinerary, view);
}

const emptyItinerary = html`<div class="empty-state">
  <svg class="icon"><use href="#i-route"></use></svg>
  <p>暂无行程安排，给任务添加截止日期即可在这里查看</p>
</div>`;

function entry(task: TaskRecord): TemplateResult {
  return html`<div class="itinerary-item">
    <time>${task.time ?? ''}</time>
    <span class="itinerary-dot"></span>
    <span class="task-item-text">${task.text}</span>
    <span class="task-when">${shortDay(task.dueDate!)}</span>
  </div>`;
}
