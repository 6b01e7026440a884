import { hostOf } from './address';
import { DEFAULT_MODEL } from './model-names';

/** How a provider's thinking mode is switched: by a field of the request. Most models think unless told otherwise. */
export interface ThinkingMeta {
  field: string;
  value: unknown;
  offValue: unknown;
  budgetField?: string;
}

export interface ProviderEntry {
  id: string;
  name: string;
  baseUrl: string;
  /** Ids that the endpoint requires and that nobody would know; the first is filled in. */
  models: string[];
  /** A name for the field where the user types one, "" without any that lasts. */
  modelHint: string;
  needsKey: boolean;
  /** Where the provider hands out keys, "" without one. */
  keyPage: string;
  /** null: never gets a thinking parameter. */
  thinking: ThinkingMeta | null;
}

export const TYPED_THINKING: ThinkingMeta = {
  field: 'thinking',
  value: { type: 'enabled' },
  offValue: { type: 'disabled' },
};

const VOLCANO_KEYS = 'https://console.volcengine.com/ark/region:ark+cn-beijing/apiKey';

function row(id: string, name: string, baseUrl: string, rest: Partial<ProviderEntry> = {}): ProviderEntry {
  return { id, name, baseUrl, models: [], modelHint: '', needsKey: true, keyPage: '', thinking: null, ...rest };
}

/** In the order of the choosers. */
export const PROVIDERS: readonly ProviderEntry[] = [
  row('deepseek', 'DeepSeek', 'https://api.deepseek.com', {
    modelHint: DEFAULT_MODEL,
    keyPage: 'https://platform.deepseek.com/api_keys',
    thinking: TYPED_THINKING,
  }),
  row('qianwen', '通义千问（阿里云百炼）', 'https://dashscope.aliyuncs.com/compatible-mode/v1', {
    keyPage: 'https://bailian.console.aliyun.com/?tab=model#/api-key',
    thinking: { field: 'enable_thinking', value: true, offValue: false, budgetField: 'thinking_budget' },
  }),
  row('zhipu', '智谱 GLM', 'https://open.bigmodel.cn/api/paas/v4', {
    keyPage: 'https://open.bigmodel.cn/usercenter/apikeys',
    thinking: TYPED_THINKING,
  }),
  row('kimi', '月之暗面 Kimi', 'https://api.moonshot.cn/v1', {
    keyPage: 'https://platform.moonshot.cn/console/api-keys',
    thinking: TYPED_THINKING,
  }),
  row('doubao', '豆包（火山方舟）', 'https://ark.cn-beijing.volces.com/api/v3', {
    keyPage: VOLCANO_KEYS,
    thinking: TYPED_THINKING,
  }),
  row('kimi_coding', 'Kimi For Coding（Token Plan）', 'https://api.kimi.com/coding/v1', {
    models: ['kimi-for-coding'],
    keyPage: 'https://www.kimi.com/code',
  }),
  row('ark_agentplan', '火山方舟 Agent Plan', 'https://ark.cn-beijing.volces.com/api/plan/v3', {
    models: ['ark-code-latest'],
    keyPage: VOLCANO_KEYS,
  }),
  row('ark_codingplan', '火山方舟 Coding Plan', 'https://ark.cn-beijing.volces.com/api/coding/v3', {
    models: ['ark-code-latest'],
    keyPage: VOLCANO_KEYS,
  }),
  row('tencent_tokenplan', '腾讯 Token Plan', 'https://api.lkeap.cloud.tencent.com/plan/v3', {
    models: ['tc-code-latest'],
  }),
  row('opencode_go', 'OpenCode Go（订阅）', 'https://opencode.ai/zen/go/v1', {
    models: ['deepseek-v4-flash'],
    keyPage: 'https://opencode.ai/auth',
  }),
  row('minimax', 'MiniMax', 'https://api.minimaxi.com/v1', { keyPage: 'https://platform.minimaxi.com' }),
  row('ollama', 'Ollama（本地）', 'http://localhost:11434/v1', { needsKey: false }),
  row('mimo', '小米 MiMo', 'https://api.xiaomimimo.com/v1', {
    models: ['mimo-v2.6-pro', 'mimo-v2.6-flash'],
    keyPage: 'https://platform.xiaomimimo.com',
  }),
  row('stepfun', '阶跃星辰', 'https://api.stepfun.com/v1', {
    models: ['step-5'],
    keyPage: 'https://platform.stepfun.com/interface-key',
  }),
  row('custom', '自定义', ''),
];

export function getProvider(id: string): ProviderEntry | null {
  return PROVIDERS.find((provider) => provider.id === id) ?? null;
}

/** Parts of an address and the provider they tell, the first hit counts. Plans come before the vendor's own domain. */
const ADDRESS_RULES: readonly (readonly [part: string, provider: string])[] = [
  ['dashscope.aliyuncs.com', 'qianwen'],
  ['deepseek.com', 'deepseek'],
  ['bigmodel.cn', 'zhipu'],
  ['api.kimi.com', 'kimi_coding'],
  ['moonshot.cn', 'kimi'],
  ['volces.com/api/plan', 'ark_codingplan'],
  ['volces.com/api/coding', 'ark_codingplan'],
  ['volces.com', 'doubao'],
  ['localhost:11434', 'ollama'],
  ['xiaomimimo.com', 'mimo'],
  ['stepfun.com', 'stepfun'],
];

/** The provider id of an address, "" when it tells none. */
export function inferProviderFromBaseUrl(baseUrl: string): string {
  const address = baseUrl.trim().toLowerCase();
  return ADDRESS_RULES.find(([part]) => address.includes(part))?.[1] ?? '';
}

/** Hosts of the same services abroad, and the provider whose paths they share. */
const ABROAD: Readonly<Record<string, string>> = {
  'api.z.ai': 'zhipu',
  'api.minimax.io': 'minimax',
  'api.moonshot.ai': 'kimi',
  'dashscope-intl.aliyuncs.com': 'qianwen',
};

/** The provider's own base address for any other on its host; "" for a host that nobody knows. */
export function ownBaseUrl(address: string): string {
  const host = hostOf(address);
  const provider = PROVIDERS.find(({ baseUrl }) => hostOf(baseUrl) === host) ?? getProvider(ABROAD[host] ?? '');
  return provider?.baseUrl.replace(hostOf(provider.baseUrl), host) ?? '';
}
