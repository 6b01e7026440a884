import { keepAddressesPlain } from '../../../base/dom/page/fields';
import { readFieldsWhenLeft } from '../../../base/dom/page/read-fields';
import { initGlobalContextMenu } from './context-menu';
import { watchCovered } from './covered';
import { trapFocus } from './focus-trap';
import { tellCutPastes } from './long-paste';
import { Motion } from './motion/motion';
import { closeOnHistorySteps, closeOnOutsideEvents } from './outside';
import { watchPresses } from './presses';
import { listenForShortcuts } from './shortcuts';
import { followWindow } from './window-seen';

/** What holds on every page: how layers close, where the keyboard goes, and the menu of blank places. */
export function registerFrame(): void {
  watchPresses();
  closeOnOutsideEvents();
  closeOnHistorySteps();
  keepAddressesPlain();
  readFieldsWhenLeft();
  tellCutPastes();
  trapFocus();
  watchCovered();
  followWindow();
  // What they open reads the data.
  document.addEventListener('store-ready', listenForShortcuts, { once: true });
  document.addEventListener('store-ready', initGlobalContextMenu, { once: true });
  // Its measures take a moment that the start can do without.
  document.addEventListener('store-ready', () => requestAnimationFrame(Motion.bgmIcon.init), { once: true });
}
