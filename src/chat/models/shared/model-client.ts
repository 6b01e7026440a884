import { clamp } from '../../../base/data/shared/numbers';
import { type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { timerMs } from '../../../base/data/shared/timers';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { isLocalBaseUrl, isWebAddress } from './address';
import { gettingAlong } from './getting-along';
import { BrokenOff, ModelError, ModelSilence, refusalOf } from './model-error';
import { mostAlike, namesIn } from './model-list';
import { listRequest, type ModelCall, modelRequest } from './model-request';
import { fetchMoved } from './moved-service';
import { saysNoModel } from './refused-for-good';
import { type ModelReply, type ReplyListeners, readReply } from './reply-reader';
import { toolCount } from './request-changes';
import { sawOnlyTheEnd } from './short-context';
import type { ChatUsage } from './usage';

const LIST_LIMIT_MS = 8000;

interface ModelClientOptions {
  fetch: typeof fetch;
  /** Called once for each finished call; null: the service reported no usage. */
  book(endpoint: ModelEndpointConfig, usage: ChatUsage | null): void;
}

interface AskListeners extends ReplyListeners {
  /** The model saw only the end of the question. Without this listener, its reply is worth nothing. */
  onUnseen?(): void;
}

export interface StreamOptions extends AskListeners {
  signal?: AbortSignal;
  /** Ends a call that shows no sign of life for so long, with a `ModelSilence`. */
  idleMs?: number;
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

  /** A whole answer in one piece. Ends with a `ModelSilence` after `limitMs`; more room gets more time. */
  answer(
    { body, ...call }: ModelCall & { body: { max_tokens: number } },
    { limitMs, signal }: { limitMs: number; signal?: AbortSignal },
  ): Promise<ModelReply> {
    return wholeReply(async (max_tokens) => {
      const limit = AbortSignal.timeout(timerMs(max_tokens > body.max_tokens ? 3 * limitMs : limitMs));
      const either = signal ? AbortSignal.any([signal, limit]) : limit;
      try {
        return await this.once({ ...call, body: { ...body, max_tokens } }, either);
      } catch (error) {
        throw limit.aborted && !signal?.aborted ? new ModelSilence(limitMs) : error;
      }
    }, body.max_tokens);
  }

  private async ask(question: ModelCall, signal?: AbortSignal, listeners: AskListeners = {}): Promise<ModelReply> {
    try {
      return await gettingAlong(question, (call) =>
        this.send(call, toolCount(recordOf(question.body)), signal, listeners),
      );
    } catch (error) {
      if (error instanceof ModelError) await this.explain(error, question.endpoint, signal);
      throw error;
    }
  }

  private async send(
    call: ModelCall & { body: JsonRecord },
    tools: number,
    signal: AbortSignal | undefined,
    listeners: AskListeners,
  ): Promise<ModelReply> {
    const request = modelRequest(call);
    if (!isWebAddress(request.url)) throw new TypeError('Invalid URL');
    const response = await fetchMoved(this.options.fetch, request, signal);
    if (!response.ok) throw await refusalOf(response);
    const reply = await readReply(response, listeners);
    this.options.book(call.endpoint, reply.usage);
    if (reply.breach) throw new BrokenOff(reply.breach);
    if (isLocalBaseUrl(call.endpoint.baseUrl) && sawOnlyTheEnd(call.body, reply.usage)) {
      if (!listeners.onUnseen) throw new BrokenOff('unseen');
      listeners.onUnseen();
    }
    return { ...reply, toolsLeftOut: tools - toolCount(call.body) };
  }

  /** Adds what the service's own words don't tell. */
  private async explain(error: ModelError, endpoint: ModelEndpointConfig, signal?: AbortSignal): Promise<void> {
    error.model = endpoint.model.trim();
    error.isOwn = isLocalBaseUrl(endpoint.baseUrl);
    if (!saysNoModel(error.body)) return;
    const limit = AbortSignal.timeout(LIST_LIMIT_MS);
    const either = signal ? AbortSignal.any([signal, limit]) : limit;
    try {
      const list = await fetchMoved(this.options.fetch, listRequest(endpoint), either);
      error.others = mostAlike(error.model, namesIn(await list.text()));
    } catch {
      // Not every service has such a list.
    }
  }
}

/**
 * Whatever is kept of a model's words has come through here. A reply that found no room, since thoughts take theirs from
 * the same budget, is asked for again with more. One that isn't whole then, or broke off, rejects with `BrokenOff`.
 */
export async function wholeReply(
  ask: (maxTokens: number) => Promise<ModelReply>,
  maxTokens: number,
): Promise<ModelReply> {
  let reply = await ask(maxTokens);
  if (reply.isCut) reply = await ask(widerBudget(maxTokens));
  if (reply.isCut) throw new BrokenOff('long', reply.text);
  if (!reply.whole) throw new BrokenOff('stopped', reply.text);
  return reply;
}

/** Tokens for a second try after the first budget was too small. */
export const widerBudget = (tokens: number): number => clamp(4 * tokens, 16_384, 32_768);
