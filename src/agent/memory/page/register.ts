import { registerSettingsCards } from '../../../shell/settings/page/cards';

export function registerMemory(): void {
  registerSettingsCards({
    page: 'memory',
    words: {
      'settings-memory-bank': ['记忆银行', '记忆、memory、ai记忆、事实记忆、对话记忆'],
    },
  });
}
