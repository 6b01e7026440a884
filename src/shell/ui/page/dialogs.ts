import { byId } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { publish } from '../../start/page/modules';

/** Opens a `.modal`. `cascade` selects the contents that enter one after another. */
export function animOpen(dialog: HTMLElement, _cascade?: string): void {
  dialog.classList.add('show');
}

export function animClose(dialog: HTMLElement, done?: () => void): void {
  dialog.classList.remove('show');
  done?.();
}

/** Keeps the click that opened a dialog or popup from closing it again. */
export function setModalJustOpened(): void {}

let lastQuestion: Promise<unknown> = Promise.resolve();

/** The shared dialogs serve one question at a time; the next is shown once the last is answered. */
function ask<T>(question: () => Promise<T>): Promise<T> {
  const answer = lastQuestion.then(question);
  lastQuestion = answer.catch(() => {});
  return answer;
}

interface Answers<T> {
  dialog: HTMLElement;
  ok: () => T;
  cancel: () => T;
}

/** Listens on a shared dialog's buttons only while its question is shown. */
function answerFrom<T>(prefix: 'confirm' | 'prompt', { dialog, ok, cancel }: Answers<T>): Promise<T> {
  return new Promise((resolve) => {
    const listening = new AbortController();
    const settle = (answer: T): void => {
      listening.abort();
      animClose(dialog);
      resolve(answer);
    };
    const { signal } = listening;
    byId(`${prefix}-ok`)?.addEventListener('click', () => settle(ok()), { signal });
    byId(`${prefix}-cancel`)?.addEventListener('click', () => settle(cancel()), { signal });
    dialog.addEventListener('click', (event) => event.target === dialog && settle(cancel()), { signal });
    animOpen(dialog);
    setModalJustOpened();
  });
}

function fillConfirm(message: string, title: string, isQuestion: boolean): HTMLElement {
  const heading = byId('confirm-title')!;
  heading.textContent = title;
  heading.hidden = !title;
  byId('confirm-message')!.textContent = message;
  byId('confirm-cancel')!.hidden = !isQuestion;
  byId('confirm-ok')!.textContent = isQuestion ? '确定' : '笑纳';
  return byId('confirm-modal')!;
}

export function showConfirm(message: string, title = ''): Promise<boolean> {
  return ask(() =>
    answerFrom('confirm', { dialog: fillConfirm(message, title, true), ok: () => true, cancel: () => false }),
  );
}

export function showAlert(message: string, title = ''): Promise<void> {
  return ask(() =>
    answerFrom('confirm', { dialog: fillConfirm(message, title, false), ok: () => {}, cancel: () => {} }),
  );
}

export function showPrompt(title = '', value = '', placeholder = '', description = ''): Promise<string | null> {
  return ask(() => {
    const dialog = byId('prompt-modal');
    const input = byId('prompt-input', HTMLInputElement);
    if (!dialog || !input) return Promise.resolve(null);
    byId('prompt-title')!.textContent = title || '输入';
    const note = byId('prompt-description')!;
    note.textContent = description;
    note.hidden = !description;
    input.value = value;
    input.placeholder = placeholder;
    input.onkeydown = (event) => {
      if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
      event.preventDefault();
      byId(event.key === 'Enter' ? 'prompt-ok' : 'prompt-cancel')?.click();
    };
    setTimeout(() => input.select(), 80);
    return answerFrom('prompt', { dialog, ok: () => input.value.trim(), cancel: () => null });
  });
}

publish('_animOpen', animOpen);
publish('_animClose', animClose);
publish('_setModalJustOpened', setModalJustOpened);
publish('showConfirm', showConfirm);
publish('showAlert', showAlert);
publish('showPrompt', showPrompt);
