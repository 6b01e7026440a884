import { inWords } from '../../../base/data/shared/in-words';
import { pause } from '../../../base/data/shared/timers';
import { byId } from '../../../base/dom/page/elements';
import { endsTyping, PRESS_MS } from '../../../base/dom/page/keys';
import { publish } from '../../modules/page/modules';
import { askBeforeLoss, type CloseReason, Dialog, dismiss, forget, holdsText, panelOf } from './dialog';
import { Motion } from './motion/motion';
import { holdPresses, isWriting, UNASKED } from './presses';

/** Longer than a dialog's exit. */
const EXIT_MS = 250;
/** A question that came by itself looks so often whether it has room. */
const LOOK_EVERY_MS = 500;

const nothing = (): void => {};
/** Takes a question that came by itself off the screen, until there is room for it again. */
let makeWay = nothing;

let lastQuestion: Promise<unknown> = Promise.resolve();

/** The shared dialogs serve one question at a time. The next one is shown once the last has left the screen. */
function ask<T>(question: () => Promise<T>, isUnasked = false): Promise<T> {
  if (!isUnasked) makeWay();
  const answer = lastQuestion.then(question);
  lastQuestion = answer.catch(nothing).then(() => pause(Motion.reduce ? 0 : EXIT_MS));
  return answer;
}

/** Settles once the user has answered whatever they are being asked. */
export const questionsAnswered = async (): Promise<void> => void (await lastQuestion);

let askedAt = Number.NEGATIVE_INFINITY;

/** True for the key press that has led to the question on the screen: it was meant for what was there before. */
export const hasAsked = ({ timeStamp }: KeyboardEvent): boolean => timeStamp < askedAt;

type Kind = 'confirm' | 'prompt';
type Answer = (isYes: boolean) => void;

/** Answer the questions that are shown. */
const settle: Record<Kind, Answer> = { confirm: nothing, prompt: nothing };

function questionDialog(kind: Kind): Dialog {
  const refuse = (): void => settle[kind](false);
  const close = (reason: CloseReason): void => {
    if (reason === 'call') makeWay();
    // Whoever goes on to another page hasn't answered what came by itself.
    if (!byId(`${kind}-modal`)!.hasAttribute(UNASKED) || (reason !== 'page' && reason !== 'wheel')) refuse();
  };
  return new Dialog(`${kind}-modal`, { close, onClosed: refuse });
}
const confirmation = questionDialog('confirm');
const prompt = questionDialog('prompt');

interface Question<T> {
  dialog: Dialog;
  prefix: Kind;
  /** What has the focus at first. With the dialog itself, Enter agrees. Null: it stays where it is. */
  focused: HTMLElement | null;
  yes: () => T;
  no: T;
}

/** However the dialog is closed, the caller gets an answer. */
function answerFrom<T>({ dialog, prefix, focused, yes, no }: Question<T>): Promise<T> {
  return new Promise((resolve) => {
    settle[prefix] = (isYes) => {
      settle[prefix] = nothing;
      resolve(isYes ? yes() : no);
      dialog.close();
    };
    byId(`${prefix}-ok`)!.onclick = () => settle[prefix](true);
    byId(`${prefix}-cancel`)!.onclick = () => void escapeFrom(dialog.element);
    askedAt = performance.now();
    dialog.element.toggleAttribute(UNASKED, focused === null);
    dialog.open(
      focused,
      ['title', 'message', 'option', 'input', 'cancel', 'ok'].map((part) => `#${prefix}-${part}`).join(),
    );
  });
}

function fillOption(text: string): void {
  const option = byId('confirm-option');
  if (!option) return;
  option.hidden = !text;
  option.querySelector('span')!.textContent = text;
  byId('confirm-option-box', HTMLInputElement)!.checked = false;
}

/** A yes that removes something, or can't be taken back, is red. */
type Tone = 'loss' | 'harmless' | 'notice';

function fillConfirm(message: string, title: string, tone: Tone, option = ''): void {
  const heading = byId('confirm-title')!;
  heading.textContent = title;
  heading.hidden = !title;
  byId('confirm-message')!.textContent = message;
  fillOption(option);
  byId('confirm-cancel')!.hidden = tone === 'notice';
  const button = byId('confirm-ok')!;
  button.textContent = tone === 'notice' ? '笑纳' : '确定';
  button.classList.toggle('btn-danger', tone === 'loss');
}

function askConfirm<T>(yes: () => T, no: T, isAsked = true): Promise<T> {
  const focused = isAsked && !isWriting() ? confirmation.element : null;
  const answer = answerFrom({ dialog: confirmation, prefix: 'confirm', focused, yes, no });
  holdPresses(panelOf(confirmation.element), !byId('confirm-cancel')!.hidden);
  return answer;
}

function askIn(tone: Tone, message: string, title: string): Promise<boolean> {
  return ask(() => {
    fillConfirm(message, title, tone);
    return askConfirm(() => true, false);
  });
}

/** Before something is removed or can't be taken back. False also when it is dismissed. */
export const showConfirm = (message: string, title = ''): Promise<boolean> => askIn('loss', message, title);

/** Before all else that is asked. */
export const showQuestion = (message: string, title: string): Promise<boolean> => askIn('harmless', message, title);

const isDialogOpen = (): boolean => document.querySelector('.modal.show') !== null;

/**
 * For a question that comes by itself: whoever is at work goes on, and answers it when they turn to it. It doesn't cover
 * what somebody is writing in a dialog, and makes way for what they call for until that is closed again.
 */
export async function showUnasked(
  message: string,
  title: string,
  tone: 'loss' | 'harmless' = 'harmless',
): Promise<boolean> {
  while (isWriting() && isDialogOpen()) await pause(LOOK_EVERY_MS);
  let isLeft = false;
  const answer = await ask(() => {
    fillConfirm(message, title, tone);
    makeWay = () => {
      isLeft = true;
      settle.confirm(false);
    };
    return askConfirm(() => true, false, false).finally(() => {
      makeWay = nothing;
    });
  }, true);
  if (!isLeft) return answer;
  do await pause(LOOK_EVERY_MS);
  while (isDialogOpen());
  return showUnasked(message, title, tone);
}

/** With a box to tick below the question. Gives whether it was ticked; null: the answer is no. */
export function showConfirmWith(option: string, message: string, title: string): Promise<boolean | null> {
  return ask(() => {
    fillConfirm(message, title, 'loss', option);
    return askConfirm<boolean | null>(() => byId('confirm-option-box', HTMLInputElement)!.checked, null);
  });
}

export function showAlert(message: string, title = ''): Promise<void> {
  return ask(() => {
    fillConfirm(inWords(message), title, 'notice');
    return askConfirm(() => {}, undefined);
  });
}

/** The prompt's own text can't wait until the prompt is answered. */
export function askToDiscard(): Promise<boolean> {
  const question = (): Promise<boolean> => {
    fillConfirm('放弃刚才输入的内容？', '', 'loss');
    return askConfirm(() => true, false);
  };
  return prompt.isOpen ? question() : ask(question);
}

/** Closes a dialog by Escape; what was changed in it goes only when the user says so. False: it stays. */
export async function escapeFrom(dialog: HTMLElement, reason: CloseReason = 'escape'): Promise<boolean> {
  if (holdsText(dialog) && !(await askToDiscard())) return false;
  forget(dialog);
  dismiss(dialog, reason);
  return true;
}
askBeforeLoss((dialog) => void escapeFrom(dialog, 'button'));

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
    const input = byId('prompt-input', HTMLInputElement);
    if (!input) return Promise.resolve(null);
    fillPrompt(title, description);
    input.value = value;
    input.placeholder = placeholder;
    input.onkeydown = (event) => {
      if (!endsTyping(event)) return;
      event.preventDefault();
      event.stopPropagation(); // Escape would close what lies below, too.
      // Nobody has read yet what the second of two quick presses would send.
      const isUnread = input.value === value && performance.now() - askedAt < PRESS_MS;
      if (event.key === 'Escape') void escapeFrom(prompt.element);
      else if (!isUnread) byId('prompt-ok')?.click();
    };
    const question = { dialog: prompt, prefix: 'prompt', focused: input, no: null } as const;
    const answer = answerFrom<string | null>({ ...question, yes: () => input.value.trim() });
    input.select();
    return answer;
  });
}

publish('showConfirm', showConfirm);
publish('showAlert', showAlert);
publish('showPrompt', showPrompt);
