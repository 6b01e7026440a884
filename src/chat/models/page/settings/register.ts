/*
 * Registers the cards for models, search and permissions on three settings pages, and sets them
 * going once the store has its data. Registration must happen before 'store-ready' is dispatched,
 * since an event that has passed doesn't reach a later listener.
 */
import { attempt } from '../../../../base/data/shared/attempt';
import { registerSettingsCards } from '../../../../shell/settings/page/cards';
import { initMainModel } from './main-model';
import { initPermissions } from './permissions';
import { initPresets } from './preset-list';
import { initProxy } from './proxy';
import { initSearchSettings } from './search';
import { fillCards } from './settings-card';
import { initUtilityModel } from './utility-model';
import { initVisionModel } from './vision-model';

/**
 * The keys are element ids, as with 'settings-network-proxy', which the proxy card looks up
 * itself. Each has a title and then other words for the same thing, separated by '、'. Renaming an
 * element means renaming its key here.
 */
const MODEL_WORDS = {
  'ai-base-url': ['API Base URL', 'api地址、接口地址、baseurl、接口、服务商地址、openai、deepseek'],
  'ai-api-key': ['API Key', '密钥、秘钥、apikey、api key、key'],
  'ai-model': ['模型名称', '模型、model、大模型、模型名'],
  'ai-utility-base-url': [
    '小工具模型',
    '小工具、工具模型、压缩模型、双模型、后台模型、utility、摘要模型、便宜模型、省钱',
  ],
  'settings-model-presets': [
    '模型列表',
    '多模型、模型列表、模型切换、多供应商、供应商、预设、预置、deepseek、通义、千问、智谱、kimi、豆包、ollama、测试连接、切换模型',
  ],
  'ai-thinking-default': [
    '默认开启思考',
    '思考、推理、深度思考、思考过程、reasoning、思维链、思考开关、开启思考、思考模式',
  ],
  'settings-network-proxy': [
    '网络代理',
    '代理、网络代理、proxy、代理服务器、代理地址、http代理、https代理、系统代理、直连、翻墙、科学上网',
  ],
} as const;

export function registerModelSettings(): void {
  // fillCards goes through the SettingsCards made so far, so it does nothing until initSettings
  // has run. The preset list and the proxy card are not among them and fill themselves.
  registerSettingsCards({ page: 'models', fill: fillCards, words: MODEL_WORDS });
  registerSettingsCards({
    page: 'extensions',
    fill: fillCards,
    words: {
      'search-api-key': ['网页搜索 Key', '博查、搜索key、bocha、搜索增强、搜索api、firecrawl、tavily、serper'],
    },
  });
  registerSettingsCards({
    page: 'data',
    fill: fillCards,
    words: {
      'settings-permissions': ['数据访问权限', '权限、授权、数据权限、读取权限、ai权限'],
    },
  });
  document.addEventListener('store-ready', initSettings, { once: true });
}

/** One card that fails costs only itself. */
function initSettings(): void {
  for (const init of [
    initMainModel,
    initUtilityModel,
    initVisionModel,
    initPresets,
    initProxy,
    initSearchSettings,
    initPermissions,
  ])
    attempt('AI 设置', init);
}
