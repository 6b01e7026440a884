// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { type CloseReason, Dialog } from './dialog';
import { Motion } from './motion/motion';
import { closeOnOutsideEvents, closeTopLayer, dismissAll } from './outside';

Motion.forceReduce = true;
closeOnOutsideEvents();
document.documentElement.style.setProperty('--layer-modal', '9');

const isOpen = (id: string): boolean => byId(id)!.classList.contains('show');

function turnWheelBeside(id: string): void {
  byId(id)!.dispatchEvent(new WheelEvent('wheel', { bubbles: true, composed: true }));
}

beforeEach(() => {
  vi.useFakeTimers();
  const modal = (id: string): HTMLElement =>
    el(
      'div',
      { id, class: 'modal' },
      el('div', { class: 'modal-content' }, el('input', { id: `${id}-field` }), el('button', { 'data-close': true })),
    );
  document.body.replaceChildren(modal('note'), modal('plain'));
});

const WAYS: [CloseReason, () => void][] = [
  ['button', () => byId('note')!.querySelector('button')!.click()],
  [
    'click',
    () => {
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
  vi.runAllTimers();
  ask();
  expect(close.mock.calls).toEqual([[reason]]);
  expect(isOpen('note')).toBe(true);
});

test.each(WAYS)('without a close of its own it closes by %s, and says so once', async (_reason, ask) => {
  const onClosed = vi.fn();
  const dialog = new Dialog('note', { onClosed });
  dialog.open(byId('note-field'));
  expect(document.activeElement?.id).toBe('note-field');
  await Promise.resolve();
  vi.runAllTimers();
  ask();
  expect(isOpen('note')).toBe(false);
  await Promise.resolve();
  expect(onClosed).toHaveBeenCalledTimes(1);
});

test('a wheel turn beside a form leaves typed text alone, until that is saved', () => {
  const dialog = new Dialog('plain');
  const field = byId<HTMLInputElement>('plain-field')!;
  field.value = '旧';
  dialog.open();
  const type = (text: string): void => {
    field.dispatchEvent(new InputEvent('beforeinput', { bubbles: true }));
    field.value = text;
  };
  type('新的');
  turnWheelBeside('plain');
  expect(isOpen('plain')).toBe(true);
  type('');
  turnWheelBeside('plain');
  expect(isOpen('plain')).toBe(false);
  field.value = '别的';
  dialog.open();
  turnWheelBeside('plain');
  expect(isOpen('plain')).toBe(false);
});

test('Ctrl+Enter in a long text presses the main button that is shown, but never picks a candidate', () => {
  const text = el('textarea');
  const pressed: string[] = [];
  const button = (name: string, hidden: boolean): HTMLElement => {
    const element = el('button', { class: 'btn-primary', hidden });
    element.addEventListener('click', () => pressed.push(name));
    return element;
  };
  new Dialog('note').element.append(text, button('编辑', true), button('保存', false));
  const press = (target: HTMLElement, more: KeyboardEventInit): boolean =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...more }));
  press(text, {});
  press(text, { ctrlKey: true, isComposing: true });
  press(text, { ctrlKey: true, repeat: true });
  press(byId('note-field')!, { ctrlKey: true });
  expect(pressed).toEqual([]);
  press(text, { ctrlKey: true });
  press(text, { metaKey: true });
  expect(pressed).toEqual(['保存', '保存']);
});
