// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { byId, el } from '../../../base/dom/page/elements';
import { hideItemMenu, type MenuRow, showItemMenu } from './item-menu';
import { Motion } from './motion/motion';
import { closePopupsOutside } from './popups';

// The expectations below read the menu right after a click or key, without waiting for an
// animation.
Motion.forceReduce = true;
afterEach(hideItemMenu);

const menu = (): HTMLElement => byId('item-menu')!;
/**
 * A title goes before the text, so swatches can be found by their label, too.
 */
const entry = (label: string): HTMLElement =>
  [...menu().querySelectorAll('button')].find((button) => (button.title || button.textContent?.trim()) === label)!;
/**
 * Goes to whatever has the focus and bubbles, so a listener further up gets it as well.
 */
const press = (key: string): unknown =>
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));

test('an entry closes the menu before it acts; one that stays shows how things stand then', () => {
  let color = 'red';
  // The expectation runs inside the action: that the menu is hidden afterwards wouldn't show which
  // came first.
  const rename = vi.fn(() => expect(menu().hidden).toBe(true));
  const swatch = (label: string) => ({
    label,
    fill: label,
    border: label,
    checked: color === label,
    act: () => {
      color = label;
    },
  });
  // A function, not a list: `checked` is worked out anew at each call, so the rows can follow
  // `color` after a click.
  const rows = (): MenuRow[] => [
    { label: '重命名', act: rename },
    'line',
    { title: '颜色', swatches: ['red', 'blue'].map(swatch) },
    { label: '蓝', checked: color === 'blue', stays: true, act: () => swatch('blue').act() },
  ];
  const opener = document.body.appendChild(el('button'));
  opener.focus();
  showItemMenu(opener, rows);
  entry('blue').click();
  expect(menu().hidden).toBe(false);
  // Where the DOM has no `ariaChecked` property, the attribute answers.
  expect(
    ['red', 'blue', '蓝'].map((label) => entry(label).ariaChecked ?? entry(label).getAttribute('aria-checked')),
  ).toEqual(['false', 'true', 'true']);
  entry('重命名').click();
  expect(rename).toHaveBeenCalledTimes(1);
  expect(document.activeElement).toBe(opener);
});

test('its button closes it again, and a press elsewhere does, too', () => {
  const opener = document.body.appendChild(el('button'));
  const rows = [{ label: '删除', act: () => {} }];
  showItemMenu(opener, rows);
  // A press on the opener must leave the menu open. If it closed it, the `showItemMenu` that
  // follows would open it again instead of closing it.
  closePopupsOutside([opener, document.body]);
  expect(menu().hidden).toBe(false);
  showItemMenu(opener, rows);
  expect(menu().hidden).toBe(true);
  showItemMenu(opener, rows);
  closePopupsOutside([document.body]);
  expect(menu().hidden).toBe(true);
});

test('the keys walk through a list and into the one beside it', () => {
  const act = vi.fn();
  const folders = ['读书', '工作'].map((label) => ({ label, act: () => act(label) }));
  const rows = [
    { label: '移到', entries: folders },
    { label: '归档', act: () => act('归档') },
  ];
  showItemMenu(document.body, rows);
  // The first entry has the focus from the start, so one step down is 归档 and the next wraps round
  // to 移到. Up from 读书 wraps to 工作; entering the list again begins at its first entry, not at the
  // one that was left.
  const walked = ['ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowUp', 'ArrowLeft', 'ArrowRight'].map((key) => {
    press(key);
    return document.activeElement!.textContent!.trim();
  });
  expect(walked).toEqual(['归档', '移到', '读书', '工作', '移到', '读书']);
  (document.activeElement as HTMLElement).click();
  expect(act.mock.calls).toEqual([['读书']]);
  expect(menu().hidden).toBe(true);
});
