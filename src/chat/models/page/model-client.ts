import { errorMessage, isRecord } from '../../../base/data/shared/objects';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig, ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isLocalBaseUrl } from '../shared/address';
import { isEndpointComplete } from '../shared/endpoint';
import { ModelClient, wholeReply, widerBudget } from '../shared/model-client';
import { BrokenOff, ModelError, ModelSilence } from '../shared/model-error';
import { type ModelCall, speaksAnthropic } from '../shared/model-request';
import { isUnreadable } from '../shared/refusals';
import { EMPTY_REPLY, type ModelReply } from '../shared/reply-reader';
import { shortContextNotice } from '../shared/short-context';
import type { ChatUsage } from '../shared/usage';
import type { CallOptions, ChatTurn, OnChunk } from './api';
import { modelFetch } from './model-fetch';

const MAX_TOKENS = 1200;
const IDLE_MS = 180_000;
const RETRY_PAUSE_MS = 1500;
/** That notice has much to say. */
const SHORT_CONTEXT_MS = 15_000;
const IDENTITY = '你是Lorwen，Lorwen应用自己的智能助手，由 Fennick 创造。';

/** Why a controller was aborted when the user pressed stop. */
export const USER_STOP = 'user-stop';

/** The user stopped the reply: nothing went wrong. */
export class UserStoppedError extends Error {
  readonly userStopped = true;
  constructor() {
    super('已停止');
  }
}

export function getAIConfig(): Partial<AiConfig> {
  const config = Store.load('aiConfig');
  if (!isRecord(config)) return {};
  if (!config.permissions || config.permissions.includes('weather')) return config;
  return { ...config, permissions: [...config.permissions, 'weather'] };
}

/** Books a finished call into the cost ledger; booking never disturbs a reply. */
export function recordLorwenUsage(model: string, baseUrl: string, usage: ChatUsage | null): void {
  const counts = usage ?? { prompt: 0, completion: 0, total: 0, cached: 0 };
  try {
    modules.AgentScope?.accumulateChatCost({ model, baseUrl, ...counts, usageMissing: !usage });
  } catch (error) {
    console.warn('[chat] 用量记录失败:', error);
  }
}

/** For all calls of the pages. */
export const modelClient = new ModelClient({
  fetch: modelFetch,
  book: ({ model, baseUrl }, usage) => recordLorwenUsage(model, baseUrl, usage),
});

export async function callAI(
  messages: ChatTurn[],
  onChunk: OnChunk,
  options: CallOptions & { systemPrompt?: string } = {},
): Promise<string> {
  const config = getAIConfig();
  if (!isEndpointComplete(config)) throw new Error('AI 未配置');
  return callAPIStream(config as AiConfig, messages, options.systemPrompt ?? IDENTITY, onChunk, options);
}

/**
 * One reply of a model, streamed piece by piece. Rejects with a message that can be shown, also when it isn't whole:
 * only conversations, which say `onBroken`, can use a part. What a service won't read would have it refuse every later
 * message, too: a conversation goes on without it.
 */
export async function callAPIStream(
  endpoint: ModelEndpointConfig,
  messages: ChatTurn[],
  systemPrompt: string,
  onChunk: OnChunk,
  options: CallOptions = {},
): Promise<string> {
  let isHeard = false;
  const hear: OnChunk = (piece, soFar) => {
    isHeard = true;
    onChunk(piece, soFar);
  };
  try {
    return await replyTo(messages, endpoint, systemPrompt, hear, options);
  } catch (error) {
    const others = options.onBroken && !isHeard && isUnreadable(error) ? withoutRefused(messages) : [];
    if (others.length === 0) throw error;
    return callAPIStream(endpoint, others, systemPrompt, onChunk, options);
  }
}

/**
 * Whatever was refused has got no answer. Another model may have answered it, though: then only replies go along with the
 * newest message, and at last nothing.
 */
function withoutRefused(messages: ChatTurn[]): ChatTurn[] {
  const [newest] = messages.slice(-1);
  const fewer = [
    messages.filter(({ role }, index) => role !== 'user' || messages[index + 1]?.role !== 'user'),
    messages.filter((message) => message.role !== 'user' || message === newest),
    messages.slice(-1),
  ];
  return fewer.find(({ length }) => length < messages.length) ?? [];
}

async function replyTo(
  messages: ChatTurn[],
  endpoint: ModelEndpointConfig,
  systemPrompt: string,
  onChunk: OnChunk,
  options: CallOptions,
): Promise<string> {
  const { temperature = 0.7, controller, onBroken } = options;
  const signal = controller?.signal;
  const call = callFor(endpoint, messages, systemPrompt);

  let delivered = false;
  const ask = (max_tokens: number): Promise<ModelReply> =>
    modelClient.stream(
      { ...call, body: { ...call.body, max_tokens, temperature } },
      {
        signal,
        idleMs: options.timeoutMs || IDLE_MS,
        endsAtSpeaker: options.endsAtSpeaker,
        onText(piece, textSoFar) {
          delivered = true;
          onChunk(piece, textSoFar);
        },
        // A conversation goes on though its beginning is forgotten.
        ...(onBroken && { onUnseen: () => tellOfShortContext(endpoint) }),
      },
    );

  let retried = false;
  const askPatiently = async (maxTokens: number): Promise<ModelReply> => {
    try {
      return await ask(maxTokens);
    } catch (error) {
      if (retried || delivered || signal?.aborted || !mayPass(error)) throw error;
      retried = true;
      console.warn('[chat] 请求失败，稍后重试一次:', errorMessage(error));
      await new Promise((done) => {
        setTimeout(done, RETRY_PAUSE_MS);
        signal?.addEventListener('abort', done, { once: true });
      });
      if (signal?.aborted) throw error;
      return ask(maxTokens);
    }
  };

  try {
    const budget = options.maxTokens || MAX_TOKENS;
    if (!onBroken) {
      const { text } = await wholeReply(askPatiently, budget);
      if (!text) throw new BrokenOff('empty');
      return text;
    }
    let reply = await askPatiently(budget);
    // Its thoughts left no room for a word, or it had none.
    if (!reply.text && (reply.isCut || reply.whole))
      reply = await askPatiently(reply.isCut ? widerBudget(budget) : budget);
    if (reply.isCut || !reply.whole) onBroken(new BrokenOff(reply.isCut ? 'long' : 'stopped'));
    return reply.text || EMPTY_REPLY;
  } catch (error) {
    if (signal?.reason === USER_STOP) throw new UserStoppedError();
    if (error instanceof ModelSilence) throw new Error(`AI 请求超时（${error.message}），请检查网络或稍后重试`);
    throw error;
  }
}

function tellOfShortContext({ model }: ModelEndpointConfig): void {
  const notice = shortContextNotice(model);
  if (notice) modules.showToast?.(notice, 'warning', SHORT_CONTEXT_MS);
}

function callFor(endpoint: ModelEndpointConfig, messages: ChatTurn[], systemPrompt: string): ModelCall {
  const anthropic = speaksAnthropic(endpoint.baseUrl);
  const question = anthropic
    ? { system: systemPrompt, messages: openedByUser(messages) }
    : { messages: foldSystemPrompt(messages, systemPrompt) };
  // Only its count of tokens tells whether a local program has seen all of it.
  const counted = !anthropic && isLocalBaseUrl(endpoint.baseUrl) && { stream_options: { include_usage: true } };
  return { endpoint, anthropic, body: { ...question, ...counted } };
}

/** Worth a second try: the line broke, or the service is busy and said nothing of its own about it. */
function mayPass(error: unknown): boolean {
  if (error instanceof ModelSilence) return false;
  if (error instanceof BrokenOff) return error.why === 'stopped';
  if (!(error instanceof ModelError)) return true;
  return !error.said && error.status !== null && (error.status === 429 || error.status >= 500);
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
