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
  connection: AbortController;
  reply?: ReadableStreamDefaultReader<string>;
  /** Forgets it, and no longer watches its window. */
  end(): void;
}

/**
 * Calls of models for the pages. Many services turn away whoever asks from a page, and pages reach no other computer at
 * home. A page may ask the models that the user has stored, and nobody else.
 */
export class PageCalls {
  private readonly calls = new Map<string, Call>();

  constructor(
    private readonly store: Pick<StoreFiles, 'read'>,
    private readonly fetch: typeof globalThis.fetch,
  ) {}

  /** null: it was stopped. */
  async ask(window: HostWindow, id: string, question: ModelQuestion) {
    const { body, ...asked } = question;
    const request = this.storedRequests().find(({ url, headers }) => isSame({ url, headers }, asked));
    if (!request) throw new Error('Not the address and key of a stored model');
    const call = this.begin(window, id);
    const { signal } = call.connection;
    try {
      const response = await fetchMoved(this.fetch, { ...request, body }, signal);
      call.reply = response.body?.pipeThrough(new TextDecoderStream()).getReader();
      return { status: response.status, headers: [...response.headers] };
    } catch (error) {
      call.end();
      if (signal.aborted) return null;
      throw error;
    }
  }

  /** What has come since; null: nothing more will. */
  async read(id: string): Promise<string | null> {
    const call = this.calls.get(id);
    const piece = await call?.reply?.read().catch((error) => {
      call.end();
      if (!call.connection.signal.aborted) throw error;
    });
    if (piece && !piece.done) return piece.value;
    call?.end();
    return null;
  }

  stop(id: string): void {
    const call = this.calls.get(id);
    call?.connection.abort();
    call?.end();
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
  private begin(window: HostWindow, id: string): Call {
    const events = ['start-loading', 'closed', 'gone'] as const;
    const watches = events.map((event) => window.on(event, () => this.stop(id)));
    const end = (): void => {
      this.calls.delete(id);
      for (const unwatch of watches) unwatch();
    };
    const call = { connection: new AbortController(), end };
    this.calls.set(id, call);
    return call;
  }
}
