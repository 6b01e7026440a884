import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { initServerForm } from './add-server';
import { loadPresets } from './presets';
import { loadServers } from './servers';

export function registerMcp(): void {
  registerSettingsCards({
    page: 'extensions',
    fill: () => Promise.all([loadPresets(), loadServers()]),
    words: {
      'settings-mcp-presets': [
        'MCP 扩展',
        'mcp、mcp扩展、mcp预置、扩展、插件、外部工具、外部能力、context7、高德地图、高德、amap、firecrawl、网页抓取、oauth、mcp服务器',
      ],
    },
  });
  document.addEventListener('store-ready', initServerForm, { once: true });
}
