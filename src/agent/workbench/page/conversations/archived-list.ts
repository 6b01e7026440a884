/*
 * Draws the archived conversations into the settings, with those of scheduled jobs in a foldable
 * block below the user's own. The list is read from the store and drawn whole each time, on a
 * click on refresh or a change of agentSessions. The buttons of a row only call sessions.ts; the
 * row disappears when the changed sessions are drawn again.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { tsToLocalDate } from '../../../../base/data/shared/dates';
import { dayText, timeName } from '../../../../base/data/shared/day-names';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { emptyNote } from '../../../../shell/settings/page/empty-note';
import { Store } from '../../../../shell/store/page/store';
import type { AgentSessionRecord } from '../../../../shell/store/shared/records';
import { showConfirm } from '../../../../shell/ui/page/dialogs';
import { nameInRow } from '../../../../shell/ui/page/name-in-row';
import { isOfJob } from '../../../shared/session-age';
import { deleteSession, listArchivedSessions, unarchiveSession } from './sessions';

/** In the settings: what the list beside the page doesn't show any more. */
export function renderArchivedSessionsList(): void {
  const list = byId('archived-sessions-list');
  // The store can report a change while the list isn't on the page; there is nothing to draw then.
  if (!list) return;
  const archived = listArchivedSessions();
  const own = archived.filter(({ id }) => !isOfJob(id));
  const ofJobs = archived.filter(({ id }) => isOfJob(id));
  const jobs = html`<details>
    <summary>定时任务的对话（${ofJobs.length}）</summary>
    ${ofJobs.map(rowView)}
  </details>`;
  // The note speaks of the user's own conversations alone: with 0 of those and 3 of jobs, it
  // stands above a block that counts 3.
  render([own.length > 0 ? own.map(rowView) : emptyNote('暂无已归档对话'), ofJobs.length > 0 ? jobs : nothing], list);
}

// Hooked up on import, as this module has no init function to call.
onClick('archived-sessions-refresh', renderArchivedSessionsList);
// Also when the disk didn't take a change, and the conversation is back.
Store.on('agentSessions', renderArchivedSessionsList);

function rowView({ id, name, lastActiveAt, archivedAt }: AgentSessionRecord): TemplateResult {
  const shown = name || '未命名会话';
  const remove = async (): Promise<void> => {
    const question = `确定要永久删除「${shown}」吗？此操作不可恢复，对话历史将被彻底清除。`;
    // The text is handed on rather than shown here: deleteSession shows it only after the record
    // and the stored words are gone, and has its own messages for a failure.
    if (await showConfirm(question, '永久删除对话')) deleteSession(id, '会话已永久删除');
  };
  const times = [`最后活跃：${timeName(Date.parse(lastActiveAt)) || '不清楚'}`];
  // Without archivedAt the row shows the last use alone.
  if (archivedAt) times.push(`归档于：${dayText(tsToLocalDate(Date.parse(archivedAt)))}`);
  return html`<div class="list-row">
    <div class="grow"><span title=${shown}>${shown}</span><p class="hint">${times.join(' · ')}</p></div>
    <button class="btn btn-sm" type="button" aria-label=${nameInRow('恢复', shown)} @click=${() => unarchiveSession(id)}>恢复</button>
    <button class="btn btn-quiet btn-danger btn-sm" type="button" aria-label=${nameInRow('永久删除', shown)} @click=${remove}>永久删除</button>
  </div>`;
}
