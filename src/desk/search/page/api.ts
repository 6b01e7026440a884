import type { navigateToSearchResult } from './open-hit';
import type { closeSearch, openSearch } from './search-dialog';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    openSearch: typeof openSearch;
    closeSearch: typeof closeSearch;
    navigateToSearchResult: typeof navigateToSearchResult;
  }
}
