import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { Dispose } from '../../../base/data/shared/disposers';
import { el } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { Motion } from './motion/motion';
import { watchPopup } from './popups';

/** px between a menu and the window's edge, and between a menu and its opener. */
const EDGE = 4;

export interface MenuEntry {
  label: string;
  /** Such as "#i-pencil". */
  icon?: string;
  title?: string;
  danger?: boolean;
  /** There, but not now; `title` says why. */
  disabled?: boolean;
  /** Of several that exclude each other, the one that holds now. */
  checked?: boolean;
  /** The menu stays open after it. */
  stays?: boolean;
  act: () => void;
}

/** Opens a list of its own. */
interface MenuBranch {
  label: string;
  icon?: string;
  entries: readonly MenuRow[];
}

/** A row of colours. The menu stays open after a choice. */
interface MenuSwatches {
  title: string;
  swatches: readonly { label: string; fill: string; border: string; checked: boolean; act: () => void }[];
}

export type MenuRow = MenuEntry | MenuBranch | MenuSwatches | 'line';

let menu: HTMLElement | undefined;
let rows: () => readonly MenuRow[] = () => [];
let opener: HTMLElement | null = null;
let openedFrom: HTMLElement | null = null;
let forget: Dispose | undefined;

export function hideItemMenu(): void {
  if (!menu || menu.hidden) return;
  forget?.();
  const hadFocus = menu.contains(document.activeElement);
  menu.hidden = true;
  if (hadFocus) openedFrom?.focus({ preventScroll: true });
}

function onKey(event: KeyboardEvent): void {
  const entry = event.target as HTMLElement;
  const leave = event.key === 'Escape' || event.key === 'Tab';
  if (event.key === 'ArrowRight') entry.nextElementSibling?.querySelector('button')?.focus();
  else if (event.key === 'ArrowLeft') entry.closest('.menu-branch')?.querySelector('button')?.focus();
  else if (!leave) return;
  event.preventDefault();
  event.stopPropagation();
  if (leave) hideItemMenu();
}

function createMenu(): HTMLElement {
  const element = el('div', { class: 'menu', role: 'menu', hidden: true });
  moveFocusByArrows(element);
  element.addEventListener('keydown', onKey);
  // The keys go on from the entry under the pointer. A list beside another entry closes with its focus.
  element.addEventListener('pointerover', ({ target }) =>
    (target as Element).closest('button')?.focus({ preventScroll: true }),
  );
  return document.body.appendChild(element);
}

function draw(): void {
  render(rows().map(row), menu!);
}

function choose(act: () => void, stays = false): void {
  if (!stays) hideItemMenu();
  act();
  if (stays) draw();
}

function row(content: MenuRow): TemplateResult {
  if (content === 'line') return html`<hr />`;
  if ('swatches' in content) return swatchRow(content);
  if ('entries' in content) return branch(content);
  const { label, icon, title = nothing, danger, disabled = false, checked, stays, act } = content;
  return html`<button
    class="menu-item ${danger ? 'danger' : ''}"
    type="button"
    role=${checked === undefined ? 'menuitem' : 'menuitemradio'}
    aria-checked=${checked ?? nothing}
    title=${title}
    ?disabled=${disabled}
    @click=${() => choose(act, stays)}
  >
    ${picture(icon)}<span>${label}</span>
  </button>`;
}

const picture = (icon: string | undefined): TemplateResult | typeof nothing =>
  icon ? html`<svg class="icon"><use href=${icon}></use></svg>` : nothing;

const swatchRow = ({ title, swatches }: MenuSwatches): TemplateResult =>
  html`<div class="menu-swatches" role="group" title=${title} aria-label=${title}>
    ${swatches.map(
      ({ label, fill, border, checked, act }) =>
        html`<button
          class="menu-swatch"
          type="button"
          role="menuitemradio"
          aria-checked=${checked}
          title=${label}
          aria-label=${label}
          style="--fill: ${fill}; --border: ${border}"
          @click=${() => choose(act, true)}
        ></button>`,
    )}
  </div>`;

function branch({ label, icon, entries }: MenuBranch): TemplateResult {
  const place = ({ currentTarget }: Event): void => {
    const [button, list] = [...(currentTarget as HTMLElement).children] as [HTMLElement, HTMLElement];
    const { left, right, top } = button.getBoundingClientRect();
    const fits = right + list.offsetWidth <= innerWidth - EDGE;
    placeAt(list, fits ? right : left - list.offsetWidth, top);
  };
  return html`<div class="menu-branch" @focusin=${place}>
    <button class="menu-item" type="button" role="menuitem" aria-haspopup="menu">
      ${picture(icon)}<span>${label}</span>
    </button>
    <div class="menu" role="menu">${entries.map(row)}</div>
  </div>`;
}

/** As near to that place as the window allows. */
function placeAt(list: HTMLElement, x: number, y: number): void {
  const within = (place: number, size: number, room: number): string =>
    `${Math.max(EDGE, Math.min(place, room - size - EDGE))}px`;
  list.style.left = within(x, list.offsetWidth, innerWidth);
  list.style.top = within(y, list.offsetHeight, innerHeight);
}

/** Puts a corner of a shown menu at that point: the upper left one, where the window has room for the menu. */
function placeMenu(element: HTMLElement, x: number, y: number): void {
  const { offsetWidth: width, offsetHeight: height } = element;
  placeAt(element, x + width > innerWidth ? x - width : x, y + height > innerHeight ? y - height : y);
}

/** Under its button, else above it. */
function placeAtOpener(element: HTMLElement, button: HTMLElement): void {
  const { left, right, top, bottom } = button.getBoundingClientRect();
  const fitsBelow = bottom + element.offsetHeight <= innerHeight - 2 * EDGE;
  const fitsRight = left + element.offsetWidth <= innerWidth - EDGE;
  const x = fitsRight ? left : right - element.offsetWidth;
  placeAt(element, x, fitsBelow ? bottom + EDGE : top - element.offsetHeight - EDGE);
}

/**
 * The menu of a thing on a page. It opens at the pointer of a `contextmenu` event, which the menu key sends, too, or at
 * a button, which also closes it. Rows given as a function are asked again after an entry that leaves the menu open.
 */
export function showItemMenu(
  at: MouseEvent | HTMLElement,
  content: readonly MenuRow[] | (() => readonly MenuRow[]),
  id = 'item-menu',
): void {
  const button = at instanceof HTMLElement ? at : null;
  const isSecondPress = button !== null && button === opener && menu?.hidden === false;
  hideItemMenu();
  if (isSecondPress) return;
  openedFrom = document.activeElement as HTMLElement | null;
  opener = button;
  rows = typeof content === 'function' ? content : () => content;
  menu ??= createMenu();
  menu.id = id;
  draw();
  menu.hidden = false;
  if (at instanceof MouseEvent) {
    at.preventDefault();
    at.stopPropagation();
    placeMenu(menu, at.clientX, at.clientY);
  } else placeAtOpener(menu, at);
  if (!Motion.reduce) menu.animate([{ opacity: 0 }, {}], { duration: 140, easing: 'ease-out' });
  menu.querySelector('button')?.focus();
  forget = watchPopup(menu, hideItemMenu, opener);
}
