import { dialogsFromTop, openDialogs } from './outside';
import { isPassedBy } from './presses';

const CONTROLS = [
  'a[href]',
  'button:not(:disabled)',
  'input:not(:disabled)',
  'select:not(:disabled)',
  'textarea:not(:disabled)',
  '[tabindex]:not([tabindex="-1"])',
].join();

const isVisible = (element: HTMLElement): boolean =>
  element.offsetWidth > 0 || element.offsetHeight > 0 || element.getClientRects().length > 0;

const controlsOf = (dialog: HTMLElement): HTMLElement[] =>
  [...dialog.querySelectorAll<HTMLElement>(CONTROLS)].filter(isVisible);

const topDialog = (): HTMLElement | undefined => dialogsFromTop().find(isVisible);

const open = new WeakSet<HTMLElement>();
/** Where the focus was when a dialog last opened, and what stands before and behind it. */
const cameFrom = new WeakMap<
  HTMLElement,
  { origin: HTMLElement | null; before: HTMLElement[]; behind: HTMLElement[] }
>();
/** From where the focus last went into a dialog: an opener may place it there before the dialog's opening is noticed. */
const enteredFrom = new WeakMap<Element, HTMLElement | null>();

function focusFirst(dialog: HTMLElement): void {
  const [first] = controlsOf(dialog);
  if (!first && !dialog.hasAttribute('tabindex')) dialog.tabIndex = -1;
  (first ?? dialog).focus();
}

/** A dialog that closes as it opens the next one is no place to return to, but the place it came from is. */
function pastClosing(origin: HTMLElement | null): HTMLElement | null {
  const dialog = origin?.closest<HTMLElement>('.modal');
  const stays = !dialog || (dialog.classList.contains('show') && !dialog._motionClosing);
  return stays ? origin : (cameFrom.get(dialog)?.origin ?? null);
}

function opened(dialog: HTMLElement): void {
  if (open.has(dialog)) return;
  open.add(dialog);
  const focused = document.activeElement as HTMLElement | null;
  const isInside = dialog.contains(focused);
  const origin = pastClosing((isInside ? enteredFrom.get(dialog) : focused) ?? null);
  const controls = [...document.querySelectorAll<HTMLElement>(CONTROLS)];
  const place = origin ? controls.indexOf(origin) : controls.length;
  const [before, behind] = [controls.slice(0, place), controls.slice(place + 1)];
  cameFrom.set(dialog, { origin: origin === document.body ? null : origin, before, behind });
  const isOnTop = dialogsFromTop().find((other) => !isPassedBy(other)) === dialog;
  if (isOnTop && !isInside) focusFirst(dialog);
  // One that opens by itself under a question must not get the keys that are meant for that.
  if (!isOnTop && isInside) origin?.focus();
}

/**
 * Where the keyboard returns to. A record that was deleted from the dialog took its button along; behind the last one of
 * a list a field may follow, and that would take the keys: Ctrl+Z, too.
 */
function wayBack(dialog: HTMLElement): HTMLElement | null | undefined {
  const { origin, before, behind } = cameFrom.get(dialog)!;
  if (origin?.isConnected !== false) return origin;
  const next = behind.find(isVisible);
  const takesKeys = (control: HTMLElement): boolean => control.matches('input, select, textarea');
  return next && !takesKeys(next) ? next : before.findLast((control) => isVisible(control) && !takesKeys(control));
}

function closed(dialog: HTMLElement): void {
  if (!open.delete(dialog)) return;
  const origin = wayBack(dialog);
  const canReturn = origin && isVisible(origin) && !origin.matches(':disabled');
  const below = topDialog();
  const focused = document.activeElement;
  // The question that has closed this one leaves after it, and takes the way back along.
  if (below?._motionClosing && below.contains(focused)) cameFrom.set(below, cameFrom.get(dialog)!);
  // The focus has been led on already: into the next dialog, or to a place in the page.
  if (focused !== document.body && !dialog.contains(focused) && (!below || below.contains(focused))) return;
  if (below && !(canReturn && below.contains(origin))) focusFirst(below);
  else if (canReturn) origin.focus();
  else if (dialog.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
}

const isDialog = (node: Node): node is HTMLElement => node instanceof HTMLElement && node.classList.contains('modal');

function watch(changes: MutationRecord[]): void {
  for (const { type, target, addedNodes } of changes) {
    if (type === 'attributes') {
      if (isDialog(target)) (target.classList.contains('show') ? opened : closed)(target);
      continue;
    }
    for (const node of addedNodes) {
      if (!(node instanceof HTMLElement)) continue;
      for (const dialog of [node, ...node.querySelectorAll<HTMLElement>('.modal.show')])
        if (dialog.matches('.modal.show')) opened(dialog);
    }
  }
}

function keepInside(event: KeyboardEvent): void {
  if (event.key !== 'Tab') return;
  const dialog = topDialog();
  if (!dialog) return;
  const controls = controlsOf(dialog);
  const edge = event.shiftKey ? controls[0] : controls.at(-1);
  const focused = document.activeElement;
  if (edge && dialog.contains(focused) && focused !== edge) return;
  event.preventDefault();
  const next = event.shiftKey ? controls.at(-1) : controls[0];
  if (next) next.focus();
  else focusFirst(dialog);
}

/** Keeps the keyboard inside the top dialog, and gives the focus back when it closes. Dialogs do nothing for it. */
export function trapFocus(): void {
  const options = { subtree: true, childList: true, attributeFilter: ['class'] };
  new MutationObserver(watch).observe(document, options);
  document.addEventListener('focusin', ({ target, relatedTarget }) => {
    const dialog = (target as Element).closest('.modal');
    if (dialog && !dialog.contains(relatedTarget as Node | null)) enteredFrom.set(dialog, relatedTarget as HTMLElement);
  });
  document.addEventListener('keydown', keepInside, { capture: true });
  for (const dialog of openDialogs()) opened(dialog);
}
