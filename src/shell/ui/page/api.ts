/*
 * Ties the page's UI helpers to two shared types by declaration merging: layer elements gain
 * animation state, and `Modules` gains the signatures of the helpers. Types are taken from the
 * implementations with `typeof`, so a changed signature reaches users of `Modules` without an edit
 * here. Everything is type-only and disappears when compiled, so importing from here loads none of
 * these helpers.
 */
import type * as contextMenu from './context-menu';
import type * as dialog from './dialog';
import type * as dialogs from './dialogs';
import type { ImageUtils } from './images';
import type * as markdown from './markdown';
import type { Motion } from './motion/motion';
import type * as navPill from './nav-pill';
import type * as pages from './pages';
import type * as popups from './popups';
import type * as router from './router';
import type { BgmModule } from './sound/bgm';
import type { Sfx } from './sound/sfx';
import type * as text from './text';
import type * as toast from './toast';
import type * as typewriter from './typewriter';

export type { Route } from './pages';

export type ToastType = 'success' | 'error' | 'info' | 'warning';

declare global {
  interface HTMLElement {
    /** The animation that opens or closes this layer. Whoever shows it in another way stops it first. */
    _motionTl?: { kill(): unknown };
    /** Its exit runs. */
    _motionClosing?: boolean;
  }
}

declare module '../../modules/page/modules' {
  // `Pick` works only where the published name equals the export's name; renaming such an export
  // breaks compilation here.
  interface Modules
    extends Pick<typeof pages, 'registerPage'>,
      Pick<typeof router, 'Router' | 'initRouter'>,
      Pick<typeof navPill, 'syncNavPill'>,
      Pick<typeof toast, 'showToast'>,
      Pick<typeof dialogs, 'showConfirm' | 'showAlert' | 'showPrompt'>,
      Pick<typeof popups, 'popupAt'>,
      Pick<typeof contextMenu, 'initGlobalContextMenu'>,
      Pick<typeof markdown, 'safeMarkdownRender'>,
      Pick<typeof text, 'escapeHtmlText'>,
      Pick<typeof typewriter, 'getWelcomePhrases' | 'startWelcomeTypewriter' | 'stopWelcomeTypewriter'> {
    /**
     * Published under another name than the export's, so `Pick` can't supply it.
     */
    _animOpen: typeof dialog.animOpen;
    _animClose: typeof dialog.animClose;
    _setModalJustOpened: typeof dialog.setModalJustOpened;
    ImageUtils: typeof ImageUtils;
    Motion: typeof Motion;
    Sfx: typeof Sfx;
    BgmModule: typeof BgmModule;
  }
}
