import { holdsChinese } from '../../../base/data/shared/text';
import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { ModelClient } from '../../../chat/models/shared/model-client';
import { withoutAnthropic } from '../../../chat/models/shared/model-request';
import { modules } from '../../../shell/modules/page/modules';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';

/** Room for the answer and for what some models think before it. */
const MAX_TOKENS = 2000;
const TIMEOUT_MS = 60_000;
export const NO_MODEL = '请先在设置页配置 AI 模型';

/** These calls are small, and stay out of the cost ledger. */
const client = new ModelClient({ fetch: (...request) => modules.modelFetch!(...request), book() {} });

/** The model for small work, else that of the chat; null as long as neither is set up. */
export function getDistillConfig(): ModelEndpointConfig | null {
  const endpoint = modules.getAIUtilityModelConfig?.() ?? modules.getAIConfig?.();
  if (!isEndpointComplete(endpoint)) return null;
  const { baseUrl, apiKey, model } = endpoint as ModelEndpointConfig;
  return { baseUrl, apiKey, model };
}

/** One question; rejects when no whole answer comes. */
export async function callModel(
  endpoint: ModelEndpointConfig,
  prompt: string,
  timeoutMs = TIMEOUT_MS,
): Promise<string> {
  const body = { messages: [{ role: 'user', content: prompt }], temperature: 0.3, max_tokens: MAX_TOKENS };
  return (await client.answer({ endpoint: withoutAnthropic(endpoint), body }, { limitMs: timeoutMs })).text;
}

export type Asked<Answer> = { ok: true; data: Answer } | { ok: false; error: string };

/** Asks once more, with a `reminder`, when the first reply can't be read. Never rejects: what went wrong is told for people. */
export async function askModel<Answer>(
  prompt: string,
  reminder: string,
  read: (reply: string) => Answer | null,
): Promise<Asked<Answer>> {
  const model = getDistillConfig();
  if (!model) return { ok: false, error: NO_MODEL };
  try {
    const data = read(await callModel(model, prompt)) ?? read(await callModel(model, `${prompt}\n\n${reminder}`));
    return data ? { ok: true, data } : { ok: false, error: '模型的回答读不懂（已重试）' };
  } catch (error) {
    console.warn('[知识] 模型请求失败:', error);
    return { ok: false, error: reasonOf(error) };
  }
}

function reasonOf(error: unknown): string {
  const reason = failureReason(error);
  return holdsChinese(reason) ? reason : '模型服务出了问题，过一会儿再试';
}
