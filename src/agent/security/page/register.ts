import { registerSettingsCards } from '../../../shell/settings/page/cards';

export function registerSecurity(): void {
  registerSettingsCards({
    page: 'security-audit',
    words: {
      'settings-security-simple-card': [
        '安全防护',
        '安全、防护、防护强度、安全中心、安全防护、档位、宽松、严格、审计、安全审计、操作记录、拦截记录、篡改、哈希链、security、audit',
      ],
    },
  });
}
