/*
 * Shows the bin as a list that can be narrowed to one type, and restores or deletes from it. The
 * chosen type lives in `filter`, which the list, the button and the question before clearing all
 * read. A chip goes through `show`, which sets the type and draws; single deletions draw nothing
 * themselves and leave that to the listener on 'trash'. That listener exists only once
 * `initTrashModal` has run.
 */
import { html, type TemplateResult } from 'lit-html';
import { tsToLocalDate } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, el, onClick, setPressed } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import { keeping } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { TrashEntry } from '../../store/shared/records';
import { whileBusy } from '../../ui/page/busy';
import { Dialog } from '../../ui/page/dialog';
import { showConfirm } from '../../ui/page/dialogs';
import { nameInRow } from '../../ui/page/name-in-row';
import { showToast } from '../../ui/page/toast';
import { labelOf, trashType } from '../shared/types';
import { restoreRecord } from './restore-latest';
import { clearTrash, getTrash, permanentlyDeleteTrash } from './trash';

const dialog = new Dialog('trash-modal');
let list: LongList<TrashEntry> | undefined;
/** The type that is shown; empty for all. */
let filter = '';

/**
 * An entry without a label is named by its type, in the row as well as in the names of its
 * buttons.
 */
function row(entry: TrashEntry): TemplateResult {
  const { name, icon } = trashType(entry.type);
  const label = labelOf(entry);
  return html`<div class="list-row trash-row" data-id=${entry.id}>
    <svg class="icon trash-icon"><use href=${icon}></use></svg>
    <div class="trash-text">
      <p class="trash-label" title=${label}>${label || name}</p>
      <p class="hint">${name} · ${dayName(tsToLocalDate(entry.deletedAt))}</p>
    </div>
    <button
      class="btn btn-sm"
      type="button"
      aria-label=${nameInRow('恢复', label || name)}
      @click=${(event: Event) => whileBusy(event.currentTarget as HTMLElement, () => restoreRecord(entry.id))}
    >
      恢复
    </button>
    <button class="btn btn-sm btn-quiet trash-delete" type="button" aria-label=${nameInRow('彻底删除', label || name)} @click=${() => remove(entry.id)}>
      彻底删除
    </button>
  </div>`;
}

/**
 * One element for good: the template holds it, so a new text needs no new template.
 */
const emptyText = el('p');
const empty = html`<div class="empty-state">
  <svg class="icon trash-empty-icon"><use href="#i-trash-2"></use></svg>
  ${emptyText}
</div>`;

const shownEntries = (): TrashEntry[] => getTrash().filter(({ type }) => !filter || type === filter);
/** What can't be decrypted here is not shown, but goes with all. */
const sealedCount = (): number => (filter ? 0 : Store.countSealed('trash'));

/**
 * `keep` is handed on to the list. Only a change of type passes false; redraws after a change of
 * the data leave it true.
 */
function renderTrashList(keep = true): void {
  for (const chip of document.querySelectorAll<HTMLElement>('#trash-filter-row .chip'))
    setPressed(chip, chip.dataset.type === filter);
  const shown = shownEntries();
  list ??= new LongList(byId('trash-modal-list')!, { key: ({ id }) => id, draw: row, empty });
  emptyText.textContent = filter ? `回收站里没有${trashType(filter).name}` : '回收站是空的';
  list.show(shown, keep);
  const button = byId('trash-clear-all', HTMLButtonElement)!;
  // With no filter, 0 shown and 2 sealed entries make 2, so the button works although the list
  // looks empty.
  button.disabled = shown.length + sealedCount() === 0;
  button.textContent = filter ? `清空这些${trashType(filter).name}` : '清空回收站';
}

async function remove(id: string): Promise<void> {
  if (!(await showConfirm('彻底删除该项？此操作不可撤销', '彻底删除'))) return;
  // `answer` says whether the entry was deleted, `kept` whether that was stored; the success
  // message needs both.
  const { answer, kept } = keeping(() => permanentlyDeleteTrash(id));
  if (answer && (await kept)) showToast('已彻底删除', 'info');
}

async function clear(): Promise<void> {
  // Taken before the question is asked, so what gets cleared is what the question named, even if
  // `filter` changes meanwhile.
  const type = filter;
  // Counted now because the message at the end needs the number, and after clearing there is
  // nothing left to count.
  const count = shownEntries().length + sealedCount();
  const question = type
    ? `确定要彻底删除回收站里的${trashType(type).name}吗？一共 ${count} 项，其他的都留着`
    : `确定要清空回收站吗？所有项将被彻底删除，一共 ${count} 项`;
  if (!(await showConfirm(question, type ? `清空回收站里的${trashType(type).name}` : '清空回收站'))) return;
  const { kept } = keeping(() => clearTrash(type));
  if (!(await kept)) return;
  // Only clearing without a type takes the sealed entries along, so only then does their notice
  // go.
  if (!type) byId('trash-sealed')!.hidden = true;
  renderTrashList();
  showToast(type ? `已彻底删除 ${count} 项` : '回收站已清空', 'info');
}

function show(type: string): void {
  filter = type;
  renderTrashList(false);
  byId('trash-modal-list')!.parentElement!.scrollTop = 0;
}

export function openTrashModal(): void {
  // Each opening starts with all types, and draws before the dialog shows, which is why the
  // listener below can skip a closed dialog.
  show('');
  dialog.open();
}

let bound = false;

/** Binds the dialog's controls; later calls do nothing. */
export function initTrashModal(): void {
  // `registerTrash` calls this and also publishes it, so another caller may come; binding twice
  // would ask twice for one click.
  if (bound) return;
  bound = true;
  Store.on('trash', () => dialog.isOpen && renderTrashList());
  onClick('trash-clear-all', clear);
  onClick('trash-filter-row', (event) => {
    // One listener serves the whole row: a click on something inside a chip finds the chip, a
    // click between chips finds none.
    const chip = (event.target as Element).closest<HTMLElement>('.chip');
    if (chip) show(chip.dataset.type ?? '');
  });
}
