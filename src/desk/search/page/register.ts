import { byId, onClick } from '../../../base/dom/page/elements';
import { bring, registerLater } from '../../../shell/modules/page/later';
import { modules } from '../../../shell/modules/page/modules';
import { watchPopup } from '../../../shell/ui/page/popups';
import { registerShortcut } from '../../../shell/ui/page/shortcuts';

const SCRIPT = '搜索';

/** While its script is on the way, Escape takes the search back, and closes nothing that lies below. */
async function open(): Promise<void> {
  let isWanted = true;
  const end = watchPopup(byId('search-modal')!, () => {
    isWanted = false;
    end();
  });
  await bring(SCRIPT);
  end();
  if (isWanted) modules.openSearch?.();
}

export function registerSearch(): void {
  registerLater({
    name: SCRIPT,
    load: () => import('./search-dialog').then(({ registerSearchDialog }) => registerSearchDialog()),
    entries: ['openSearch'],
  });
  onClick('navbar-search-btn', open);
  registerShortcut({ key: 'k', typing: true, act: open });
}
