import { byId, el } from '../../../base/dom/page/elements';
import { moveFocusByArrows } from '../../../base/dom/page/focus';
import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';
import { Router } from './router';
import { showToast } from './toast';

/** Places with a menu of their own, or with the system's. */
const ELSEWHERE = [
  ...['input', 'textarea', '[contenteditable="true"]', 'button', '.nav-item', '.sub-sidebar', '.top-navbar'],
  ...['.workmode-node', '.workmode-toolbar', '.workmode-canvas-viewport', '.wm-project-item', '.agent-file-tree'],
].join();

function checkForUpdates(): void {
  bridge?.ipc.send('check-for-updates');
  showToast(bridge ? '正在检查更新...' : '当前环境不支持自动更新');
}

const ENTRIES: readonly { label: string; act: () => void }[] = [
  { label: '刷新页面', act: () => location.reload() },
  { label: '打开设置', act: () => Router.navigateTo('settings') },
  { label: '检查更新', act: checkForUpdates },
];

/** The menu on blank places of the window. */
export function initGlobalContextMenu(): void {
  if (byId('global-ctx-menu')) return;
  const rows = ENTRIES.map(({ label, act }) => {
    const row = el('button', { class: 'menu-item', type: 'button', role: 'menuitem' }, label);
    row.addEventListener('click', () => {
      hide();
      act();
    });
    return row;
  });
  const menu = el('div', { id: 'global-ctx-menu', class: 'menu', role: 'menu', hidden: true }, ...rows);
  document.body.append(menu);
  moveFocusByArrows(menu);

  let openedFrom: HTMLElement | null = null;
  const hide = (): void => {
    if (menu.contains(document.activeElement)) openedFrom?.focus({ preventScroll: true });
    menu.hidden = true;
  };
  document.addEventListener('contextmenu', (event) => {
    if ((event.target as Element).closest(ELSEWHERE)) return;
    event.preventDefault();
    if (menu.hidden) openedFrom = document.activeElement as HTMLElement | null;
    menu.hidden = false;
    const { clientX, clientY } = event;
    const { offsetWidth: width, offsetHeight: height } = menu;
    menu.style.left = `${clientX + width > innerWidth ? clientX - width : clientX}px`;
    menu.style.top = `${clientY + height > innerHeight ? clientY - height : clientY}px`;
    rows[0]?.focus({ preventScroll: true });
  });
  // A right click elsewhere opens another menu.
  document.addEventListener('pointerdown', ({ target }) => !menu.contains(target as Node) && hide());
  document.addEventListener('keydown', (event) => event.key === 'Escape' && hide());
}

publish('initGlobalContextMenu', initGlobalContextMenu);
