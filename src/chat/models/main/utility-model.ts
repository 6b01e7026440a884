import { errorMessage } from '../../../base/data/shared/objects';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isLocalBaseUrl } from '../shared/address';
import { isEndpointComplete, trimEndpoint } from '../shared/endpoint';
import { adviceOn } from '../shared/failure-reason';
import { ModelClient } from '../shared/model-client';
import { BrokenOff, ModelError, ModelSilence } from '../shared/model-error';
import { normalizeModelName } from '../shared/model-names';
import { withoutAnthropic } from '../shared/model-request';
import { adviceForGood, UNFIT } from '../shared/refused-for-good';
import type { ModelReply } from '../shared/reply-reader';
import { modelCalled } from './model-called';

const DEFAULT_TOKENS = 1000;
const DEFAULT_TIMEOUT_MS = 120_000;
const MAX_SHOWN = 200; // characters of a refusal

/** The main model, and the one for small jobs when the user has chosen one. */
export type UtilityConfig = Partial<ModelEndpointConfig> & { utilityModel?: Partial<ModelEndpointConfig> | null };

export interface ChatTurn {
  role: 'system' | 'user' | 'assistant';
  content: string;
}

export interface UtilityCallOptions {
  fetch: typeof fetch;
  temperature?: number; // 0
  maxTokens?: number; // 1000
  timeoutMs?: number; // 120000
  signal?: AbortSignal;
  /** For the log. */
  purpose?: string;
}

export interface UtilityCallResult {
  /** There is a text. */
  ok: boolean;
  text: string;
  model: string;
  source: 'utility' | 'main';
  /** null: no answer came. */
  status: number | null;
  error: string;
  /** No text comes of this question, however often it is asked; others may get theirs. */
  isHopeless?: true;
  /** What a reply that isn't whole had said, for whoever can use a part. */
  soFar?: string;
  /** The call costs nothing. */
  local: boolean;
  usage: { prompt: number; completion: number; total: number };
}

const NO_USAGE = { prompt: 0, completion: 0, total: 0 };

export function isModelConfigComplete(config: Partial<ModelEndpointConfig> | null | undefined): boolean {
  return isEndpointComplete(trimEndpoint(config));
}

/** The utility model; null while none is set up. There is no way back to the main model. */
export function loadUtilityModelConfig(store: Pick<StoreFiles, 'read'>): ModelEndpointConfig | null {
  try {
    const endpoint = trimEndpoint(store.read('aiUtilityModel'));
    return isModelConfigComplete(endpoint) ? endpoint : null;
  } catch {
    return null;
  }
}

/** The utility model when it is set up, else the main one. */
export function resolveModelConfig(config: UtilityConfig = {}): ModelEndpointConfig & { source: 'utility' | 'main' } {
  const { utilityModel, baseUrl = '', apiKey = '', model = '' } = config;
  if (isModelConfigComplete(utilityModel)) return { ...trimEndpoint(utilityModel), source: 'utility' };
  return { baseUrl, apiKey, model, source: 'main' };
}

/** One question of a background job. Never rejects: each caller goes on in its own way without an answer. */
export async function callUtilityModel(
  config: UtilityConfig,
  messages: readonly ChatTurn[],
  options: UtilityCallOptions,
): Promise<UtilityCallResult> {
  const { source, ...endpoint } = resolveModelConfig(config);
  const { timeoutMs, signal, purpose = '后台任务' } = options;
  const failed = { ok: false, text: '', model: endpoint.model, source, status: null, usage: NO_USAGE };
  const base = { ...failed, local: isLocalBaseUrl(endpoint.baseUrl) };
  if (!isModelConfigComplete(endpoint)) return { ...base, error: '模型配置不完整（baseUrl/apiKey/model 缺失）' };

  const model = normalizeModelName(endpoint.model);
  const served = source === 'utility' ? '小工具模型' : '主模型（未配置小工具模型，回落）';
  console.info(`[utility-model] ${purpose} → ${served} ${model}`);
  const limitMs = timeoutMs || DEFAULT_TIMEOUT_MS;
  try {
    const reply = await ask({ ...endpoint, model }, messages, { ...options, timeoutMs: limitMs });
    const text = reply.text || reply.thinking;
    if (!text) return { ...base, status: 200, error: 'API 返回内容为空', isHopeless: true };
    if (!reply.text)
      console.warn(`[utility-model] ${purpose} content 为空，兜底采用 reasoning_content（${text.length} 字符）`);
    const { prompt, completion, total } = reply.usage ?? NO_USAGE;
    return { ...base, ok: true, text, model, status: 200, error: '', usage: { prompt, completion, total } };
  } catch (error) {
    const isLate = error instanceof ModelSilence;
    const reason = signal?.aborted ? '任务已取消' : isLate ? `${Math.round(limitMs / 1000)} 秒未返回` : '';
    const refused = !reason && error instanceof ModelError && error.status !== null ? error : null;
    const advice = refused && adviceOn(refused);
    const said = refused ? `HTTP ${refused.status}: ${refused.body.slice(0, MAX_SHOWN)}` : errorMessage(error);
    const words = advice ? `${advice}（${said}）` : said;
    console.warn(`[utility-model] ${purpose} 请求失败：${reason || words}`);
    const soFar = error instanceof BrokenOff ? { soFar: error.soFar } : {};
    const hopeless = isHopeless(error) ? { isHopeless: true as const } : {};
    return {
      ...base,
      ...soFar,
      ...hopeless,
      status: refused?.status ?? null,
      error: reason ? `请求中止（${reason}）` : words,
    };
  }
}

/** The service finds the question or its answer unfit, or the model comes to no end. */
function isHopeless(error: unknown): boolean {
  if (error instanceof BrokenOff) return error.why === 'withheld' || error.why === 'long';
  return error instanceof ModelError && adviceForGood(error)?.text === UNFIT;
}

function ask(
  endpoint: ModelEndpointConfig,
  messages: readonly ChatTurn[],
  { fetch, temperature = 0, maxTokens, timeoutMs, signal }: UtilityCallOptions & { timeoutMs: number },
): Promise<ModelReply> {
  const body = { messages, temperature, max_tokens: maxTokens || DEFAULT_TOKENS };
  const client = new ModelClient({ fetch, book: (...call) => modelCalled.emit(...call) });
  return client.answer({ endpoint: withoutAnthropic(endpoint), body }, { limitMs: timeoutMs, signal });
}
