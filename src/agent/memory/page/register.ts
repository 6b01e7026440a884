/*
 * Announces the memory views without importing them: load fetches their code, and the settings
 * page and the toggle button reach them by name through modules. The optional calls do nothing
 * where a name has no function.
 */
import { onClick } from '../../../base/dom/page/elements';
import { registerLater } from '../../../shell/modules/page/later';
import { modules } from '../../../shell/modules/page/modules';
import { registerSettingsCards } from '../../../shell/settings/page/cards';

export function registerMemory(): void {
  registerLater({
    name: '记忆',
    load: () => import('./memory-page').then(({ registerMemoryPage }) => registerMemoryPage()),
    entries: ['renderMemoryBank', 'renderFactMemory', 'forgetMemory'],
    opens: ['toggleMemoryPanel'],
  });
  registerSettingsCards({
    page: 'memory',
    fill: () => Promise.all([modules.renderMemoryBank?.(), modules.renderFactMemory?.()]),
    words: {
      'settings-memory-bank': ['记忆银行', '记忆、memory、ai记忆、事实记忆、对话记忆'],
    },
  });
  onClick('ai-memory-toggle', () => modules.toggleMemoryPanel?.());
}
