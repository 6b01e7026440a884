import type { Host, HostWindow } from '../../host/main/host';
import {
  ALLOWED_INVOKE_CHANNELS,
  ALLOWED_ON_CHANNELS,
  ALLOWED_SEND_CHANNELS,
  type EventChannels,
  type InvokeChannels,
  type SendChannels,
} from '../shared/channels';

/** As the channel's own type, but it may take its time. */
type Answering<F> = F extends (...args: infer Args) => infer Answer
  ? (...args: Args) => Answer | Promise<Answer>
  : never;
type InvokeHandlers = { [C in keyof InvokeChannels]: Answering<InvokeChannels[C]> };
type Handler = (...args: never[]) => unknown;

/** The main process's end of the message channels. */
export interface Bridge {
  /** Answers an invoke channel. A channel has one handler for the whole run. */
  handle<C extends keyof InvokeChannels>(channel: C, handler: InvokeHandlers[C]): void;
  /** Hears a send channel. */
  listen<C extends keyof SendChannels>(channel: C, handler: (...args: SendChannels[C]) => void): void;
  /** Carries an event to one window's page; a missing window is fine. */
  send<C extends keyof EventChannels>(window: HostWindow | null, channel: C, ...args: EventChannels[C]): void;
  /** Carries an event to every window's page. */
  broadcast<C extends keyof EventChannels>(channel: C, ...args: EventChannels[C]): void;
}

export function createBridge(host: Host): Bridge {
  const handlers = new Map<string, Handler>();

  function register(allowed: ReadonlySet<string>, channel: string, handler: Handler): void {
    if (!allowed.has(channel)) throw new Error(`Unlisted channel: ${channel}`);
    if (handlers.has(channel)) throw new Error(`Channel registered twice: ${channel}`);
    handlers.set(channel, handler);
  }

  function send(window: HostWindow | null, channel: string, args: unknown[]): void {
    if (!ALLOWED_ON_CHANNELS.has(channel)) throw new Error(`Unlisted channel: ${channel}`);
    if (window && !window.isDestroyed()) window.send(channel, args);
  }

  host.session.onMessage({
    send: (_window, channel, args) => {
      try {
        if (ALLOWED_SEND_CHANNELS.has(channel)) handlers.get(channel)?.(...(args as never[]));
      } catch (error) {
        console.error('[bridge]', channel, error);
      }
    },
    invoke: async (_window, channel, args) => {
      if (!ALLOWED_INVOKE_CHANNELS.has(channel)) throw new Error(`Blocked invoke: ${channel}`);
      const handler = handlers.get(channel);
      if (!handler) throw new Error(`No handler for: ${channel}`);
      try {
        return await handler(...(args as never[]));
      } catch (error) {
        // The page tells the user; whoever looks for the reason later finds it in the log.
        console.error('[bridge]', channel, error);
        throw error;
      }
    },
  });

  return {
    handle: (channel, handler) => register(ALLOWED_INVOKE_CHANNELS, channel, handler),
    listen: (channel, handler) => register(ALLOWED_SEND_CHANNELS, channel, handler),
    send: (window, channel, ...args) => send(window, channel, args),
    broadcast: (channel, ...args) => {
      for (const window of host.windows()) send(window, channel, args);
    },
  };
}
