/*
 * Registers two cards for the settings page `extensions`, each with a title and further words.
 */
import { registerSettingsCards } from '../../../shell/settings/page/cards';

export function registerMcp(): void {
  registerSettingsCards({
    page: 'extensions',
    // The page's code is imported when this is called, not at registration.
    load: () => import('./extensions-page').then(({ showExtensions }) => showExtensions),
    words: {
      'settings-mcp-presets': [
        'MCP 扩展',
        'mcp、mcp扩展、mcp预置、扩展、插件、外部工具、外部能力、context7、高德地图、高德、amap、firecrawl、网页抓取、oauth、mcp服务器',
      ],
      'settings-capability-usage': ['能力使用情况', '技能使用、闲置技能、mcp 使用、最近使用、省上下文'],
    },
  });
}
