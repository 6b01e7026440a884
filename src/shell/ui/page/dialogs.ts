import { byId } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { publish } from '../../modules/page/modules';
import { Motion } from './motion/motion';

const JUST_OPENED_MS = 300;
/** Longer than a dialog's exit. */
const EXIT_MS = 250;

const panelOf = (dialog: HTMLElement): HTMLElement | null => dialog.querySelector<HTMLElement>('.modal-content');

/** Opens a `.modal`, also one that is just closing. `cascade` selects the contents that enter one after another. */
export function animOpen(dialog: HTMLElement, cascade?: string): void {
  if (!dialog) return;
  const panel = panelOf(dialog);
  dialog._motionClosing = false;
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
  const end = (): void => {
    dialog.classList.remove('show');
    if (panel) panel.style.animation = '';
    dialog._motionClosing = false;
    done?.();
  };
  Motion.closeModal(dialog, panel, end, { displayByClass: true });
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
export function onBackdropClick(dialog: HTMLElement, act: () => void, signal?: AbortSignal): void {
  let begunHere = false;
  const options = signal && { signal };
  const begin = ({ target }: Event): void => {
    begunHere = target === dialog;
  };
  dialog.addEventListener('pointerdown', begin, options);
  dialog.addEventListener('click', ({ target }) => target === dialog && begunHere && !justOpened && act(), options);
}

/** Runs `act` each time the dialog has closed, whoever closed it. */
export function whenClosed(dialog: HTMLElement, act: () => void): void {
  let wasOpen = false;
  const onChange = (): void => {
    const isOpen = dialog.classList.contains('show');
    if (wasOpen && !isOpen) act();
    wasOpen = isOpen;
  };
  new MutationObserver(onChange).observe(dialog, { attributeFilter: ['class'] });
}

let lastQuestion: Promise<unknown> = Promise.resolve();

/** The shared dialogs serve one question at a time. The next one is shown once the last has left the screen. */
function ask<T>(question: () => Promise<T>): Promise<T> {
  const answer = lastQuestion.then(question);
  lastQuestion = answer.then(() => new Promise((resolve) => setTimeout(resolve, Motion.reduce ? 0 : EXIT_MS)));
  return answer;
}

interface Question<T> {
  dialog: HTMLElement;
  prefix: 'confirm' | 'prompt';
  /** What has the focus at first. With the dialog itself, Enter agrees. */
  focused: HTMLElement;
  cascade: string;
  ok: () => T;
  cancel: () => T;
}

/** Listens on a shared dialog's buttons while its question is shown. However it is closed, the caller gets an answer. */
function answerFrom<T>({ dialog, prefix, focused, cascade, ok, cancel }: Question<T>): Promise<T> {
  return new Promise((resolve) => {
    const listening = new AbortController();
    const { signal } = listening;
    const closedByOthers = new MutationObserver(() => !dialog.classList.contains('show') && settle(cancel()));
    const settle = (answer: T): void => {
      listening.abort();
      closedByOthers.disconnect();
      animClose(dialog);
      resolve(answer);
    };
    // A double click answers one question, not also the next, which the same dialog shows.
    const onPress = (button: string, answer: () => T): void =>
      byId(`${prefix}-${button}`)?.addEventListener('click', ({ detail }) => detail < 2 && settle(answer()), {
        signal,
      });
    onPress('ok', ok);
    onPress('cancel', cancel);
    onBackdropClick(dialog, () => settle(cancel()), signal);
    animOpen(dialog, cascade);
    focused.focus();
    closedByOthers.observe(dialog, { attributeFilter: ['class'] });
    setModalJustOpened();
  });
}

function fillConfirm(message: string, title: string, isQuestion: boolean): HTMLElement {
  const heading = byId('confirm-title')!;
  heading.textContent = title;
  heading.hidden = !title;
  byId('confirm-message')!.textContent = message;
  byId('confirm-cancel')!.hidden = !isQuestion;
  const button = byId('confirm-ok')!;
  button.textContent = isQuestion ? '确定' : '笑纳';
  button.classList.toggle('btn-danger', isQuestion);
  return byId('confirm-modal')!;
}

function askConfirm<T>(dialog: HTMLElement, answers: Pick<Question<T>, 'ok' | 'cancel'>): Promise<T> {
  const cascade = '#confirm-title, #confirm-message, #confirm-cancel, #confirm-ok';
  return answerFrom({ dialog, prefix: 'confirm', focused: dialog, cascade, ...answers });
}

export function showConfirm(message: string, title = ''): Promise<boolean> {
  return ask(() => askConfirm(fillConfirm(message, title, true), { ok: () => true, cancel: () => false }));
}

export function showAlert(message: string, title = ''): Promise<void> {
  return ask(() => askConfirm(fillConfirm(message, title, false), { ok: () => {}, cancel: () => {} }));
}

function fillPrompt(title: string, description: string): void {
  byId('prompt-title')!.textContent = title || '输入';
  const note = byId('prompt-description');
  if (!note) return;
  note.textContent = description;
  note.hidden = !description;
}

/** The trimmed text, which may be empty, or null when the user gave none. */
export function showPrompt(title = '', value = '', placeholder = '', description = ''): Promise<string | null> {
  return ask(() => {
    const dialog = byId('prompt-modal');
    const input = byId('prompt-input', HTMLInputElement);
    if (!dialog || !input) return Promise.resolve(null);
    fillPrompt(title, description);
    input.value = value;
    input.placeholder = placeholder;
    input.onkeydown = (event) => {
      if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      byId(event.key === 'Enter' ? 'prompt-ok' : 'prompt-cancel')?.click();
    };
    const answer = answerFrom<string | null>({
      dialog,
      prefix: 'prompt',
      focused: input,
      cascade: '#prompt-title, #prompt-input, #prompt-cancel, #prompt-ok',
      ok: () => input.value.trim(),
      cancel: () => null,
    });
    input.select();
    return answer;
  });
}

publish('_animOpen', animOpen);
publish('_animClose', animClose);
publish('_setModalJustOpened', setModalJustOpened);
publish('showConfirm', showConfirm);
publish('showAlert', showAlert);
publish('showPrompt', showPrompt);
