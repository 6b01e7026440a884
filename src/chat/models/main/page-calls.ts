import { textOf } from '../../../base/net/shared/decode-text';
import type { ModelQuestion } from '../../../shell/bridge/shared/types';
import type { HostWindow } from '../../../shell/host/main/host';
import type { StoreFiles } from '../../../shell/store/main/store-files';
import { isSame } from '../../../shell/store/shared/changes';
import type { AiConfig, ModelEndpointConfig, VisionConfig } from '../../../shell/store/shared/records';
import { isWebAddress } from '../shared/address';
import { isEndpointComplete, resolveVisionConfig, trimEndpoint } from '../shared/endpoint';
import {
  listRequest,
  type ModelRequest,
  modelRequest,
  speaksAnthropic,
  withoutAnthropic,
} from '../shared/model-request';
import { fetchMoved } from '../shared/moved-service';

interface Call {
  window: HostWindow;
  connection: AbortController;
  reply?: ReadableStreamDefaultReader<string>;
}

/**
 * Calls of models for the pages. Many services turn away whoever asks from a page, and pages reach no other computer at
 * home. A page may ask the models that the user has stored, and nobody else.
 */
export class PageCalls {
  private readonly calls = new Map<string, Call>();
  private readonly watched = new WeakSet<HostWindow>();

  constructor(
    private readonly store: Pick<StoreFiles, 'read'>,
    private readonly fetch: typeof globalThis.fetch,
  ) {}

  /** null: it was stopped. */
  async ask(window: HostWindow, id: string, question: ModelQuestion) {
    const { body, ...asked } = question;
    const request = this.storedRequests().find(({ url, headers }) => isSame({ url, headers }, asked));
    if (!request) throw new Error('Not the address and key of a stored model');
    this.watch(window);
    const call: Call = { window, connection: new AbortController() };
    this.calls.set(id, call);
    const { signal } = call.connection;
    try {
      const response = await fetchMoved(this.fetch, { ...request, body }, signal);
      // Refusals may come in a Chinese encoding.
      const { body: reply } = response.ok ? response : new Response(await textOf(response));
      call.reply = reply?.pipeThrough(new TextDecoderStream()).getReader();
      return { status: response.status, headers: [...response.headers] };
    } catch (error) {
      this.calls.delete(id);
      if (signal.aborted) return null;
      throw error;
    }
  }

  /** What has come since; null: nothing more will. */
  async read(id: string): Promise<string | null> {
    const call = this.calls.get(id);
    const piece = await call?.reply?.read().catch((error) => {
      this.calls.delete(id);
      if (!call.connection.signal.aborted) throw error;
    });
    if (piece && !piece.done) return piece.value;
    this.calls.delete(id);
    return null;
  }

  stop(id: string): void {
    this.calls.get(id)?.connection.abort();
    this.calls.delete(id);
  }

  /** As the chat asks, as background work does, and for the names of the models. */
  private storedRequests(): ModelRequest[] {
    const main = this.stored('aiConfig');
    const vision = resolveVisionConfig(main, this.stored('visionConfig'));
    const stored = [main, trimEndpoint(this.stored('aiUtilityModel')), vision] as ModelEndpointConfig[];
    return stored
      .filter((endpoint) => isEndpointComplete(endpoint) && isWebAddress(endpoint.baseUrl))
      .flatMap((endpoint) => [
        modelRequest({ endpoint, anthropic: speaksAnthropic(endpoint.baseUrl), body: {} }),
        modelRequest({ endpoint: withoutAnthropic(endpoint), body: {} }),
        listRequest(endpoint),
      ]);
  }

  /** A file that can't be read costs only its own model. */
  private stored(key: 'aiConfig' | 'aiUtilityModel' | 'visionConfig'): Partial<AiConfig & VisionConfig> {
    try {
      return this.store.read(key) ?? {};
    } catch {
      return {};
    }
  }

  /** A page that goes ends what it has asked. */
  private watch(window: HostWindow): void {
    if (this.watched.has(window)) return;
    this.watched.add(window);
    const stopAll = (): void => {
      for (const [id, call] of this.calls) if (call.window === window) this.stop(id);
    };
    for (const event of ['start-loading', 'closed', 'gone'] as const) window.on(event, stopAll);
  }
}
