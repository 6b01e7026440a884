/*
 * Lets the reader tick stored messages in the list, then delete or export them together.
 * `selected` holds the ids and also says whether selecting is on; `tick` changes it together with
 * the checkbox and the count. `enterMultiSelect` begins with one message, clicks on rows go
 * through `toggleRow`, and an observer gives newly drawn messages their checkbox.
 */
import { byId, el, onClick, setText } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { messageList } from './bubbles';
import { exportAsSticky } from './message-actions';
import { findMessage } from './transcript';
import { deleteMessages } from './transcript-view';

/** In the order in which they were ticked; null while nothing is being selected. */
let selected: Set<string> | null = null;

export const isSelecting = (): boolean => selected !== null;

const ticks = (): HTMLInputElement[] => [...(messageList()?.querySelectorAll<HTMLInputElement>('.ai-tick') ?? [])];

/** Only stored messages can be ticked. */
function addTicks(): void {
  // Messages that have a checkbox are skipped, so this can run again after each change of the
  // list.
  for (const message of messageList()?.querySelectorAll('.ai-message[data-id]:not(:has(> .ai-tick))') ?? [])
    message.prepend(el('input', { class: 'ai-tick', type: 'checkbox', 'aria-label': '选中这条消息' }));
}

/** Clearing the chat, or drawing it anew, ends the selection; whoever scrolls up finds older messages to tick. */
function followList(): void {
  if (!selected) return;
  if (ticks().length > 0) addTicks();
  else exitMultiSelect();
}

export function enterMultiSelect(id: string): void {
  // Must come before `tick`, which records nothing while `selected` is null.
  selected = new Set();
  messageList()?.classList.add('ai-selecting');
  addTicks();
  byId('ai-selection-bar')!.hidden = false;
  byId('ai-export-selected')!.hidden = !modules.addStickyNote;
  const first = ticks().find((tick) => idOf(tick) === id);
  if (first) tick(first, true);
  first?.focus();
}

function exitMultiSelect(): void {
  selected = null;
  messageList()?.classList.remove('ai-selecting');
  for (const tick of ticks()) tick.remove();
  byId('ai-selection-bar')!.hidden = true;
}

/**
 * Relies on the checkbox being a direct child of its message.
 */
const idOf = (tick: HTMLElement): string => tick.parentElement!.dataset.id!;

/**
 * Setting `checked` from code fires no click, so this doesn't lead back into `toggleRow`.
 */
function tick(box: HTMLInputElement, on: boolean): void {
  box.checked = on;
  if (on) selected?.add(idOf(box));
  else selected?.delete(idOf(box));
  setText('ai-selection-count', `已选 ${selected?.size ?? 0} 条`);
}

/** A click anywhere in a message's row. */
function toggleRow(event: MouseEvent): void {
  const target = event.target as Element;
  // Null outside a selection, so ordinary clicks pass untouched; messages without an id have no
  // checkbox to find.
  const box = selected && target.closest('.ai-message')?.querySelector<HTMLInputElement>('.ai-tick');
  if (!box) return;
  // The box itself has changed already.
  if (target !== box) event.preventDefault();
  tick(box, target === box ? box.checked : !box.checked);
}

function toggleAll(): void {
  const all = ticks();
  // One unticked box is enough to tick all: with 3 of 5 ticked, the first click adds 2 and the
  // next clears all 5.
  const on = all.some(({ checked }) => !checked);
  for (const box of all) if (box.checked !== on) tick(box, on);
}

async function deleteSelected(): Promise<void> {
  if (!selected?.size) return;
  // Held here because the selection may end, and `selected` become null, while the question is
  // open.
  const ids = selected;
  if (!(await showConfirm(`确定删除选中的 ${ids.size} 条消息吗？`, '删除消息'))) return;
  deleteMessages(ids);
  // Runs before the observer hears of the deletion, which then finds no selection to follow.
  exitMultiSelect();
}

function exportSelected(): void {
  // A Set keeps insertion order, so the export follows the ticking; a box unticked and ticked
  // again moves to the end.
  const messages = [...(selected ?? [])].map(findMessage).filter((message) => message !== undefined);
  if (messages.length === 0) return;
  exportAsSticky(messages);
  exitMultiSelect();
}

export function initMultiSelect(list: HTMLElement): void {
  list.addEventListener('click', toggleRow);
  // Watches direct children only: checkboxes put into messages don't trigger it.
  new MutationObserver(followList).observe(list, { childList: true });
  onClick('ai-select-all', toggleAll);
  onClick('ai-delete-selected', () => void deleteSelected());
  onClick('ai-export-selected', exportSelected);
  onClick('ai-exit-selection', exitMultiSelect);
}
