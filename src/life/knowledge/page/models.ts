import { holdsChinese } from '../../../base/data/shared/text';
import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { ModelClient, thoughtItselfOut } from '../../../chat/models/shared/model-client';
import { withoutAnthropic } from '../../../chat/models/shared/model-request';
import type { ModelReply } from '../../../chat/models/shared/reply-reader';
import { modules } from '../../../shell/modules/page/modules';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';

/** Room for the answer and for what some models think before it. */
const MAX_TOKENS = 2000;
/** For a model that spends the first limit on its thoughts. */
const WIDER_TOKENS = 16_384;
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

function ask(
  endpoint: ModelEndpointConfig,
  prompt: string,
  max_tokens: number,
  timeoutMs = TIMEOUT_MS,
): Promise<ModelReply> {
  const body = { messages: [{ role: 'user', content: prompt }], temperature: 0.3, max_tokens };
  return client.once({ endpoint: withoutAnthropic(endpoint), body }, AbortSignal.timeout(timeoutMs));
}

/** One question; rejects when the request fails. */
export async function callModel(endpoint: ModelEndpointConfig, prompt: string, timeoutMs?: number): Promise<string> {
  return (await ask(endpoint, prompt, MAX_TOKENS, timeoutMs)).text;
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
    const data = await askTwice(model, prompt, reminder, read);
    return data ? { ok: true, data } : { ok: false, error: '模型的回答读不懂（已重试）' };
  } catch (error) {
    console.warn('[知识] 模型请求失败:', error);
    return { ok: false, error: reasonOf(error) };
  }
}

async function askTwice<Answer>(
  endpoint: ModelEndpointConfig,
  prompt: string,
  reminder: string,
  read: (reply: string) => Answer | null,
): Promise<Answer | null> {
  const first = await ask(endpoint, prompt, MAX_TOKENS);
  const answer = read(first.text);
  if (answer) return answer;
  const limit = thoughtItselfOut(first) ? WIDER_TOKENS : MAX_TOKENS;
  return read((await ask(endpoint, `${prompt}\n\n${reminder}`, limit)).text);
}

function reasonOf(error: unknown): string {
  if ((error as Error)?.name === 'TimeoutError') return '模型迟迟没有回答，过一会儿再试';
  const reason = failureReason(error);
  return holdsChinese(reason) ? reason : '模型服务出了问题，过一会儿再试';
}
