import { clamp } from '../../../base/data/shared/numbers';
import { recordOf } from '../../../base/data/shared/objects';
import { timerMs } from '../../../base/data/shared/timers';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { gettingAlong } from './getting-along';
import { BrokenOff, refusalOf } from './model-error';
import { type ModelCall, modelRequest } from './model-request';
import { type ModelReply, type ReplyListeners, readReply } from './reply-reader';
import { toolCount } from './request-changes';
import type { ChatUsage } from './usage';

interface ModelClientOptions {
  fetch: typeof fetch;
  /** Called once for each finished call; null: the service reported no usage. */
  book(endpoint: ModelEndpointConfig, usage: ChatUsage | null): void;
}

export interface StreamOptions extends ReplyListeners {
  signal?: AbortSignal;
  /** Ends a call that shows no sign of life for so long, with a `ModelSilence`. */
  idleMs?: number;
}

export class ModelSilence extends Error {
  constructor(readonly limitMs: number) {
    super(`${limitMs / 1000} 秒无新内容`);
  }
}

/**
 * Speaks to every model, in pages and in the main process. Gets along with what services refuse; rejects with a
 * `ModelError` where that can't be, and with `BrokenOff` when a service ends its reply midway.
 */
export class ModelClient {
  constructor(private readonly options: ModelClientOptions) {}

  /** A reply that is heard while it comes. */
  async stream(call: ModelCall, { signal, idleMs, ...listeners }: StreamOptions = {}): Promise<ModelReply> {
    const silence = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const wait = (): void => {
      clearTimeout(timer);
      if (idleMs) timer = setTimeout(() => silence.abort(new ModelSilence(idleMs)), timerMs(idleMs));
    };
    const onActivity = (): void => {
      wait();
      listeners.onActivity?.();
    };
    wait();
    const either = signal ? AbortSignal.any([signal, silence.signal]) : silence.signal;
    try {
      const body = { ...call.body, stream: true };
      const reply = await this.ask({ ...call, body }, either, { ...listeners, onActivity });
      signal?.throwIfAborted();
      return reply;
    } catch (error) {
      throw silence.signal.aborted ? silence.signal.reason : error;
    } finally {
      clearTimeout(timer);
    }
  }

  /** A reply in one piece. */
  once(call: ModelCall, signal?: AbortSignal): Promise<ModelReply> {
    return this.ask(call, signal);
  }

  /** As `once`, but a model whose thoughts used up the whole budget is asked again with a wider one. */
  async answer(call: ModelCall & { body: { max_tokens: number } }, signal?: AbortSignal): Promise<ModelReply> {
    const reply = await this.once(call, signal);
    if (!thoughtItselfOut(reply)) return reply;
    return this.once({ ...call, body: { ...call.body, max_tokens: widerBudget(call.body.max_tokens) } }, signal);
  }

  private ask(question: ModelCall, signal?: AbortSignal, listeners?: ReplyListeners): Promise<ModelReply> {
    return gettingAlong(question, async (call) => {
      const { url, ...request } = modelRequest(call);
      const response = await this.options.fetch(url, { ...request, signal });
      if (!response.ok) throw await refusalOf(response);
      const reply = await readReply(response, listeners);
      this.options.book(call.endpoint, reply.usage);
      if (reply.breach) throw new BrokenOff(reply.breach);
      return { ...reply, toolsLeftOut: toolCount(recordOf(question.body)) - toolCount(call.body) };
    });
  }
}

/** The thoughts used up the whole budget: the same question with a wider one may bring an answer. */
export const thoughtItselfOut = ({ text, thinking, isCut }: ModelReply): boolean => !text && thinking !== '' && isCut;

/** Tokens for a second try after the thoughts used up the first budget. */
export const widerBudget = (tokens: number): number => clamp(4 * tokens, 16_384, 32_768);
