import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules } from '../../../shell/modules/page/modules';
import { clearAbove } from '../../../shell/ui/page/outside';
import { registerShortcut } from '../../../shell/ui/page/shortcuts';

export function registerSearch(): void {
  registerLater({
    name: '搜索',
    load: () => import('./search-dialog').then(({ registerSearchDialog }) => registerSearchDialog()),
    opens: ['openSearch'],
  });
  const open = (): void => modules.openSearch?.();
  onClick('navbar-search-btn', open);
  registerShortcut({ key: 'k', typing: true, act: async () => (await clearAbove('above-modal')) && open() });
}
