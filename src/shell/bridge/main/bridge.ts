import { inPresentEpoch } from '../../../base/files/main/epoch';
import type { Host, HostWindow } from '../../host/main/host';
import {
  ALLOWED_INVOKE_CHANNELS,
  ALLOWED_ON_CHANNELS,
  ALLOWED_SEND_CHANNELS,
  type ChannelWindow,
  type EventChannels,
  type InvokeChannels,
  type SendChannels,
  serves,
} from '../shared/channels';

/** As the channel's own type, but it may take its time. */
type Answering<F> = F extends (...args: infer Args) => infer Answer
  ? (...args: Args) => Answer | Promise<Answer>
  : never;
export type InvokeHandlers = { [C in keyof InvokeChannels]: Answering<InvokeChannels[C]> };
type Handler = (asker: HostWindow, ...args: never[]) => unknown;

/** The main process's end of the message channels. Each hears only the windows that it serves. */
export interface Bridge {
  /** Answers an invoke channel. A channel has one handler for the whole run. */
  handle<C extends keyof InvokeChannels>(channel: C, handler: InvokeHandlers[C]): void;
  /** The same for an answer that depends on who asks. */
  handleFrom<C extends keyof InvokeChannels>(
    channel: C,
    handler: (asker: HostWindow, ...args: Parameters<InvokeHandlers[C]>) => ReturnType<InvokeHandlers[C]>,
  ): void;
  /** Hears a send channel. */
  listen<C extends keyof SendChannels>(channel: C, handler: (...args: SendChannels[C]) => void): void;
  /** Carries an event to one window's page; a missing window is fine. */
  send<C extends keyof EventChannels>(window: HostWindow | null, channel: C, ...args: EventChannels[C]): void;
  /** Carries an event to the page of every window that its channel serves. */
  broadcast<C extends keyof EventChannels>(channel: C, ...args: EventChannels[C]): void;
}

export function createBridge(host: Host): Bridge {
  const handlers = new Map<string, Handler>();

  function register(allowed: ReadonlyMap<string, ChannelWindow>, channel: string, handler: Handler): void {
    if (!allowed.has(channel)) throw new Error(`Unlisted channel: ${channel}`);
    if (handlers.has(channel)) throw new Error(`Channel registered twice: ${channel}`);
    handlers.set(channel, handler);
  }
  const withoutAsker =
    (handler: (...args: never[]) => unknown): Handler =>
    (_asker, ...args) =>
      handler(...args);

  function send(window: HostWindow | null, channel: string, args: unknown[]): void {
    if (!ALLOWED_ON_CHANNELS.has(channel)) throw new Error(`Unlisted channel: ${channel}`);
    if (window && !window.isDestroyed()) window.send(channel, args);
  }

  host.session.onMessage({
    send: (window, channel, args) => {
      try {
        if (serves(ALLOWED_SEND_CHANNELS.get(channel), window.name))
          inPresentEpoch(() => handlers.get(channel)?.(window, ...(args as never[])));
      } catch (error) {
        console.error('[bridge]', channel, error);
      }
    },
    invoke: async (window, channel, args) => {
      if (!serves(ALLOWED_INVOKE_CHANNELS.get(channel), window.name)) throw new Error(`Blocked invoke: ${channel}`);
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for: ${channel}`);
      try {
        return await inPresentEpoch(() => handler(window, ...(args as never[])));
      } catch (error) {
        // The page tells the user; whoever looks for the reason later finds it in the log.
        console.error('[bridge]', channel, error);
        throw error;
      }
    },
  });

  return {
    handle: (channel, handler) => register(ALLOWED_INVOKE_CHANNELS, channel, withoutAsker(handler)),
    handleFrom: (channel, handler) => register(ALLOWED_INVOKE_CHANNELS, channel, handler as Handler),
    listen: (channel, handler) => register(ALLOWED_SEND_CHANNELS, channel, withoutAsker(handler)),
    send: (window, channel, ...args) => send(window, channel, args),
    broadcast: (channel, ...args) => {
      for (const window of host.windows())
        if (serves(ALLOWED_ON_CHANNELS.get(channel), window.name)) send(window, channel, args);
    },
  };
}
