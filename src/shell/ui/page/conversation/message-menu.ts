import { type MenuRow, showItemMenu } from '../item-menu';
import { isOnSelection } from '../selected-text';

/**
 * The menu on the stored messages of a list, by a right click or the menu key. `entriesOf` gives nothing for a message
 * without a menu, or while there is none.
 */
export function initMessageMenu(
  list: HTMLElement,
  id: string,
  entriesOf: (message: HTMLElement) => readonly MenuRow[],
): void {
  list.addEventListener('contextmenu', (event) => {
    const message = (event.target as Element).closest<HTMLElement>('.ai-message[data-id]');
    if (!message || isOnSelection(event)) return;
    const entries = entriesOf(message);
    if (entries.length > 0) return showItemMenu(event, entries, id);
    event.preventDefault();
    event.stopPropagation();
  });
}
