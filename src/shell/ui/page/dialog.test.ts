// @vitest-environment jsdom
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { type CloseReason, Dialog } from './dialog';
import { showConfirm, showPrompt, showQuestion } from './dialogs';
import { Motion } from './motion/motion';
import { closeOnOutsideEvents, closeTopLayer, dismissAll, focusLater } from './outside';

// The tests look for `show` right after they ask for a close, so no exit may take time.
Motion.forceReduce = true;
closeOnOutsideEvents();
document.documentElement.style.setProperty('--layer-modal', '9');

const isOpen = (id: string): boolean => byId(id)!.classList.contains('show');

/**
 * The event starts at the `.modal` itself, which is the ground around the panel, and bubbles up
 * from there.
 */
function turnWheelBeside(id: string): void {
  byId(id)!.dispatchEvent(new WheelEvent('wheel', { bubbles: true, composed: true }));
}

// Each test gets new elements. A Dialog looks its element up by id and binds it when it first
// meets it, so the shared confirm and prompt dialogs, which outlive a test, bind themselves to the
// new ones as well.
beforeEach(() => {
  vi.useFakeTimers();
  const modal = (id: string): HTMLElement =>
    el(
      'div',
      { id, class: 'modal' },
      el('div', { class: 'modal-content' }, el('input', { id: `${id}-field` }), el('button', { 'data-close': true })),
    );
  // There is no panel, option box or description here; the dialogs' code has to manage without
  // them.
  const question = (kind: string): HTMLElement =>
    el(
      'div',
      { id: `${kind}-modal`, class: 'modal' },
      ...['title', 'message', 'cancel', 'ok'].map((part) => el('button', { id: `${kind}-${part}` })),
      el('input', { id: `${kind}-input` }),
    );
  document.body.replaceChildren(modal('note'), question('prompt'), question('confirm'));
});

/**
 * Each reason stands with the gesture that must lead to it, so that the tests below can run
 * through the same list.
 */
const WAYS: [CloseReason, () => void][] = [
  ['button', () => byId('note')!.querySelector('button')!.click()],
  [
    'click',
    () => {
      // A click counts only when its pointerdown also hit the ground, which tells it from a text
      // selection that ends outside a field.
      for (const type of ['pointerdown', 'click']) byId('note')!.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    },
  ],
  ['wheel', () => turnWheelBeside('note')],
  ['escape', () => closeTopLayer()],
  ['page', () => dismissAll()],
];

test.each(WAYS)('a dialog hears that it shall close by %s, and may stay', (reason, ask) => {
  const close = vi.fn();
  const dialog = new Dialog('note', { close });
  dialog.open();
  // Beyond JUST_OPENED_MS: until then a click on the ground is ignored, as it may be the one that
  // opened the dialog.
  vi.advanceTimersByTime(500);
  ask();
  expect(close.mock.calls).toEqual([[reason]]);
  // A `close` option takes the place of the usual one, and this mock does nothing, so the dialog
  // stays.
  expect(isOpen('note')).toBe(true);
});

test.each(WAYS)('without a close of its own it closes by %s, and says so once', async (_reason, ask) => {
  const onClosed = vi.fn();
  const dialog = new Dialog('note', { onClosed });
  dialog.open(byId('note-field'));
  expect(document.activeElement?.id).toBe('note-field');
  // `whenClosed` learns of class changes from a MutationObserver, which reports in a microtask.
  // Without this wait, opening and closing would arrive as one report that finds no `show`, and
  // `onClosed` would never run.
  await Promise.resolve();
  vi.advanceTimersByTime(500);
  ask();
  expect(isOpen('note')).toBe(false);
  await Promise.resolve();
  expect(onClosed).toHaveBeenCalledTimes(1);
});

describe('with typed text', () => {
  const field = (): HTMLInputElement => byId('note-field')!;
  // As in a browser, `beforeinput` comes while the field still holds its old value, and only then
  // does the value change.
  const type = (text: string): void => {
    field().dispatchEvent(new InputEvent('beforeinput', { bubbles: true }));
    field().value = text;
  };
  const press = async (id: string): Promise<void> => {
    byId(id)!.click();
    await vi.advanceTimersByTimeAsync(500);
  };
  const ask = async (reason: CloseReason): Promise<void> => {
    WAYS.find(([way]) => way === reason)![1]();
    await vi.advanceTimersByTimeAsync(500);
  };

  // The old text is set before the dialog opens, because opening forgets all earlier typing: 旧 is
  // what later input is measured against.
  beforeEach(async () => {
    field().value = '旧';
    new Dialog('note').open();
    await vi.advanceTimersByTimeAsync(500);
  });

  // These three never ask. They are ignored while text would be lost, and work again once the old
  // text is typed back, since then nothing differs.
  test.each<CloseReason>(['click', 'wheel', 'page'])('a dialog stays open, whatever %s happens', async (reason) => {
    type('新的');
    await ask(reason);
    expect(isOpen('note')).toBe(true);
    type('旧');
    await ask(reason);
    expect(isOpen('note')).toBe(false);
  });

  // Refusing keeps both the dialog and its text; agreeing forgets the typing and closes.
  test.each<CloseReason>(['escape', 'button'])('%s asks first, and only where something would be lost', async (way) => {
    type('新的');
    await ask(way);
    expect(byId('confirm-message')!.textContent).toBe('放弃刚才输入的内容？');
    await press('confirm-cancel');
    expect([isOpen('note'), field().value]).toEqual([true, '新的']);
    await ask(way);
    await press('confirm-ok');
    expect(isOpen('note')).toBe(false);

    // The field still holds 新的, but typing was forgotten, so the same gesture now closes the
    // dialog without a question.
    new Dialog('note').open();
    await ask(way);
    expect([isOpen('note'), isOpen('confirm-modal')]).toEqual([false, false]);
  });

  // `focusLater` wants a field outside the dialog. While text would be lost, the dialog stays and
  // the focus doesn't go there; afterwards the dialog closes and the field gets it.
  test('who means to type below it stays in it', async () => {
    const below = document.body.appendChild(el('input'));
    type('新的');
    focusLater(() => below);
    await vi.advanceTimersByTimeAsync(500);
    expect([isOpen('note'), document.activeElement === below]).toEqual([true, false]);
    type('旧');
    focusLater(() => below);
    await vi.advanceTimersByTimeAsync(500);
    expect([isOpen('note'), document.activeElement === below]).toEqual([false, true]);
  });

  // The typed text is still in the hidden field, yet it no longer counts as something to lose.
  test('a field that was put away holds nothing', async () => {
    type('新的');
    field().hidden = true;
    await ask('click');
    expect(isOpen('note')).toBe(false);
  });
});

// The question about losing the text appears over the prompt. It can't queue behind it like other
// questions, because the prompt's own answer depends on it.
test('the question for a text keeps what was typed, too', async () => {
  const answered = vi.fn();
  void showPrompt('新文件夹').then(answered);
  await vi.advanceTimersByTimeAsync(500);
  const field = byId<HTMLInputElement>('prompt-input')!;
  const pressEscape = async (more: KeyboardEventInit = {}): Promise<void> => {
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, ...more }));
    await vi.advanceTimersByTimeAsync(500);
  };
  field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true }));
  field.value = '读书';
  // While an input method is composing, Escape belongs to its candidates and mustn't reach the
  // dialog.
  await pressEscape({ isComposing: true });
  expect(isOpen('confirm-modal')).toBe(false);
  await pressEscape();
  byId('confirm-cancel')!.click();
  await vi.advanceTimersByTimeAsync(500);
  // Refusing to discard leaves the promise of `showPrompt` open; only the agreed loss below
  // answers it, with null.
  expect([isOpen('prompt-modal'), answered.mock.calls]).toEqual([true, []]);
  await pressEscape();
  byId('confirm-ok')!.click();
  await vi.advanceTimersByTimeAsync(500);
  expect([isOpen('prompt-modal'), answered.mock.calls]).toEqual([false, [[null]]]);
});

test('the second of two quick presses sends no text that nobody has read', async () => {
  const answered = vi.fn();
  void showPrompt('项目名称', '新项目').then(answered);
  // The first Enter falls within PRESS_MS of the question's appearance while the value is still
  // the suggested one, so it is dropped. `press` then lets 500 ms go by, and the second Enter
  // counts.
  await vi.advanceTimersByTimeAsync(100);
  const press = async (): Promise<void> => {
    byId('prompt-input')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
    await vi.advanceTimersByTimeAsync(500);
  };
  await press();
  expect(answered).not.toHaveBeenCalled();
  await press();
  expect(answered.mock.calls).toEqual([['新项目']]);
});

test('Ctrl+Enter in a long text presses the main button that is shown, but never picks a candidate', () => {
  const text = el('textarea');
  const pressed: string[] = [];
  const button = (name: string, hidden: boolean): HTMLElement => {
    const element = el('button', { class: 'btn-primary', hidden });
    element.addEventListener('click', () => pressed.push(name));
    return element;
  };
  // Reading `element` is enough to bind the key handler; the dialog needn't be open. The hidden
  // button comes first, so taking simply the first `.btn-primary` would press the wrong one.
  new Dialog('note').element.append(text, button('编辑', true), button('保存', false));
  const press = (target: HTMLElement, more: KeyboardEventInit): boolean =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more }));
  // None of these four may press: Enter alone, a composing input method, a key held down, and a
  // field of a single line.
  press(text, {});
  press(text, { ctrlKey: true, isComposing: true });
  press(text, { ctrlKey: true, repeat: true });
  press(byId('note-field')!, { ctrlKey: true });
  expect(pressed).toEqual([]);
  press(text, { ctrlKey: true });
  press(text, { metaKey: true });
  expect(pressed).toEqual(['保存', '保存']);
});

// Without its title element the question throws before it is shown. The queue goes on from the
// caught promise, so the caller sees the failure and the next question still gets its turn.
test('a question that fails keeps no later one from being asked', async () => {
  const title = byId('confirm-title')!;
  title.remove();
  await expect(showConfirm('删除吗？')).rejects.toThrow();
  byId('confirm-modal')!.append(title);
  const answer = showConfirm('删除吗？');
  await vi.advanceTimersByTimeAsync(1000);
  byId('confirm-ok')!.click();
  expect(await answer).toBe(true);
  // The queue of questions is shared by all tests here, so its pause after an answer runs out
  // before the next test begins.
  await vi.advanceTimersByTimeAsync(1000);
});

// Both questions use the same button. The red one comes first, so a class left over from it would
// show in the second round.
test('the yes of a question is red only where something is lost', async () => {
  for (const [ask, isRed] of [
    [showConfirm, true],
    [showQuestion, false],
  ] as const) {
    const answer = ask('确定吗？', '');
    await vi.advanceTimersByTimeAsync(1000);
    expect(byId('confirm-ok')!.classList.contains('btn-danger')).toBe(isRed);
    byId('confirm-ok')!.click();
    expect(await answer).toBe(true);
    await vi.advanceTimersByTimeAsync(1000);
  }
});
