import { byId } from '../../../base/dom/page/elements';
import { isComposing, isTyping } from '../../../base/dom/page/keys';
import { modules } from '../../modules/page/modules';
import type { Route } from './api';
import { closeTopLayer, dismissAll } from './outside';
import { parseHash, Router } from './router';
import { pageExists } from './routes';

/** Ctrl+1 to Ctrl+9, in the order of the tool drawer. */
const MODULE_KEYS: readonly Route[] = [
  'calendar',
  'memo',
  'finance',
  'study',
  'stickynotes',
  'workmode',
  'challenge',
  'exercise',
  'settings',
];

const isShown = (id: string): boolean => byId(id)?.classList.contains('show') ?? false;

/** The chat's memory panel, then its tips. */
function closeChatPanel(): void {
  const isOpen = (panel: HTMLElement | null): panel is HTMLElement => !!panel && panel.offsetParent !== null;
  const memory = byId('ai-memory-panel');
  if (isOpen(memory)) {
    memory.style.display = 'none';
    byId('ai-memory-toggle')?.classList.remove('active');
  } else if (isOpen(byId('ai-tips-body'))) byId('ai-tips-toggle')?.click();
}

/** Under an open dialog the user would type unseen. */
function focusLater(element: () => HTMLElement | null | undefined, delay = 200): void {
  dismissAll();
  setTimeout(() => element()?.focus(), delay);
}

const firstOpenCheckin = (): HTMLElement | null =>
  document.querySelector<HTMLElement>('.checkin-item:not(.done) .js-checkin-item');

/** What "new" means on the page that is shown. */
function newItem(): void {
  const { module, subModule } = parseHash();
  if (module === 'finance') {
    Router.navigateTo('finance', 'monthly');
    focusLater(() => byId('txn-amount'));
  } else if (module === 'memo' && (!subModule || subModule.startsWith('diary'))) {
    dismissAll();
    modules.openDiaryEditModal?.(null);
  } else if (module === 'memo') {
    if (subModule !== 'task') Router.navigateTo('memo', 'task');
    focusLater(() => byId('task-text'));
  } else if (module === 'ai') focusLater(() => byId('ai-input'), 100);
  else if (module === 'stickynotes') focusLater(() => byId('sticky-quick-title'));
  else if (module === 'challenge' && subModule) focusLater(firstOpenCheckin, 100);
  else modules.openSearch?.();
}

const SEARCH_FIELDS: Partial<Record<Route, string>> = {
  memo: 'diary-search',
  finance: 'filter-category',
  study: 'goal-sort-select',
};

function searchHere(): void {
  const { module } = parseHash();
  const field = SEARCH_FIELDS[module];
  if (field) focusLater(() => byId(field), 0);
  else if (module === 'calendar') byId('current-month')?.click();
  else modules.openSearch?.();
}

/** The row or note that has the focus goes the way its own delete button sends it. */
function deleteFocused(): void {
  const focused = document.activeElement;
  const task = focused?.closest('.task-item');
  const id = focused?.closest<HTMLElement>('.sticky-note-card')?.dataset.id;
  if (task) task.querySelector<HTMLElement>('.task-delete')?.click();
  else if (id) modules.deleteStickyNote?.(id);
}

/** With Shift, redo. */
function undo({ shiftKey, repeat }: KeyboardEvent): void {
  const inWorkMode = document.body.classList.contains('workmode-module-active');
  if (inWorkMode && modules.WM?.undoShortcut(shiftKey)) return;
  if (!repeat) modules.restoreLatestFromTrash?.();
}

interface Shortcut {
  key: string;
  shift?: boolean;
  /** Also while a text field has the focus. */
  typing?: boolean;
  act: (event: KeyboardEvent) => void;
}

/** With Ctrl or Cmd. `shift` and no Alt are asked for only where it is given. */
const SHORTCUTS: readonly Shortcut[] = [
  { key: 'k', typing: true, act: () => modules.openSearch?.() },
  { key: 'n', shift: false, act: newItem },
  { key: 'n', shift: true, typing: true, act: () => modules.openQuickCapture?.() },
  { key: 'e', act: () => modules.exportData?.() },
  { key: 'i', act: () => modules.importData?.() },
  { key: 'f', act: searchHere },
  { key: 'd', act: deleteFocused },
  { key: 'z', act: undo },
];

function openByNumber(key: string): void {
  const module = MODULE_KEYS[Number(key) - 1];
  if (!module || !pageExists(module)) return;
  Router.navigateTo(module);
  dismissAll(); // They belong to the page that is left, and some keep what isn't decided yet.
}

function find(event: KeyboardEvent): Shortcut['act'] | undefined {
  const key = event.key.toLowerCase();
  const typing = isTyping();
  if (/^\d$/.test(key) && !typing) return () => openByNumber(key);
  return SHORTCUTS.find(
    (shortcut) =>
      shortcut.key === key &&
      (shortcut.typing || !typing) &&
      (shortcut.shift === undefined || (shortcut.shift === event.shiftKey && !event.altKey)),
  )?.act;
}

function onKey(event: KeyboardEvent): void {
  if (isComposing(event)) return;
  if (event.key === 'Escape') {
    if (!closeTopLayer()) closeChatPanel();
    return;
  }
  const ctrl = event.ctrlKey || event.metaKey;
  if (event.key === 'Enter' && !ctrl && !event.shiftKey && !event.altKey) agree(event);
  const act = ctrl ? find(event) : undefined;
  if (!act) return;
  event.preventDefault();
  // Held down, Ctrl+D would delete a whole list.
  if (!event.repeat || act === undo) act(event);
}

/** Enter answers an open question with yes, unless one of its buttons has the focus and takes the key itself. */
function agree(event: KeyboardEvent): void {
  const onButton = ['confirm-ok', 'confirm-cancel'].includes(document.activeElement?.id ?? '');
  // A key held down would answer the next question, too.
  if (!isShown('confirm-modal') || onButton || event.repeat) return;
  event.preventDefault();
  byId('confirm-ok')?.click();
}

export function listenForShortcuts(): void {
  document.addEventListener('keydown', onKey);
}
