/*
 * Announces the security page to the settings, with the words listed for its card, and turns two
 * messages about security files from the main process into error toasts.
 */
import { bridge } from '../../../shell/bridge/page/bridge';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { showToast } from '../../../shell/ui/page/toast';

export function registerSecurity(): void {
  registerSettingsCards({
    page: 'security-audit',
    // Imported when `load` is called, so registering doesn't load the page's code.
    load: () => import('./security-page').then(({ refreshSecurityAudit }) => refreshSecurityAudit),
    words: {
      'settings-security-simple-card': [
        '安全防护',
        '安全、防护、防护强度、安全中心、安全防护、档位、宽松、严格、审计、安全审计、操作记录、拦截记录、篡改、哈希链、security、audit',
      ],
    },
  });
  // Without a bridge there is nothing to listen to.
  bridge?.ipc.on('security-file-unreadable', (name) => {
    showToast(`「${name}」的文件暂时读不出来，读到之前 Agent 什么都不会放行`, 'error', 8000);
  });
  bridge?.ipc.on('security-file-damaged', (name) => {
    showToast(`「${name}」的文件损坏了，已隔离保留；现在按初始设置运行，请到安全中心检查`, 'error', 8000);
  });
}
