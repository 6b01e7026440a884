import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isEndpointComplete } from '../shared/endpoint';
import { ModelClient } from '../shared/model-client';
import { withoutAnthropic } from '../shared/model-request';
import type { ChatTurn } from './api';
import { getAIConfig, recordLorwenUsage } from './model-client';
import { modelFetch } from './model-fetch';
import { getAIUtilityModelConfig } from './utility-model';

interface BackgroundQuestion {
  messages: readonly (ChatTurn | { role: 'system'; content: string })[];
  temperature: number;
  maxTokens: number;
  timeoutMs: number;
}

/** The model for small work, else the main one; null while neither is set completely. */
export function backgroundModel(): ModelEndpointConfig | null {
  const config = getAIUtilityModelConfig() ?? getAIConfig();
  return isEndpointComplete(config) ? (config as ModelEndpointConfig) : null;
}

/** One whole answer, without the model's thinking. Rejects without a model, and when none comes. */
export async function askBackgroundModel(question: BackgroundQuestion): Promise<string> {
  const config = backgroundModel();
  if (!config) throw new Error('AI 未配置');
  const { messages, temperature, maxTokens, timeoutMs } = question;
  const client = new ModelClient({
    fetch: modelFetch,
    // Under the address that the user knows.
    book: (_, usage) => recordLorwenUsage(config.model, config.baseUrl, usage),
  });
  const call = { endpoint: withoutAnthropic(config), body: { messages, temperature, max_tokens: maxTokens } };
  return (await client.answer(call, { limitMs: timeoutMs })).text;
}
