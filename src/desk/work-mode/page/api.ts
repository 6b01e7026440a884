/*
 * Adds `WM` to the type of the page's modules; nothing runs.
 */
import type { WM } from './wm';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    WM: typeof WM;
  }
}
