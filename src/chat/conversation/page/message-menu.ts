import { byId, el, svg } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { type Modules, modules } from '../../../shell/modules/page/modules';
import { placeMenu } from '../../../shell/ui/page/item-menu';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { copyMessage, remindFromMessage, stickyFromMessage } from './message-actions';
import { enterMultiSelect, isSelecting } from './multi-select';
import { addAIQuote } from './quotes';
import { findMessage } from './transcript';
import { deleteMessages } from './transcript-view';

interface Entry {
  label: string;
  icon: string;
  act: (id: string, content: string) => void;
  /** Entries that need a feature are there with it. */
  needs?: keyof Modules;
}

const ENTRIES: readonly Entry[] = [
  { label: '引用', icon: '#i-quote', act: (_id, content) => addAIQuote(content) },
  { label: '复制', icon: '#i-copy', act: (_id, content) => void copyMessage(content) },
  { label: '删除', icon: '#i-trash-2', act: (id) => deleteMessages(new Set([id])) },
  {
    label: '添加为便利贴',
    icon: '#i-sticky-note',
    act: (_id, content) => stickyFromMessage(content),
    needs: 'addStickyNote',
  },
  { label: '多选', icon: '#i-list-checks', act: enterMultiSelect },
  { label: '提醒', icon: '#i-bell', act: (_id, content) => remindFromMessage(content), needs: 'addTask' },
];

let message: HTMLElement | null = null;

function createMenu(): HTMLElement {
  const menu = el('div', { id: 'ai-ctx-menu', class: 'ai-ctx-menu', role: 'menu', hidden: true });
  for (const { label, icon, act, needs } of ENTRIES) {
    if (needs && !modules[needs]) continue;
    const entry = el(
      'button',
      { class: 'ai-ctx-item', type: 'button', role: 'menuitem' },
      svg('svg', { class: 'icon' }, svg('use', { href: icon })),
      label,
    );
    entry.addEventListener('click', () => {
      const id = message?.dataset.id ?? '';
      hideContextMenu();
      act(id, findMessage(id)?.content ?? '');
    });
    menu.append(entry);
  }
  moveFocusByArrows(menu);
  menu.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' && event.key !== 'Tab') return;
    event.preventDefault();
    event.stopPropagation();
    hideContextMenu();
  });
  // At the top level nothing clips it.
  return document.body.appendChild(menu);
}

function showContextMenu(event: MouseEvent): void {
  const target = (event.target as Element).closest<HTMLElement>('.ai-message[data-id]');
  if (!target) return;
  event.preventDefault();
  event.stopPropagation();
  if (isSelecting()) return;
  message = target;
  const menu = byId('ai-ctx-menu') ?? createMenu();
  menu.hidden = false;
  menu.classList.add('ai-ctx-show');
  placeMenu(menu, event.clientX, event.clientY);
  if (!Motion.reduce)
    menu.animate([{ opacity: 0, transform: 'translateY(6px)' }, {}], { duration: 140, easing: 'ease-out' });
  menu.querySelector<HTMLElement>('button')?.focus();
}

export function hideContextMenu(): void {
  const menu = byId('ai-ctx-menu');
  if (!menu || menu.hidden) return;
  menu.hidden = true;
  menu.classList.remove('ai-ctx-show');
  message?.focus({ preventScroll: true });
  message = null;
}

/** Also by the menu key on a message that has the focus. */
export function initMessageMenu(list: HTMLElement): void {
  list.addEventListener('contextmenu', showContextMenu);
}
