/*
 * Gives a page a frozen object for exchanging messages with the main process, limited to the
 * listed channels. Outgoing calls go straight to the transport, while events arrive through one
 * transport handler that passes them to the listeners kept per channel. An unlisted channel is
 * silently ignored by `send`, `on` and `once`, but makes `invoke` reject.
 */
import type { Dispose } from '../../../base/data/shared/disposers';
import {
  ALLOWED_INVOKE_CHANNELS,
  ALLOWED_ON_CHANNELS,
  ALLOWED_SEND_CHANNELS,
  type EventChannels,
  type InvokeChannels,
  type SendChannels,
} from './channels';

/** The one door of a page to the main process; pages find it as `window.lorwen`. */
export interface PageBridge {
  getAppVersion(): Promise<string>;
  /** Where a file that the user chose or dropped lies; "" for one that lies nowhere. */
  filePath(file: File): Promise<string>;
  readonly ipc: {
    send<C extends keyof SendChannels>(channel: C, ...args: SendChannels[C]): void;
    on<C extends keyof EventChannels>(channel: C, listener: (...args: EventChannels[C]) => void): Dispose;
    once<C extends keyof EventChannels>(channel: C, listener: (...args: EventChannels[C]) => void): void;
    invoke<C extends keyof InvokeChannels>(
      channel: C,
      ...args: Parameters<InvokeChannels[C]>
    ): Promise<ReturnType<InvokeChannels[C]>>;
  };
}

/** How a host carries messages between the page and the main process. */
interface PageTransport {
  send(channel: string, args: unknown[]): void;
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  onEvent(deliver: (channel: string, args: unknown[]) => void): void;
  filePath(file: File): Promise<string>;
}

/**
 * With `never[]` as parameters, listeners of every signature fit.
 */
type Listener = (...args: never[]) => void;

export function createPageBridge(transport: PageTransport): PageBridge {
  const listeners = new Map<string, Set<{ call: Listener }>>();

  transport.onEvent((channel, args) => {
    // Goes through a copy: a listener added during delivery waits for the next event, and one
    // removed meanwhile is still called this time.
    for (const { call } of [...(listeners.get(channel) ?? [])]) {
      try {
        call(...(args as never[]));
      } catch (error) {
        console.error('[bridge]', channel, error);
      }
    }
  });

  function subscribe(channel: string, call: Listener): Dispose {
    if (!ALLOWED_ON_CHANNELS.has(channel)) return () => {};
    // A fresh object for each subscription: the same function registered twice is called twice,
    // and each disposer removes just its own entry.
    const entry = { call };
    const entries = listeners.get(channel) ?? new Set();
    listeners.set(channel, entries.add(entry));
    return () => {
      entries.delete(entry);
    };
  }

  // Being async, it turns the throw for a blocked channel into a rejected promise.
  const invoke = async (channel: string, ...args: unknown[]): Promise<unknown> => {
    if (!ALLOWED_INVOKE_CHANNELS.has(channel)) throw new Error(`Blocked invoke: ${channel}`);
    return transport.invoke(channel, args);
  };

  // Freezing is shallow, so `ipc` is frozen separately.
  return Object.freeze({
    getAppVersion: () => invoke('get-app-version'),
    filePath: transport.filePath,
    ipc: Object.freeze({
      send(channel: string, ...args: unknown[]): void {
        if (ALLOWED_SEND_CHANNELS.has(channel)) transport.send(channel, args);
      },
      on: subscribe,
      once(channel: string, listener: Listener): void {
        const stop = subscribe(channel, (...args) => {
          // Unsubscribes first, so that a listener that throws or sets off the same event again
          // isn't called twice.
          stop();
          listener(...args);
        });
      },
      invoke,
    }),
  }) as unknown as PageBridge;
}
