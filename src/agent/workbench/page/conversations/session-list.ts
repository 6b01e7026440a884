/*
 * Draws the conversations beside the page in groups by age, and the name of the open one in the
 * status element. renderSessionList does both and runs when agentSessions changes or a
 * conversation is opened; drawList does the list alone, for a new day or a folded group. Clicks
 * and menu entries call sessions.ts and don't touch the list themselves: what they change comes
 * back through those two events.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { Store } from '../../../../shell/store/page/store';
import type { AgentSessionRecord } from '../../../../shell/store/shared/records';
import { showPrompt } from '../../../../shell/ui/page/dialogs';
import { type MenuRow, showItemMenu } from '../../../../shell/ui/page/item-menu';
import { onNewDay } from '../../../../shell/ui/page/new-day';
import { keepFresh } from '../../../../shell/ui/page/pages';
import { Router } from '../../../../shell/ui/page/router';
import { showToast } from '../../../../shell/ui/page/toast';
import { type AgeGroup, groupSessionsByAge } from '../../../shared/session-age';
import { relativeTime } from '../../shared/ago';
import { conversation } from './conversation';
import {
  archiveSession,
  askToDelete,
  getSessions,
  listArchivedSessions,
  listSessions,
  renameSession,
  startNewSession,
  switchSession,
} from './sessions';

/** Which groups the user has folded or unfolded, until the page reloads. */
const folded = new Map<string, boolean>();

export function initSessionList(): void {
  Store.on('agentSessions', renderSessionList);
  keepFresh('agent', drawList);
  conversation.onOpen.add(renderSessionList);
  // Groups and relative times depend on the current date, so they go out of date without any
  // change in the store.
  onNewDay(drawList);
  onClick('agent-toolbar-new-session', () => void startNewSession());
}

/** The conversations beside the page, and the name of the one that is open. */
export function renderSessionList(): void {
  // "default" has no record, so there is no name and the status falls back to its plain text
  // without a title.
  const name = getSessions()[conversation.id]?.name;
  const status = byId('agent-session-status');
  if (status) Object.assign(status, { textContent: name || '在线', title: name ? '点击管理会话' : '' });
  status?.removeAttribute('data-tone');
  drawList();
}

function drawList(): void {
  const list = byId('agent-session-list');
  const groups = groupSessionsByAge(listSessions(), new Date());
  if (list)
    render(groups.length > 0 ? [...groups.map(groupView), archiveView()] : html`<p class="hint">暂无对话</p>`, list);
}

function groupView({ key, label, sessions, collapsedByDefault }: AgeGroup<AgentSessionRecord>): TemplateResult {
  // The user's choice goes before the default. Take a group that starts folded: the first click
  // stores false, and ?? keeps that false, where || would fall back to the default and leave the
  // group folded.
  const isFolded = folded.get(key) ?? collapsedByDefault;
  const fold = (): void => {
    // Kept by key outside the view, so the choice outlasts the redraws that other events cause.
    folded.set(key, !isFolded);
    drawList();
  };
  return html`<button class="agent-session-group" type="button" aria-expanded=${!isFolded} @click=${fold}>
      <span>${label}</span><span class="agent-count">${sessions.length}</span>
    </button>
    ${isFolded ? nothing : sessions.map(itemView)}`;
}

function itemView(session: AgentSessionRecord): TemplateResult {
  const { id, name, lastActiveAt } = session;
  // While another conversation is still being read, conversation.id is the old one; the mark moves
  // when onOpen draws the list again.
  const isCurrent = id === conversation.id;
  return html`<button
    class="side-item agent-session ${isCurrent ? 'active' : ''}"
    type="button"
    title=${name}
    aria-current=${isCurrent ? 'true' : nothing}
    @click=${() => switchSession(id)}
    @contextmenu=${(event: MouseEvent) => showItemMenu(event, menuOf(session, isCurrent))}
  >
    <span class="grow">${name || '未命名'}</span><small>${relativeTime(Date.parse(lastActiveAt), Date.now())}</small>
  </button>`;
}

/**
 * Archiving and deleting are disabled for the open conversation because sessions.ts refuses both
 * for it. Renaming it is allowed.
 */
const menuOf = (session: AgentSessionRecord, isCurrent: boolean): MenuRow[] => [
  { label: '重命名', icon: '#i-pencil', act: () => void askForName(session) },
  { label: '归档', icon: '#i-archive', disabled: isCurrent, act: () => archiveSession(session.id) },
  { label: '删除', icon: '#i-trash-2', danger: true, disabled: isCurrent, act: () => void askToDelete(session) },
];

async function askForName({ id, name }: AgentSessionRecord): Promise<void> {
  const answer = await showPrompt('重命名会话', name || '未命名', '', '输入新的会话名称');
  // No answer, a blank one or the same name changes nothing. The comparison is made on the trimmed
  // text: " Plan " for "Plan" ends here. renameSession trims again, so the answer can go on as it
  // is.
  if (!answer?.trim() || answer.trim() === name) return;
  // The toast is passed as `then`, which waits for the disk, so it doesn't announce a name that
  // wasn't stored.
  renameSession(id, answer, () => showToast('已重命名'));
}

function archiveView(): TemplateResult | typeof nothing {
  // Counts the conversations of jobs as well, which the settings list in a block of their own: 2
  // own and 3 of jobs give 5 here.
  const { length } = listArchivedSessions();
  if (length === 0) return nothing;
  return html`<button
    class="side-item agent-session"
    type="button"
    title="打开 设置 → Agent → 已归档对话"
    @click=${() => Router.navigateTo('settings', 'archive')}
  >
    <span class="grow">📦 已归档 ${length} 个对话</span><small>查看</small>
  </button>`;
}
