import { type Modules, modules } from '../../../shell/modules/page/modules';
import { type MenuEntry, showItemMenu } from '../../../shell/ui/page/item-menu';
import { copyMessage, remindFromMessage, stickyFromMessage } from './message-actions';
import { enterMultiSelect, isSelecting } from './multi-select';
import { addAIQuote } from './quotes';
import { findMessage } from './transcript';
import { deleteMessages } from './transcript-view';

interface Entry extends Pick<MenuEntry, 'label' | 'icon'> {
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

function showMessageMenu(event: MouseEvent): void {
  const id = (event.target as Element).closest<HTMLElement>('.ai-message[data-id]')?.dataset.id;
  if (!id) return;
  if (isSelecting()) {
    event.preventDefault();
    event.stopPropagation();
    return;
  }
  const offered = ENTRIES.filter(({ needs }) => !needs || modules[needs]);
  const entries = offered.map((entry) => ({ ...entry, act: () => entry.act(id, findMessage(id)?.content ?? '') }));
  showItemMenu(event, entries, 'ai-ctx-menu');
}

/** Also by the menu key on a message that has the focus. */
export function initMessageMenu(list: HTMLElement): void {
  list.addEventListener('contextmenu', showMessageMenu);
}
