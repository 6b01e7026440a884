import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { clearAbove } from '../../../shell/ui/page/outside';
import { registerShortcut } from '../../../shell/ui/page/shortcuts';

export function registerSearch(): void {
  registerLater({
    name: '搜索',
    load: async () => {
      // These lists come after the others. One that can't be read keeps nobody from searching the rest.
      await Promise.allSettled([Store.read('stickynotes'), Store.read('trash')]);
      const { registerSearchDialog } = await import('./search-dialog');
      registerSearchDialog();
    },
    opens: ['openSearch'],
    // It is searched, too.
    after: ['帮助'],
  });
  const open = (): void => modules.openSearch?.();
  onClick('navbar-search-btn', open);
  registerShortcut({ key: 'k', typing: true, act: async () => (await clearAbove('above-modal')) && open() });
}
