import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';
import { showItemMenu } from './item-menu';
import { Router } from './router';
import { isOnSelection } from './selected-text';
import { showToast } from './toast';

/** Places with the system's menu. */
const ELSEWHERE = 'input, textarea, [contenteditable="true"], button, .nav-item, .sub-sidebar, .top-navbar';

function checkForUpdates(): void {
  bridge?.ipc.send('check-for-updates');
  showToast(bridge ? '正在检查更新...' : '当前环境不支持自动更新');
}

const ENTRIES = [
  { label: '刷新页面', act: () => location.reload() },
  { label: '打开设置', act: () => Router.navigateTo('settings') },
  { label: '检查更新', act: checkForUpdates },
];

/** The menu on blank places of the window. What has a menu of its own takes the default away. */
export function initGlobalContextMenu(): void {
  document.addEventListener('contextmenu', (event) => {
    const isElsewhere = event.defaultPrevented || (event.target as Element).closest(ELSEWHERE) || isOnSelection(event);
    if (!isElsewhere) showItemMenu(event, ENTRIES, 'global-ctx-menu');
  });
}

publish('initGlobalContextMenu', initGlobalContextMenu);
