import type { JsonRecord } from '../../../base/data/shared/objects';

export interface JsonRpcMessage extends JsonRecord {
  jsonrpc: '2.0';
  id?: number | string | null;
  method?: string;
}

export interface TransportEvents {
  /** Hears each message of the server, decoded. */
  onMessage(message: unknown): void;
  /** Once, with the reason for what waits for an answer; never after `close`. */
  onLost(reason: Error): void;
}

/** Carries messages to one server and back. It is used once: a new connection has a new one. */
export interface McpTransport {
  readonly mode: 'stdio' | 'streamable' | 'sse';
  readonly isAlive: boolean;
  start(events: TransportEvents): Promise<void>;
  send(message: JsonRpcMessage): Promise<void>;
  /** Safe to call more than once. */
  close(): Promise<void>;
  /** What the server has agreed to; from then on requests over HTTP name it. */
  protocolVersion?: string;
  /** Forgets a session that the server doesn't know any more. */
  forgetSession?(): void;
}

/** The server was started anew, and has not taken the message. */
export class SessionGone extends Error {}
