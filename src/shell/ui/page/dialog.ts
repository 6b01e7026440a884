import { byId } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { forgetWords } from '../../../base/dom/page/read-fields';
import { publish } from '../../modules/page/modules';
import { Motion } from './motion/motion';
import { dropNextEnter } from './presses';
import { forgetTyping, holdsUnsavedText } from './unsaved-text';

const JUST_OPENED_MS = 300;

export const panelOf = (dialog: HTMLElement): HTMLElement | null => dialog.querySelector<HTMLElement>('.modal-content');

/** Opens a `.modal`, also one that is just closing. `cascade` selects the contents that enter one after another. */
export function animOpen(dialog: HTMLElement, cascade?: string): void {
  if (!dialog) return;
  forgetTyping(dialog);
  forgetWords(dialog);
  bringIn(dialog, cascade);
  // What was scrolled when the dialog closed comes back scrolled, and couldn't be turned back while it was hidden.
  for (const part of dialog.querySelectorAll('*')) if (part.scrollTop > 0) part.scrollTop = 0;
}

function bringIn(dialog: HTMLElement, cascade?: string): void {
  const panel = panelOf(dialog);
  dialog._motionClosing = false;
  dialog.classList.remove('leaving');
  dialog.classList.add('show');
  // The style sheet's own entrance is for dialogs that open by their class alone.
  if (panel) panel.style.animation = 'none';
  Motion.modal(dialog, panel, cascade, { displayByClass: true });
}

/** `done` runs when the exit is over; not when the dialog is opened again meanwhile, or is closing already. */
export function animClose(dialog: HTMLElement, done?: () => void): void {
  if (!dialog) done?.();
  if (!dialog || dialog._motionClosing) return;
  const panel = panelOf(dialog);
  dialog._motionClosing = true;
  dialog.classList.add('leaving');
  const end = (): void => {
    dialog.classList.remove('show', 'leaving');
    if (panel) panel.style.animation = '';
    dialog._motionClosing = false;
    done?.();
  };
  Motion.closeModal(dialog, panel, end, { displayByClass: true });
  // With motion it takes the second of two quick presses itself while it leaves.
  if (Motion.reduce) dropNextEnter();
}

let justOpened = false;

/** Keeps the click that opened a dialog or popup from closing it again. */
export function setModalJustOpened(): void {
  justOpened = true;
  setTimeout(() => {
    justOpened = false;
  }, JUST_OPENED_MS);
}

export const isModalJustOpened = (): boolean => justOpened;

/** A click on the ground around a dialog's panel; not the end of a text selection that slipped out of a field. */
function onBackdropClick(dialog: HTMLElement, act: () => void): void {
  let begunHere = false;
  dialog.addEventListener('pointerdown', ({ target }) => {
    begunHere = target === dialog;
  });
  const isInUse = (): boolean => !justOpened && !panelOf(dialog)?.inert;
  dialog.addEventListener('click', ({ target }) => target === dialog && begunHere && isInUse() && act());
}

/** In a text of several lines, Ctrl+Enter presses the dialog's main button, as Enter does in a single line. */
function acceptByKey(dialog: HTMLElement): void {
  dialog.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.repeat || isComposing(event)) return;
    if (!(event.target as Element).matches('textarea, [contenteditable]')) return;
    const buttons = dialog.querySelectorAll<HTMLElement>('.btn-primary');
    const button = [...buttons].find((button) => !button.closest('[hidden]'));
    if (!button) return;
    event.preventDefault();
    button.click();
  });
}

/** Runs `act` each time the dialog has closed, whoever closed it. */
function whenClosed(dialog: HTMLElement, act: () => void): void {
  let wasOpen = false;
  const onChange = (): void => {
    const isOpen = dialog.classList.contains('show');
    if (wasOpen && !isOpen) act();
    wasOpen = isOpen;
  };
  new MutationObserver(onChange).observe(dialog, { attributeFilter: ['class'] });
}

/**
 * What asks an open dialog to close: one of its own buttons, a click or a wheel turn beside it, Escape, a page that opens,
 * or what the user calls for over it.
 */
export type CloseReason = 'button' | 'click' | 'wheel' | 'escape' | 'page' | 'call';

interface DialogOptions {
  /** In the place of the usual close. It may save first, step back or stay; to leave the screen it calls `close()`. */
  close?: (reason: CloseReason) => void;
  /** In the place of a look at its fields: whether something typed or picked would be lost if it closed now. */
  holdsText?: () => boolean;
  /** The user has agreed to lose it. */
  onLoss?: () => void;
  /** Each time it has left the screen, whoever closed it. */
  onClosed?: () => void;
}

const dialogs = new WeakMap<HTMLElement, Dialog>();

let askForLoss = (_dialog: HTMLElement): void => {};

/** `ask` closes a dialog by its own button once the user lets go what was changed in it. */
export function askBeforeLoss(ask: (dialog: HTMLElement) => void): void {
  askForLoss = ask;
}

/**
 * A `.modal` of the page with its panel, `.modal-content`. Buttons marked `data-close` close it, and so do clicks and
 * wheel turns beside it, Escape and other pages, as long as nothing typed would be lost. The focus stays inside and goes
 * back by itself.
 */
export class Dialog {
  constructor(
    private readonly id: string,
    private readonly options: DialogOptions = {},
  ) {}

  get element(): HTMLElement {
    const element = byId(this.id)!;
    if (!dialogs.has(element)) this.bind(element);
    return element;
  }

  /** Also while it leaves the screen. */
  get isOpen(): boolean {
    return this.element.classList.contains('show');
  }

  get isLeaving(): boolean {
    return this.element._motionClosing === true;
  }

  /** `focus` gets the keyboard, else the first control. `cascade` selects the contents that enter one after another. */
  open(focus?: HTMLElement | null, cascade?: string): void {
    animOpen(this.element, cascade);
    setModalJustOpened();
    focus?.focus();
  }

  close(): void {
    if (this.isOpen) animClose(this.element);
  }

  /** Closes while what was typed is being stored. When that fails it is there again, as it was left. */
  async closeWhen(stored: Promise<boolean>): Promise<boolean> {
    const wasOpen = this.isOpen;
    this.close();
    const isStored = await stored;
    if (!isStored && wasOpen) bringIn(this.element);
    return isStored;
  }

  /** Whether something typed would be lost if it closed now. */
  get holdsText(): boolean {
    return this.options.holdsText ? this.options.holdsText() : holdsUnsavedText(this.element);
  }

  /** What was typed or picked may go. */
  forget(): void {
    forgetTyping(this.element);
    this.options.onLoss?.();
  }

  /** Closes it as its options say. */
  dismiss(reason: CloseReason): void {
    if (this.options.close) this.options.close(reason);
    else closePlainly(this.element, reason);
  }

  private bind(element: HTMLElement): void {
    dialogs.set(element, this);
    element.addEventListener('click', ({ target }) => {
      if (!(target as Element).closest('[data-close]')) return;
      if (this.holdsText) askForLoss(element);
      else this.dismiss('button');
    });
    element.addEventListener('keydown', (event) => this.isLeaving && dropEnter(event), { capture: true });
    onBackdropClick(element, () => dismiss(element, 'click'));
    acceptByKey(element);
    if (this.options.onClosed) whenClosed(element, this.options.onClosed);
  }
}

/** The second of two presses would save once more. */
function dropEnter(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  event.stopPropagation();
}

function closePlainly(element: HTMLElement, reason: CloseReason): void {
  if (reason === 'escape') element.classList.remove('show');
  // A turned wheel is too small a gesture also where what was typed is kept elsewhere.
  else if (reason !== 'wheel' || !holdsUnsavedText(element)) animClose(element);
}

/** Whether something typed would be lost if an open `.modal` closed now. */
export const holdsText = (element: HTMLElement): boolean =>
  dialogs.get(element)?.holdsText ?? holdsUnsavedText(element);

/** What was typed or picked in any open `.modal` may go. */
export function forget(element: HTMLElement): void {
  const dialog = dialogs.get(element);
  if (dialog) dialog.forget();
  else forgetTyping(element);
}

/** Closes any open `.modal` in its own way, but never one in which something would be lost: `escapeFrom` asks first. */
export function dismiss(element: HTMLElement, reason: CloseReason): void {
  if (reason !== 'button' && reason !== 'escape' && holdsText(element)) return;
  const dialog = dialogs.get(element);
  if (dialog) dialog.dismiss(reason);
  else closePlainly(element, reason);
}

publish('_animOpen', animOpen);
publish('_animClose', animClose);
publish('_setModalJustOpened', setModalJustOpened);
