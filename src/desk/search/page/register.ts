import { registerLater } from '../../../shell/modules/page/later';

export function registerSearch(): void {
  registerLater({
    name: '搜索',
    load: () => import('./search-dialog').then(({ registerSearchDialog }) => registerSearchDialog()),
  });
}
