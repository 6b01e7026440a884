import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';
import { showItemMenu } from './item-menu';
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

const ENTRIES = [
  { label: '刷新页面', act: () => location.reload() },
  { label: '打开设置', act: () => Router.navigateTo('settings') },
  { label: '检查更新', act: checkForUpdates },
];

/** The menu on blank places of the window. */
export function initGlobalContextMenu(): void {
  document.addEventListener('contextmenu', (event) => {
    if (!(event.target as Element).closest(ELSEWHERE)) showItemMenu(event, ENTRIES, 'global-ctx-menu');
  });
}

publish('initGlobalContextMenu', initGlobalContextMenu);
