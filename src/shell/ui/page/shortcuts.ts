import { byId } from '../../../base/dom/page/elements';
import { isComposing, isTyping } from '../../../base/dom/page/keys';
import { modules } from '../../modules/page/modules';
import { panelOf } from './dialog';
import { hasAsked } from './dialogs';
import { clearAbove, closeTopLayer, dismissAll, isAnythingOpen, openDialogs } from './outside';
import { askPage, factOf, pageExists, parseHash, type Route, tellPage } from './pages';
import { isPassedBy } from './presses';
import { Router } from './router';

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

/** Ctrl+K, where a page has nothing of its own to make or to search. */
function searchEverything(event: KeyboardEvent): void {
  shortcuts.find(({ key }) => key === 'k')?.act(event);
}

function newRecord(event: KeyboardEvent): void {
  const { module, subModule } = parseHash();
  const make = factOf(module, 'newRecord');
  if (!make || make(subModule) === false) searchEverything(event);
}

function searchHere(event: KeyboardEvent): void {
  const search = factOf(parseHash().module, 'search');
  if (!search || search() === false) searchEverything(event);
}

function deleteFocused(): void {
  const { activeElement } = document;
  if (activeElement) tellPage(parseHash().module, (part) => part.deleteFocused?.(activeElement));
}

/** With Shift, redo. */
function undo({ shiftKey, repeat }: KeyboardEvent): void {
  // In an open dialog the user means what is typed there.
  if (openDialogs().length > 0 || askPage((part) => part.undo?.(shiftKey))) return;
  if (!repeat && !isAnythingOpen()) modules.restoreLatestFromTrash?.();
}

interface Shortcut {
  key: string;
  shift?: boolean;
  /** Also while a text field has the focus. */
  typing?: boolean;
  act: (event: KeyboardEvent) => void;
}

/** For what opens something: under a question that would go unseen. */
const onTop =
  (act: Shortcut['act']): Shortcut['act'] =>
  async (event) => {
    if (await clearAbove('quick')) act(event);
  };

/** With Ctrl or Cmd. `shift` and no Alt are asked for only where it is given. */
const shortcuts: Shortcut[] = [
  { key: 'n', shift: false, act: onTop(newRecord) },
  { key: 'e', act: () => modules.exportData?.() },
  { key: 'i', act: () => modules.importData?.() },
  { key: 'f', act: searchHere },
  { key: 'd', act: deleteFocused },
  { key: 'z', act: undo },
];

/** For what can be called on every page. "k" is the search through everything. */
export function registerShortcut(shortcut: Shortcut): void {
  shortcuts.push({ ...shortcut, act: onTop(shortcut.act) });
}

function openByNumber(key: string): void {
  const module = MODULE_KEYS[Number(key) - 1];
  if (!module || !pageExists(module)) return;
  Router.navigateTo(module);
  dismissAll(); // They belong to the page that is left, and some keep what isn't decided yet.
}

function find(event: KeyboardEvent): Shortcut['act'] | undefined {
  const key = event.key.toLowerCase();
  const typing = isTyping();
  if (/^[1-9]$/.test(key) && !typing) return () => openByNumber(key);
  return shortcuts.find(
    (shortcut) =>
      shortcut.key === key &&
      (shortcut.typing || !typing) &&
      (shortcut.shift === undefined || (shortcut.shift === event.shiftKey && !event.altKey)),
  )?.act;
}

function onKey(event: KeyboardEvent): void {
  // The Escape that leaves a composition would empty a search field on macOS.
  if (isComposing(event) && event.key === 'Escape') event.preventDefault();
  if (isComposing(event) || hasAsked(event)) return;
  if (event.key === 'Escape') {
    if (!closeTopLayer()) askPage((part) => part.escape?.());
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

/**
 * Enter answers an open question with yes, unless one of its buttons has the focus and takes the key itself, or it was
 * pressed somewhere else.
 */
function agree(event: KeyboardEvent): void {
  const question = byId('confirm-modal');
  const focused = document.activeElement ?? document.body;
  const isForOther = focused !== document.body && !question?.contains(focused);
  const onButton = ['confirm-ok', 'confirm-cancel'].includes(focused.id);
  // A key held down would answer the next question, too.
  if (!question?.classList.contains('show') || onButton || isForOther || event.repeat || isPassedBy(question)) return;
  event.preventDefault();
  if (!panelOf(question)?.inert) byId('confirm-ok')?.click();
}

export function listenForShortcuts(): void {
  document.addEventListener('keydown', onKey);
}
