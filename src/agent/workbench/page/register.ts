/*
 * Announces the workbench's guide, page and settings cards to the shell without loading their
 * code. The loaders wrap dynamic imports, so that code arrives when a loader runs, while notices,
 * the seen flag and cost counting are wired up at once. All of it starts from registerWorkbench.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { publish } from '../../../shell/modules/page/modules';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { Store } from '../../../shell/store/page/store';
import { registerPage } from '../../../shell/ui/page/pages';
import { followAgentNotices } from './agent-notices';
import { accumulateChatCost } from './costs';

/**
 * The promise gives the fill function itself, uncalled, unlike the loaders of the guide and the
 * agent page, which register as soon as they arrive.
 */
const loadSettings = () => import('./settings/run-settings').then(({ fillAgentSettings }) => fillAgentSettings);
const loadBackups = () => import('./settings/file-backups').then(({ loadFileBackupList }) => loadFileBackupList);

/**
 * Anything falsy in the store counts as not seen.
 */
const hasSeen = (): boolean => Boolean(Store.load('hasSeenAgentGuide'));

/** For who asks for it, in the help. */
function registerGuide(): void {
  publish('AgentGuide', { hasSeen });
  registerLater({
    name: '新手引导',
    load: () => import('./guide/guide').then(({ registerGuide: register }) => register()),
    opens: ['AgentGuide.show'],
    isRare: true,
  });
}

export function registerWorkbench(): void {
  registerGuide();
  followAgentNotices();
  // Pages ask models before this page's own script is there.
  publish('AgentScope', { accumulateChatCost });
  registerLater({
    name: 'Agent',
    load: () => import('./agent-page').then(({ registerAgentPage }) => registerAgentPage()),
    entries: ['AgentModule.prefillTask', 'AgentModule.openConversation'],
  });
  // The later name is that of the registration just above, so the two have to change together.
  registerPage({ route: 'agent', section: 'agent-module', later: 'Agent', isByModel: true });
  registerSettingsCards({
    page: 'agent-run',
    load: loadSettings,
    words: {
      'agent-max-turns': ['最大轮数', '轮数、步数、maxturns、循环次数'],
      'agent-timeout': ['超时时间', '超时、timeout、时长'],
      'agent-system-prompt': ['系统提示词', '提示词、systemprompt、人设、指令'],
      'settings-agent-autonomy': [
        'Agent 自主性',
        '自主性、写入确认、命令确认、执行确认、确认卡、弹窗确认、批量授权、自动执行、免确认、谨慎、自动、权限',
      ],
      'settings-share-card': ['分享卡片', '分享、分享卡片、对话卡片、长图、生成分享、转发、晒图、卡片宽度、配色、截图'],
    },
  });
  registerSettingsCards({
    page: 'archive',
    load: () => import('./conversations/archived-list').then(({ renderArchivedSessionsList: draw }) => draw),
    words: { 'settings-archived-sessions': ['已归档对话', '归档、对话、会话、恢复对话'] },
  });
  registerSettingsCards({
    page: 'agent-backup',
    load: loadSettings,
    words: {
      'settings-file-backup': ['文件备份', '备份、文件备份、恢复文件、还原文件、保留期、checkpoint、备份列表'],
    },
  });
  // This page has two loaders: the one above fills the retention choice along with the other
  // settings, this one reads the list of copies.
  registerSettingsCards({ page: 'agent-backup', load: loadBackups });
}
