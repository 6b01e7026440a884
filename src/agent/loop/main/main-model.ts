import { setTimeout as pause } from 'node:timers/promises';
import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { adviceFor } from '../../../chat/models/shared/connection-test';
import { type ModelClient, ModelSilence } from '../../../chat/models/shared/model-client';
import { ModelError } from '../../../chat/models/shared/model-error';
import { normalizeModelName } from '../../../chat/models/shared/model-names';
import { withoutAnthropic } from '../../../chat/models/shared/model-request';
import { getProvider, thinkingRequest } from '../../../chat/models/shared/providers';
import type { ModelReply } from '../../../chat/models/shared/reply-reader';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import type { ApiTool } from '../../tools/main/tool';
import { type ChatMessage, callsOf } from '../shared/messages';
import { RunEnd } from './run-end';
import { ServiceSilence, type Silence } from './service-silence';
import { THINKING_FIELDS, type WireForm, wireMessages, wireTool, wireToolName } from './wire';

const PAUSES_MS = [2000, 8000, 30_000];
const MAX_PAUSE_MS = 60_000;
const SILENCE_MS = 180_000;
/** Asked for once a reply was cut by its length; before, the service decides. */
const WIDE_REPLY_TOKENS = 32_768;

interface ModelEvents {
  onText(piece: string): void;
  onThinking(piece: string): void;
  onSilence(silence: Silence): void;
  /** What has come of this reply is worth nothing. */
  onBroken(): void;
}

interface MainModelOptions {
  apiConfig: AgentApiConfig;
  client: ModelClient;
  events: ModelEvents;
  sleep?(ms: number, signal: AbortSignal): Promise<unknown>;
}

/** The list is longer than the service takes. */
export class ContextTooLong extends Error {}

class BrokenReply extends Error {
  constructor() {
    super('模型的回答中断了');
  }
}

/** A call is nothing without them. */
const NEEDED = new Set(['id', 'type', 'function']);
/** A service says that something that it needs is not there. */
const MISSES = /missing|required|must be|need|缺少|缺失|必须|需要/i;
const REFUSES_SYSTEM = /\bsystem\b.*(?:role|message|prompt)|(?:role|message|prompt).*\bsystem\b/is;
const TOO_LONG =
  /context.?(?:length|window|size)|maximum context|input length|(?:token|length|prompt|input|message).{0,60}(?:exceed|too (?:long|large|many))|(?:exceed|too (?:long|large|many)).{0,60}(?:token|length|context)|上下文.{0,20}(?:长|超)|(?:长度|token).{0,20}超/is;

/** The task's main model. Gets along with what its service refuses, and waits for one that is busy. */
export class MainModel {
  private readonly endpoint: ModelEndpointConfig;
  private readonly optional: JsonRecord;
  private readonly dropped = new Set<string>();
  private thinking: WireForm['thinking'];
  private foldsSystem = false;

  constructor(private readonly options: MainModelOptions) {
    const { apiConfig } = options;
    const { baseUrl, apiKey, model, thinkingEnabled, thinkingProvider, qwenWebSearch } = apiConfig;
    const thinking = thinkingRequest(getProvider(thinkingProvider)?.thinking ?? null, thinkingEnabled);
    const name = thinking.model ?? normalizeModelName(model.trim() || 'deepseek-chat');
    this.endpoint = withoutAnthropic({ baseUrl, apiKey, model: name });
    this.thinking = thinkingEnabled ? 'orEmpty' : 'asCame';
    this.optional = {
      stream_options: { include_usage: true },
      ...thinking.fields,
      ...(qwenWebSearch && thinkingProvider === 'qianwen' && { enable_search: true }),
    };
  }

  get name(): string {
    return this.endpoint.model;
  }

  /** Replies have been cut short: the next ones may be as long as services allow. */
  allowLongReplies(): void {
    this.optional.max_tokens = WIDE_REPLY_TOKENS;
  }

  /** The names of the calls are those of the tools. Rejects with words for the user, or with `ContextTooLong`. */
  async ask(messages: readonly ChatMessage[], tools: readonly ApiTool[], signal: AbortSignal): Promise<ModelReply> {
    const { sleep = (ms, until) => pause(ms, undefined, { signal: until }), events } = this.options;
    const silence = new ServiceSilence(events.onSilence);
    try {
      for (let tries = 0; ; ) {
        try {
          const reply = await this.send(messages, tools, signal, () => silence.broken());
          const names = new Map(tools.map((tool) => [wireToolName(tool.function.name), tool.function.name]));
          return { ...reply, calls: reply.calls.map((call) => ({ ...call, name: names.get(call.name) ?? call.name })) };
        } catch (error) {
          signal.throwIfAborted();
          if (this.mend(error, messages)) continue;
          if (!mayPass(error)) throw new Error(wordsFor(error));
          const wait = PAUSES_MS[tries++];
          if (wait === undefined) throw new RunEnd(wordsFor(error), 'unanswered');
          events.onBroken();
          silence.tryFailed(tries, wordsFor(error));
          console.warn('[Agent] 模型请求失败，稍后再试:', errorMessage(error));
          const asked = error instanceof ModelError ? error.retryAfterMs : null;
          await sleep(Math.min(asked ?? wait, MAX_PAUSE_MS), signal);
        }
      }
    } finally {
      silence.end();
    }
  }

  private async send(
    messages: readonly ChatMessage[],
    tools: readonly ApiTool[],
    signal: AbortSignal,
    onActivity: () => void,
  ): Promise<ModelReply> {
    const { client, events } = this.options;
    const { onText, onThinking } = events;
    const reply = await client.stream(
      { endpoint: this.endpoint, body: this.body(messages, tools) },
      { signal, idleMs: SILENCE_MS, onText, onThinking, onActivity },
    );
    if (!reply.whole) throw new BrokenReply();
    return reply;
  }

  private body(messages: readonly ChatMessage[], tools: readonly ApiTool[]): object {
    const { dropped, thinking, foldsSystem } = this;
    const fields = Object.entries(this.optional).filter(([field]) => !dropped.has(field));
    return {
      ...(tools.length > 0 && { tools: tools.map(wireTool) }),
      messages: wireMessages(messages, { dropped, thinking, foldsSystem }),
      ...Object.fromEntries(fields),
    };
  }

  /** Whether the next try will do without what was refused, or with what was missed. */
  private mend(error: unknown, messages: readonly ChatMessage[]): boolean {
    if (!(error instanceof ModelError) || (error.status !== 400 && error.status !== 422)) return false;
    const words = `${error.said}\n${error.body}`;
    if (this.thinking !== 'always' && words.includes('reasoning_content') && MISSES.test(words)) {
      this.thinking = 'always';
      return true;
    }
    const mentioned = new Set(words.match(/\w+/g));
    const named = this.sentFields(messages).find((field) => mentioned.has(field));
    if (named) {
      this.dropped.add(named);
      return true;
    }
    if (!this.foldsSystem && REFUSES_SYSTEM.test(words)) {
      this.foldsSystem = true;
      return true;
    }
    if (TOO_LONG.test(words)) throw new ContextTooLong(wordsFor(error));
    return false;
  }

  /** What could be left out of the next request. */
  private sentFields(messages: readonly ChatMessage[]): string[] {
    const fields = new Set(Object.keys(this.optional));
    if (this.thinking !== 'asCame') fields.add('reasoning_content');
    for (const message of messages)
      for (const call of callsOf(message))
        for (const field of [...Object.keys(call), ...THINKING_FIELDS.filter((name) => message[name] !== undefined)])
          fields.add(field);
    return [...fields].filter((field) => !this.dropped.has(field) && !NEEDED.has(field));
  }
}

/** The line broke, or the service is busy. */
function mayPass(error: unknown): boolean {
  if (!(error instanceof ModelError) || error.status === null) return true;
  return error.status === 408 || error.status === 429 || error.status >= 500;
}

/** Refusals that only the user's model settings, or money, can mend. */
const FOR_THE_USER: readonly (number | null)[] = [401, 402, 403, 404];

/** The page decides by these words whether to go on by itself. Its notice shows the first line. */
function wordsFor(error: unknown): string {
  if (error instanceof ModelError) {
    const { status, body, said } = error;
    const words = `模型服务返回错误${status === null ? '' : ` ${status}`}：${said || '没有说明原因'}`;
    const advice = FOR_THE_USER.includes(status) && adviceFor({ status: status!, body }, '');
    return advice ? `${advice.text}\n${words}` : words;
  }
  if (error instanceof ModelSilence) return `模型服务超时：${error.message}`;
  return error instanceof BrokenReply ? error.message : `网络连接失败：${errorMessage(error)}`;
}
