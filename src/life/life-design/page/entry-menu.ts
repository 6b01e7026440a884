import { Dialog } from '../../../shell/ui/page/dialog';

const menu = new Dialog('ld-entry-menu');

/** What somebody can do who comes back to a finished round. */
export const showEntryMenu = (): void => menu.open();

export const closeEntryMenu = (): void => menu.close();
