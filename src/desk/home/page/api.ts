import type { scrollToCenter } from '../../../base/dom/page/scroll';
import type { letterClosed } from './changelog';
import type { updateWelcomeData } from './home';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    updateWelcomeData: typeof updateWelcomeData;
    /** Another name of the same. */
    updateWelcomePage: typeof updateWelcomeData;
    letterClosed: typeof letterClosed;
    scrollToCenterSmooth: typeof scrollToCenter;
    openHelp(section?: string): void;
    helpData: {
      sections: { id: string; title: string }[];
      content: Record<string, string>;
      getSearchText(id: string): string;
      getSectionTitle(id: string): string;
    }; // read only
  }
}
