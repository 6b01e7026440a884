/*
 * Merges the home page's entries into the shared `Modules` interface. The imports are types only,
 * so this loads nothing; the values have to be published separately.
 */
import type { scrollToCenter } from '../../../base/dom/page/scroll';
import type { helpData } from './help/help';
import type { openHelp } from './help/help-dialog';
import type { updateWelcomeData } from './home';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    updateWelcomeData: typeof updateWelcomeData;
    /** Another name of the same. */
    updateWelcomePage: typeof updateWelcomeData;
    /**
     * The published name differs from the function's own.
     */
    scrollToCenterSmooth: typeof scrollToCenter;
    /** Without a section, the first. */
    openHelp: typeof openHelp;
    helpData: typeof helpData;
  }
}
