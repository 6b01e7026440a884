/*
 * Hooks scheduling into the shell while keeping its page code out of the first load: each dynamic
 * import runs when its callback is called.
 */
import { bridge } from '../../../shell/bridge/page/bridge';
import { registerLater } from '../../../shell/modules/page/later';
import { registerSettingsCards } from '../../../shell/settings/page/cards';

export function registerSchedule(): void {
  registerSettingsCards({
    page: 'cron',
    // Resolves to showJobs itself without calling it.
    load: () => import('./jobs-page').then(({ showJobs }) => showJobs),
    words: {
      'cron-template-cards': ['快速创建', '定时任务模板、喝水提醒、久坐提醒、睡前提醒、每日单词、复盘'],
      'settings-cron-list': ['任务列表', '定时任务、定时提醒、闹钟、计划任务、自动执行、cron'],
      'settings-cron-runs': ['执行记录', '定时任务记录、运行历史、任务结果'],
    },
  });
  bridge?.ipc.on('note-found', (note) => {
    void import('./note-question').then(({ askAboutNote }) => askAboutNote(note));
  });
  registerLater({
    name: '定时任务会话',
    // Unlike the card's `load`, this one also calls what it imports.
    load: () => import('./job-conversations').then(({ followAgentJobs }) => followAgentJobs()),
  });
}
