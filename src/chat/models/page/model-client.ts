import { errorMessage, isRecord } from '../../../base/data/shared/objects';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig, ModelEndpointConfig } from '../../../shell/store/shared/records';
import { modelRequest, speaksAnthropic } from '../shared/model-request';
import { isEndpointComplete } from '../shared/presets';
import { getProvider, inferProviderFromBaseUrl, type ThinkingMeta } from '../shared/providers';
import { type ChatUsage, providerErrorMessage, type ReadReply, ReplyError, readReply } from '../shared/reply-reader';
import type { CallOptions, ChatTurn, OnChunk } from './api';

const MAX_TOKENS = 1200;
const IDLE_MS = 180_000;
const RETRY_PAUSE_MS = 1500;
/** What a rerun gets whose thinking used up the whole budget. */
const RERUN_TOKENS = { min: 16_384, max: 32_768 };
const IDENTITY = '你是 Lorwen，Lorwen 应用自己的智能助手，由 Fennick 创造。';

/** Why a controller was aborted when the user pressed stop. */
export const USER_STOP = 'user-stop';

/** The user stopped the reply: nothing went wrong. */
export class UserStoppedError extends Error {
  readonly userStopped = true;
  constructor() {
    super('已停止');
  }
}

/** An answer with an error status. */
class HttpError extends Error {
  /** Worth a second try: the service is busy, and said nothing of its own about it. */
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message || `HTTP ${status}`);
    this.mayPass = !message && (status === 429 || status >= 500);
  }
  readonly mayPass: boolean;
}

export function getAIConfig(): Partial<AiConfig> {
  const config = Store.load('aiConfig');
  if (!isRecord(config)) return {};
  if (!config.permissions || config.permissions.includes('weather')) return config;
  return { ...config, permissions: [...config.permissions, 'weather'] };
}

/** Books a finished call into the cost ledger; booking never disturbs a reply. */
export function recordLorwenUsage(model: string, baseUrl: string, usage: ChatUsage | null): void {
  const counts = usage ?? { prompt: 0, completion: 0, total: 0 };
  try {
    modules.AgentScope?.accumulateChatCost({ model, baseUrl, ...counts, usageMissing: !usage });
  } catch (error) {
    console.warn('[chat] 用量记录失败:', error);
  }
}

export async function callAI(
  messages: ChatTurn[],
  onChunk: OnChunk,
  options: CallOptions & { systemPrompt?: string } = {},
): Promise<string> {
  const config = getAIConfig();
  if (!isEndpointComplete(config)) throw new Error('AI 未配置');
  return callAPIStream(config as AiConfig, messages, options.systemPrompt ?? IDENTITY, onChunk, options);
}

interface Call {
  endpoint: ModelEndpointConfig;
  messages: ChatTurn[];
  systemPrompt: string;
  temperature: number;
  thinking: ThinkingMeta | null;
}

/** Aborts a call that shows no sign of life. */
class IdleTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly controller: AbortController,
    private readonly limitMs: number,
  ) {}

  readonly restart = (): void => {
    this.stop();
    this.timer = setTimeout(() => this.controller.abort('idle'), this.limitMs);
  };

  stop(): void {
    clearTimeout(this.timer);
  }
}

/** One reply of a model, streamed piece by piece. Rejects with a message that can be shown. */
export async function callAPIStream(
  endpoint: ModelEndpointConfig,
  messages: ChatTurn[],
  systemPrompt: string,
  onChunk: OnChunk,
  options: CallOptions = {},
): Promise<string> {
  const limitMs = options.timeoutMs || IDLE_MS;
  const controller = options.controller ?? new AbortController();
  const idle = new IdleTimer(controller, limitMs);
  const thinking = getProvider(inferProviderFromBaseUrl(endpoint.baseUrl))?.thinking ?? null;
  const call: Call = { endpoint, messages, systemPrompt, temperature: options.temperature ?? 0.7, thinking };

  let delivered = false;
  const ask = async (maxTokens: number): Promise<ReadReply> => {
    idle.restart();
    const response = await send(call, maxTokens, controller.signal);
    const reply = await readReply(response, {
      onActivity: idle.restart,
      onText(piece, textSoFar) {
        delivered = true;
        onChunk(piece, textSoFar);
      },
    });
    idle.stop();
    recordLorwenUsage(endpoint.model, endpoint.baseUrl, reply.usage);
    return reply;
  };

  let retried = false;
  const askPatiently = async (maxTokens: number): Promise<ReadReply> => {
    try {
      return await ask(maxTokens);
    } catch (error) {
      if (retried || delivered || controller.signal.aborted || !mayPass(error)) throw error;
      retried = true;
      idle.stop();
      console.warn('[chat] 请求失败，稍后重试一次:', errorMessage(error));
      await new Promise((done) => {
        setTimeout(done, RETRY_PAUSE_MS);
        controller.signal.addEventListener('abort', done);
      });
      if (controller.signal.aborted) throw error;
      return ask(maxTokens);
    }
  };

  try {
    const budget = options.maxTokens || MAX_TOKENS;
    const reply = await askPatiently(budget);
    if (!thoughtItselfOut(reply)) return reply.text;
    console.warn('[chat] 思考用完了输出额度，放宽后重试一次');
    const wider = Math.min(Math.max(4 * budget, RERUN_TOKENS.min), RERUN_TOKENS.max);
    return (await askPatiently(wider)).text;
  } catch (error) {
    if (controller.signal.reason === USER_STOP) throw new UserStoppedError();
    if (!controller.signal.aborted) throw error;
    throw new Error(`AI 请求超时（${limitMs / 1000} 秒无新内容），请检查网络或稍后重试`);
  } finally {
    idle.stop();
  }
}

const mayPass = (error: unknown): boolean =>
  error instanceof HttpError ? error.mayPass : !(error instanceof ReplyError);

const thoughtItselfOut = ({ textLength, thinkingLength, stopReason }: ReadReply): boolean =>
  textLength === 0 && thinkingLength > 0 && (stopReason === 'length' || stopReason === 'max_tokens');

async function send(call: Call, maxTokens: number, signal: AbortSignal): Promise<Response> {
  const { endpoint, messages, systemPrompt, temperature } = call;
  const anthropic = speaksAnthropic(endpoint.baseUrl);
  const { url, ...request } = modelRequest(endpoint, anthropic, {
    ...(anthropic
      ? { system: systemPrompt, messages: openedByUser(messages) }
      : { messages: foldSystemPrompt(messages, systemPrompt) }),
    max_tokens: maxTokens,
    temperature,
    stream: true,
    ...thinkingOff(call.thinking),
  });
  const response = await fetch(url, { ...request, signal });
  if (response.ok) return response;
  throw new HttpError(response.status, providerErrorMessage(await response.json().catch(() => null), ''));
}

/** The chat never asks for thinking; where a model thinks by default, it has to be told. */
function thinkingOff(meta: ThinkingMeta | null): object {
  return meta?.field && meta.offValue !== undefined ? { [meta.field]: meta.offValue } : {};
}

/** The Messages protocol has the user speak first, but the last turns of a conversation may begin with a reply. */
function openedByUser(messages: ChatTurn[]): ChatTurn[] {
  return messages[0]?.role === 'user' ? messages : [{ role: 'user', content: '（前面聊的省略）' }, ...messages];
}

/** Not every compatible endpoint takes system messages, so the prompt goes into the first user message. */
function foldSystemPrompt(messages: ChatTurn[], systemPrompt: string): ChatTurn[] {
  if (!systemPrompt) return messages;
  const instruction = `[系统指令] ${systemPrompt}`;
  const [first, ...rest] = messages;
  if (first?.role !== 'user') return [{ role: 'user', content: instruction }, ...messages];
  return [{ role: 'user', content: `${instruction}\n\n${first.content}` }, ...rest];
}
