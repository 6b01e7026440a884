/*
 * Connects the menu of a single message and the bar for several messages with the actions behind
 * them. `initMessageActions` creates one `MessageChoice` that the menu and the bar's buttons
 * share, and keeps it in `choice` so that `endChoice` can end it from elsewhere. Deleting one
 * message happens at once and offers a way back, while deleting several asks first.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { type Modules, modules } from '../../../shell/modules/page/modules';
import { MessageChoice } from '../../../shell/ui/page/conversation/message-choice';
import { initMessageMenu } from '../../../shell/ui/page/conversation/message-menu';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import type { MenuEntry } from '../../../shell/ui/page/item-menu';
import { showToast } from '../../../shell/ui/page/toast';
import { composer, quotes } from './input-box';
import { copyMessage, exportAsSticky, remindFromMessage, stickyFromMessage } from './message-actions';
import { deleteMessages } from './message-list';
import { findMessage, getChatHistory, wayBackOf } from './transcript';

/** So long a deleted message can be had back. */
const UNDO_MS = 12_000;

interface Entry extends Pick<MenuEntry, 'label' | 'icon'> {
  act: (id: string, content: string) => void;
  /** Entries that need a feature are there with it. */
  needs?: keyof Modules;
}

let choice: MessageChoice | undefined;

/**
 * Also false before `initMessageActions` has run.
 */
export const endChoice = (): boolean => choice?.end() ?? false;

/** What can be done with one message, and with several. */
export function initMessageActions(list: HTMLElement): void {
  const several = new MessageChoice(list, {
    bar: byId('ai-selection-bar')!,
    onCount: (count) => setText('ai-selection-count', `已选 ${count} 条`),
    // Taken from the stored conversation, not from the page: messages not drawn yet are included,
    // those of the archive aren't.
    all: () => getChatHistory().map(({ id }) => id),
  });
  const entries: readonly Entry[] = [
    { label: '引用', icon: '#i-quote', act: (_id, content) => quotes.quote(content) },
    { label: '复制', icon: '#i-copy', act: (_id, content) => void copyMessage(content) },
    {
      label: '删除',
      icon: '#i-trash-2',
      act(id) {
        // Must be fetched before the deletion, while the message can still be found.
        const putBack = wayBackOf(id);
        deleteMessages(new Set([id]));
        // The keys went with the message.
        composer.box.focus({ preventScroll: true });
        showToast('消息已删除', 'info', UNDO_MS, { label: '撤销', act: putBack });
      },
    },
    {
      label: '添加为便利贴',
      icon: '#i-sticky-note',
      act: (_id, content) => stickyFromMessage(content),
      needs: 'addStickyNote',
    },
    { label: '多选', icon: '#i-list-checks', act: (id) => several.begin(id) },
    { label: '提醒', icon: '#i-bell', act: (_id, content) => remindFromMessage(content), needs: 'addTask' },
  ];
  initMessageMenu(list, 'ai-ctx-menu', ({ dataset: { id = '' } }) => {
    // While several are being chosen, a single message offers no entries.
    if (several.isOn) return [];
    // Looked up at each call, so an entry appears once its feature has been registered.
    const offered = entries.filter(({ needs }) => !needs || modules[needs]);
    // The content is read when the entry is chosen, not when the menu is built; a message that is
    // gone by then gives an empty text.
    return offered.map((entry) => ({ ...entry, act: () => entry.act(id, findMessage(id)?.content ?? '') }));
  });
  bindChoiceBar(several);
  choice = several;
}

function bindChoiceBar(choice: MessageChoice): void {
  // Set once, unlike the menu's entries: `addStickyNote` must be registered before this runs for
  // the button to show.
  byId('ai-export-selected')!.hidden = !modules.addStickyNote;
  onClick('ai-select-all', () => choice.toggleAll());
  onClick('ai-exit-selection', () => choice.end());
  onClick('ai-delete-selected', async () => {
    // A copy, so what is deleted is what the question counted, even if the choice changes
    // meanwhile.
    const ids = new Set(choice.ids);
    if (ids.size === 0 || !(await showConfirm(`确定删除选中的 ${ids.size} 条消息吗？`, '删除消息'))) return;
    deleteMessages(ids);
    choice.end();
  });
  onClick('ai-export-selected', () => {
    // Ids without a message drop out; if none remain, the choice stays on.
    const messages = choice.ids.map(findMessage).filter((message) => message !== undefined);
    if (messages.length === 0) return;
    exportAsSticky(messages);
    choice.end();
  });
}
