/*
 * Shows the conversations that aren't archived in a dialog, to rename, switch to, archive or
 * delete them. A click on the session status draws the rows and then opens it. The row whose id is
 * in `renamed` has a text field in place of its name; starting and finishing a rename both change
 * that id and draw again. Everything else is left to sessions.ts.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { timeName } from '../../../../base/data/shared/day-names';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { endsTyping } from '../../../../base/dom/page/keys';
import type { AgentSessionRecord } from '../../../../shell/store/shared/records';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { showItemMenu } from '../../../../shell/ui/page/item-menu';
import { nameInRow } from '../../../../shell/ui/page/name-in-row';
import { conversation } from './conversation';
import { archiveSession, askToDelete, listSessions, renameSession, switchSession } from './sessions';

const dialog = new Dialog('session-list-modal');
/**
 * Id of the row being renamed. There is one variable for all rows, so at most one field is open.
 */
let renamed = '';

export function initSessionDialog(): void {
  onClick('agent-session-status', () => {
    draw();
    dialog.open();
  });
}

function draw(): void {
  const rows = listSessions().map(rowView);
  render(rows.length > 0 ? rows : html`<p class="hint">暂无会话</p>`, byId('session-list-rows')!);
}

/**
 * The result of act isn't awaited: the dialog closes at once, while a switch may still be reading
 * its history.
 */
const leaveAfter = (act: () => unknown) => (): void => {
  act();
  dialog.close();
};

function rowView(session: AgentSessionRecord): TemplateResult {
  const { id, name, lastActiveAt } = session;
  const isCurrent = id === conversation.id;
  const rename = (): void => {
    renamed = id;
    draw();
    // draw renders synchronously, so the new field is already there to be selected.
    byId('session-rename', HTMLInputElement)?.select();
  };
  const remove = async (): Promise<void> => {
    // A declined question leaves the dialog open.
    if (await askToDelete(session)) dialog.close();
  };
  const archive = { label: '归档此会话', icon: '#i-archive', act: leaveAfter(() => archiveSession(id)) };
  // The open conversation gets no menu, since archiving is all it offers and archiveSession
  // refuses that one.
  return html`<div
    class="list-row ${isCurrent ? 'active' : ''}"
    @contextmenu=${(event: MouseEvent) => !isCurrent && showItemMenu(event, [archive])}
  >
    ${renamed === id ? fieldView(session) : html`<span class="grow" title=${name}>${name || '未命名'}</span>`}
    <small>${timeName(Date.parse(lastActiveAt))}</small>
    <button class="btn btn-quiet btn-sm" type="button" aria-label=${nameInRow('重命名', name)} @click=${rename}>重命名</button>
    ${
      isCurrent
        ? html`<span class="tag">当前</span>`
        : html`<button class="btn btn-sm" type="button" aria-label=${nameInRow('切换', name)} @click=${leaveAfter(() => switchSession(id))}>切换</button>
        <button class="btn btn-quiet btn-danger btn-sm" type="button" aria-label=${nameInRow('删除', name)} @click=${remove}>删除</button>`
    }
  </div>`;
}

function fieldView({ id, name }: AgentSessionRecord): TemplateResult {
  const finish = (text: string): void => {
    // Taking the focused field away after Enter can fire blur, which calls finish a second time.
    // `renamed` is reset before draw, so that call ends here and can't save or draw again.
    if (renamed !== id) return;
    renamed = '';
    // A blank text gets this far, but renameSession ignores it and the old name stays.
    if (text !== name) renameSession(id, text);
    draw();
  };
  const onKey = (event: KeyboardEvent): void => {
    if (!endsTyping(event)) return;
    event.preventDefault();
    // The key has done its work in the field; handlers further out must not act on it too.
    event.stopPropagation();
    // Any ending key but Enter hands back the old name, which finish takes as no change.
    finish(event.key === 'Enter' ? (event.target as HTMLInputElement).value : name);
  };
  // The maxlength of 20 equals NAME_LENGTH in sessions.ts, to which renameSession cuts.
  return html`<input
    id="session-rename"
    class="input grow"
    maxlength="20"
    aria-label="会话名称"
    .value=${name}
    @keydown=${onKey}
    @blur=${({ target }: Event) => finish((target as HTMLInputElement).value)}
  />`;
}
