import { byId, el, svg } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { Motion } from './motion/motion';

const EDGE = 4;

export interface MenuEntry {
  label: string;
  icon: string;
  danger?: boolean;
  act: () => void;
}

let openedFrom: HTMLElement | null = null;

function hide(menu: HTMLElement): void {
  if (menu.hidden) return;
  menu.hidden = true;
  openedFrom?.focus({ preventScroll: true });
  openedFrom = null;
}

function createMenu(): HTMLElement {
  const menu = el('div', { id: 'item-menu', class: 'menu', role: 'menu', hidden: true });
  moveFocusByArrows(menu);
  menu.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' && event.key !== 'Tab') return;
    event.preventDefault();
    event.stopPropagation();
    hide(menu);
  });
  for (const event of ['pointerdown', 'wheel'] as const)
    document.addEventListener(event, ({ target }) => !menu.contains(target as Node) && hide(menu), { passive: true });
  return document.body.appendChild(menu);
}

function row(menu: HTMLElement, { label, icon, danger, act }: MenuEntry): HTMLElement {
  const attributes = { class: danger ? 'menu-item danger' : 'menu-item', type: 'button', role: 'menuitem' };
  const button = el('button', attributes, svg('svg', { class: 'icon' }, svg('use', { href: icon })), label);
  button.addEventListener('click', () => {
    hide(menu);
    act();
  });
  return button;
}

/** Puts a shown menu below the pointer, else above it, and never outside the window. */
export function placeMenu(menu: HTMLElement, x: number, y: number): void {
  const { offsetWidth: width, offsetHeight: height } = menu;
  const below = y + EDGE;
  const top = below + height > innerHeight - EDGE ? y - height - EDGE : below;
  menu.style.left = `${Math.max(EDGE, Math.min(x, innerWidth - width - EDGE))}px`;
  menu.style.top = `${Math.max(EDGE, top)}px`;
}

/** The context menu of a thing on a page, for its `contextmenu` event; the menu key opens it, too. */
export function showItemMenu(event: MouseEvent, entries: readonly MenuEntry[]): void {
  event.preventDefault();
  event.stopPropagation();
  const menu = byId('item-menu') ?? createMenu();
  openedFrom = document.activeElement as HTMLElement | null;
  menu.replaceChildren(...entries.map((entry) => row(menu, entry)));
  menu.hidden = false;
  placeMenu(menu, event.clientX, event.clientY);
  if (!Motion.reduce)
    menu.animate([{ opacity: 0, transform: 'translateY(6px)' }, {}], { duration: 140, easing: 'ease-out' });
  menu.querySelector('button')?.focus();
}
