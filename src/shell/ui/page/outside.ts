import { type CloseReason, dismiss, isModalJustOpened } from './dialog';
import { escapeFrom } from './dialogs';
import { closePopupsOutside, levelOf, topPopup } from './popups';
import { isPassedBy } from './presses';
import { watchTyping } from './unsaved-text';

export const openDialogs = (): HTMLElement[] => [...document.querySelectorAll<HTMLElement>('.modal.show')];

export const isAnythingOpen = (): boolean => openDialogs().length > 0 || topPopup() !== undefined;

export function dismissAll(reason: CloseReason = 'page'): void {
  for (const dialog of openDialogs()) dismiss(dialog, reason);
}

const leaves = (dialog: HTMLElement): boolean => dialog._motionClosing ?? false;

/** The upper ones first. One that is on its way out is no longer what the user sees on top. */
export const dialogsFromTop = (): HTMLElement[] =>
  openDialogs()
    .toReversed()
    .sort((one, other) => Number(leaves(one)) - Number(leaves(other)) || levelOf(other) - levelOf(one));

/** For what would open underneath a form that holds a text. False: the user goes on with that one. */
export async function makeRoom(): Promise<boolean> {
  dismissAll();
  for (const dialog of openDialogs().reverse())
    if (!leaves(dialog) && !(await escapeFrom(dialog, 'call'))) return false;
  return true;
}

const layer = (name: string): number =>
  Number(getComputedStyle(document.documentElement).getPropertyValue(`--layer-${name}`));

/**
 * For what the user calls for while other things are open: whatever would lie over it, such as a question, is turned down
 * by that. False: the user goes on with a text there.
 */
export async function clearAbove(level: 'above-modal' | 'quick'): Promise<boolean> {
  for (const dialog of dialogsFromTop())
    if (!leaves(dialog) && levelOf(dialog) > layer(level) && !(await escapeFrom(dialog, 'call'))) return false;
  return true;
}

/** For who means to type: under a dialog that stays open, since it holds a text, that would go unseen. */
export function focusLater(element: () => HTMLElement | null | undefined, delay = 200): void {
  dismissAll();
  setTimeout(() => openDialogs().every(leaves) && element()?.focus(), delay);
}

/** For Ctrl+F. False: the field isn't on the part of the page that is shown. */
export function focusShown(id: string): boolean {
  const isShown = (document.getElementById(id)?.getClientRects().length ?? 0) > 0;
  if (isShown) focusLater(() => document.getElementById(id), 0);
  return isShown;
}

/** What Escape closes: the newest popup, else the dialog that is drawn on top. */
export function closeTopLayer(): boolean {
  const popup = topPopup();
  const dialog = dialogsFromTop().find((dialog) => !isPassedBy(dialog));
  if (popup && !(dialog && levelOf(dialog) > levelOf(popup.element))) popup.close();
  else if (dialog) void escapeFrom(dialog);
  else return false;
  return true;
}

const isIn = (path: EventTarget[], selector: string): boolean =>
  path.some((target) => target instanceof Element && target.matches(selector));

/** Menus, date pickers and cards that lie over dialogs: what happens in them is not outside of these. */
function isOverDialogs(path: EventTarget[]): boolean {
  const dialogs = layer('modal');
  return path.some((target) => target instanceof Element && !target.matches('.modal') && levelOf(target) >= dialogs);
}

function closeDialogs(path: EventTarget[], reason: CloseReason): void {
  if (openDialogs().length > 0 && !isOverDialogs(path)) dismissAll(reason);
}

/**
 * Clicks and wheel turns outside close what is open. The path of the event counts, not its target's ancestors: a click
 * on a row that redraws itself would look like one outside.
 */
export function closeOnOutsideEvents(): void {
  watchTyping();
  document.addEventListener('pointerdown', (event) => closePopupsOutside(event.composedPath()));

  document.addEventListener('click', (event) => {
    const path = event.composedPath();
    // Without motion a dialog has closed by now when its own button was clicked.
    if (!isModalJustOpened() && !isIn(path, '.modal')) closeDialogs(path, 'click');
  });

  document.addEventListener(
    'wheel',
    (event) => {
      const path = event.composedPath();
      closePopupsOutside(path);
      if (!isIn(path, '.modal-content')) closeDialogs(path, 'wheel');
    },
    { passive: true },
  );
}

/** For the user's steps back and forward. Code that leads to another page closes by itself what isn't wanted there. */
export function closeOnHistorySteps(): void {
  navigation.addEventListener('currententrychange', ({ navigationType }) => {
    if (navigationType !== 'traverse') return;
    // Popups first: one can bring back the dialog from which it was opened.
    closePopupsOutside([]);
    dismissAll();
  });
}
