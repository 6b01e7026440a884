import { setTimeout as pause } from 'node:timers/promises';
import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { saysWrongKey } from '../../../chat/models/shared/connection-test';
import { adviceOn, adviceOnConnection } from '../../../chat/models/shared/failure-reason';
import type { ModelClient } from '../../../chat/models/shared/model-client';
import { BrokenOff, ModelError, ModelSilence, SHORT_CONTEXT } from '../../../chat/models/shared/model-error';
import { DEFAULT_MODEL, normalizeModelName } from '../../../chat/models/shared/model-names';
import { type ModelCall, withoutAnthropic } from '../../../chat/models/shared/model-request';
import { asksForDialogue, ownTurn } from '../../../chat/models/shared/own-turn';
import { isUnreadable, saysTooLong } from '../../../chat/models/shared/refusals';
import { adviceForGood } from '../../../chat/models/shared/refused-for-good';
import type { ModelReply } from '../../../chat/models/shared/reply-reader';
import { shortContextNotice } from '../../../chat/models/shared/short-context';
import { withThinking } from '../../../chat/models/shared/thinking';
import { writtenCalls } from '../../../chat/models/shared/written-calls';
import type { AgentApiConfig } from '../../../shell/bridge/shared/types';
import type { ChatMessage } from '../../shared/messages';
import { extractContentText } from '../../shared/token-estimate';
import { RunEnd } from '../../tools/main/run-end';
import type { ApiTool } from '../../tools/main/tool';
import { ServiceSilence, type Silence } from './service-silence';
import { wireMessages, wireTool, wireToolName } from './wire';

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
  /** The service refuses so many of the tools. Told once. */
  onToolsLeftOut(count: number): void;
}

interface MainModelOptions {
  apiConfig: AgentApiConfig;
  client: ModelClient;
  events: ModelEvents;
  sleep?(ms: number, signal: AbortSignal): Promise<unknown>;
}

/** The list is longer than the service takes. */
export class ContextTooLong extends Error {
  /** For the user, though the task can go on with a shorter list; "" for nothing new. */
  notice = '';
}

/** The service refuses to read something in the list. */
export class ContextUnfit extends Error {}

/** The task's main model. Waits for a service that is busy. */
export class MainModel {
  private readonly call: ModelCall;
  private readonly optional: JsonRecord;
  private toldOfTools = false;

  constructor(private readonly options: MainModelOptions) {
    const { apiConfig } = options;
    const { baseUrl, apiKey, model, thinkingEnabled, thinkingProvider, qwenWebSearch } = apiConfig;
    const name = normalizeModelName(model.trim() || DEFAULT_MODEL);
    this.call = withThinking({
      endpoint: withoutAnthropic({ baseUrl, apiKey, model: name }),
      thinks: thinkingEnabled,
      provider: thinkingProvider,
      body: {},
    });
    this.optional = {
      stream_options: { include_usage: true },
      ...(qwenWebSearch && thinkingProvider === 'qianwen' && { enable_search: true }),
    };
  }

  get name(): string {
    return this.call.endpoint.model;
  }

  /** Replies have been cut short: the next ones may be as long as services allow. */
  allowLongReplies(): void {
    this.optional.max_tokens = WIDE_REPLY_TOKENS;
  }

  /**
   * The names of the calls are those of the tools. Rejects with words for the user, as `ContextTooLong` or `ContextUnfit`
   * where another list may do.
   */
  async ask(messages: readonly ChatMessage[], tools: readonly ApiTool[], signal: AbortSignal): Promise<ModelReply> {
    const { sleep = (ms, until) => pause(ms, undefined, { signal: until }), events } = this.options;
    const silence = new ServiceSilence(events.onSilence);
    try {
      for (let tries = 0; ; ) {
        try {
          const reply = await this.send(messages, tools, signal, () => silence.broken());
          this.tellOfTools(reply);
          const names = new Map(tools.map((tool) => [wireToolName(tool.function.name), tool.function.name]));
          const { text, calls } = withCalls(reply, tools);
          return { ...reply, text, calls: calls.map((call) => ({ ...call, name: names.get(call.name) ?? call.name })) };
        } catch (error) {
          signal.throwIfAborted();
          if (saysTooLong(error)) throw this.tooLong(error);
          if (isUnreadable(error)) throw new ContextUnfit(wordsFor(error));
          if (!mayPass(error)) throw new Error(wordsFor(error));
          const wait = PAUSES_MS[tries++];
          if (wait === undefined) throw new RunEnd(wordsFor(error), 'failed');
          events.onBroken();
          silence.tryFailed(tries, wordsFor(error));
          console.warn('[Agent] 模型请求失败，稍后再试:', errorMessage(error));
          const asked = error instanceof ModelError && error.retryAfterMs;
          // Some always ask for 0, and a date may have passed by the clock of this computer.
          await sleep(Math.min(asked || wait, MAX_PAUSE_MS), signal);
        }
      }
    } finally {
      silence.end();
    }
  }

  private tooLong(error: unknown): ContextTooLong {
    this.options.events.onBroken();
    const failure = new ContextTooLong(wordsFor(error));
    if (failure.message.startsWith(SHORT_CONTEXT)) failure.notice = shortContextNotice(this.name);
    return failure;
  }

  private tellOfTools({ toolsLeftOut }: ModelReply): void {
    if (this.toldOfTools || toolsLeftOut === 0) return;
    this.toldOfTools = true;
    this.options.events.onToolsLeftOut(toolsLeftOut);
  }

  private async send(
    messages: readonly ChatMessage[],
    tools: readonly ApiTool[],
    signal: AbortSignal,
    onFrame: () => void,
  ): Promise<ModelReply> {
    const { client, events } = this.options;
    const { onText, onThinking } = events;
    const endsAtSpeaker = !messages.some(({ role, content }) =>
      asksForDialogue({ role, content: extractContentText(content) }),
    );
    const reply = await client.stream(
      { ...this.call, body: this.body(messages, tools) },
      { signal, idleMs: SILENCE_MS, onText, onThinking, onFrame, endsAtSpeaker },
    );
    if (!reply.whole) throw new BrokenOff('stopped');
    return reply;
  }

  private body(messages: readonly ChatMessage[], tools: readonly ApiTool[]): object {
    return {
      ...(tools.length > 0 && { tools: tools.map(wireTool) }),
      messages: wireMessages(messages, this.call.thinks === true),
      ...this.optional,
    };
  }
}

/** Also those that its service has left in the text, or in the thoughts of a reply without any. */
function withCalls(reply: ModelReply, tools: readonly ApiTool[]): Pick<ModelReply, 'text' | 'calls'> {
  const { text, thinking, calls } = reply;
  if (calls.length > 0) return reply;
  const known = tools.map(({ function: tool }) => ({ ...tool, name: wireToolName(tool.name) }));
  if (text) return writtenCalls(text, known) ?? reply;
  return { text, calls: writtenCalls(ownTurn(thinking), known)?.calls ?? [] };
}

/** The line broke, or the service is busy. */
function mayPass(error: unknown): boolean {
  if (error instanceof BrokenOff) return error.why === 'stopped';
  if (!(error instanceof ModelError)) return !adviceForGood({ status: null, body: errorMessage(error) });
  if (adviceForGood(error)) return false;
  if (error.status === null) return !saysWrongKey(error.body);
  return error.status === 408 || error.status === 429 || error.status >= 500;
}

/** The page's notice shows the first line. */
function wordsFor(error: unknown): string {
  if (error instanceof ModelSilence) return `模型服务超时：${error.message}`;
  if (error instanceof BrokenOff) return error.message;
  if (!(error instanceof ModelError))
    return twoLines(adviceOnConnection(error), `网络连接失败：${errorMessage(error)}`);
  const { status, said } = error;
  const code = status === null ? '' : ` ${status}`;
  return twoLines(adviceOn(error), `模型服务返回错误${code}：${said || '没有说明原因'}`);
}

const twoLines = (advice: string, words: string): string => [advice, words].filter(Boolean).join('\n');
