/*
 * Types the dialog's opener for callers that reach it through `modules`.
 */
import type { openSearch } from './search-dialog';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    openSearch: typeof openSearch;
  }
}
