import { setText } from '../../../base/dom/page/elements';
import { Dialog } from '../../../shell/ui/page/dialog';

export const entryMenu = new Dialog('ld-entry-menu');

/** What somebody can do who comes back and has a finished blueprint, or a finished round. */
export function openEntryMenu(isRoundOver: boolean): void {
  setText('ld-menu-note', isRoundOver ? '这一轮设计已经完结，接下来想——' : '这一轮设计还在路上，接下来想——');
  entryMenu.open();
}
