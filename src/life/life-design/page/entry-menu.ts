import { Dialog } from '../../../shell/ui/page/dialog';

/** What somebody can do who comes back to a finished round. */
export const entryMenu = new Dialog('ld-entry-menu');
