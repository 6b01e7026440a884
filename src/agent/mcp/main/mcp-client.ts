import { setTimeout as pause } from 'node:timers/promises';
import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { timerMs } from '../../../base/data/shared/timers';
import type { Log } from '../../../shell/log/main/log';
import { shownAddress, validateMcpUrl } from '../shared/server-address';
import { type HttpServer, mayTryOtherWay } from './http-requests';
import { SseTransport } from './sse-transport';
import { StdioTransport } from './stdio-transport';
import { StreamableTransport } from './streamable-transport';
import { type JsonRpcMessage, type McpTransport, SessionGone } from './transport';

export const PROTOCOL_VERSION = '2025-11-25';
export const CLIENT_INFO = { name: 'lorwen-agent', version: '1.0.0' };
/** For a server to hear that nobody waits for it any more. */
const GOODBYE_MS = 1000;
const MAX_LIST_TOOLS_PAGES = 20;
const MAX_LIST_TOOLS_TOTAL = 2000;
export const TOOLS_CHANGED = 'notifications/tools/list_changed';

export interface McpClientConfig extends Partial<Omit<HttpServer, 'name' | 'timeout' | 'fetch'>> {
  name: string;
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  cwd?: string;
  type?: string;
  timeout: number; // ms, of each request
  fetch: typeof fetch;
  log: Log;
  /** The connection ended by itself. */
  onExit?(): void;
  onNotification?(method: string): void;
}

export interface McpClientStatus {
  name: string;
  connected: boolean;
  transport: McpTransport['mode'];
  /** Of a remote server, without its keys. */
  url?: string;
  serverInfo: unknown;
  capabilities: unknown;
  pendingRequests: number;
}

/** Whether the server has done what it was asked for isn't known. */
export class NoAnswer extends Error {}

interface Waiting {
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Speaks with one MCP server, for as long as one connection lasts. */
export class McpClient {
  connected = false;
  serverInfo: unknown = null;
  capabilities: unknown = null;
  private transport: McpTransport;
  private isClosed = false;
  private readonly pending = new Map<unknown, Waiting>();
  private requestId = 0;
  private renewal: Promise<void> | null = null;

  constructor(private readonly config: McpClientConfig) {
    this.transport = transportOf(config);
  }

  /** Leaves nothing running when it fails. Few know in which of the two ways a server speaks at its address. */
  async connect(): Promise<void> {
    const { mode } = this.transport;
    try {
      await this.greet();
    } catch (error) {
      if (mode === 'stdio' || this.isClosed || !mayTryOtherWay(error)) throw error;
      this.transport = transportOf({ ...this.config, type: mode === 'sse' ? 'streamable' : 'sse' });
      await this.greet().catch(() => {
        throw error;
      });
    }
  }

  private async greet(): Promise<void> {
    try {
      await this.transport.start({
        onMessage: (message) => this.handleMessage(message),
        onLost: (reason) => this.lose(reason),
      });
      await this.initialize();
      this.connected = true;
    } catch (error) {
      await this.end();
      throw error;
    }
  }

  private lose(reason: Error): void {
    const { name, log, onExit } = this.config;
    const wasConnected = this.connected;
    const isRemote = this.transport.mode !== 'stdio';
    if (isRemote) log.warn(`[MCPClient:${name}] HTTP 传输连接丢失:`, reason.message);
    this.connected = false;
    this.failAll(isRemote ? `MCP 服务器连接丢失 (${name}): ${reason.message}` : reason.message);
    if (wasConnected) onExit?.();
  }

  private failAll(reason: string): void {
    const waiting = [...this.pending.values()];
    this.pending.clear();
    for (const { reject } of waiting) reject(new NoAnswer(reason));
  }

  private async initialize(): Promise<void> {
    const { name, log } = this.config;
    const hello = { protocolVersion: PROTOCOL_VERSION, capabilities: { tools: {} }, clientInfo: CLIENT_INFO };
    const result = recordOf(await this.exchange('initialize', hello));
    this.serverInfo = result.serverInfo;
    this.capabilities = result.capabilities;
    const version = typeof result.protocolVersion === 'string' ? result.protocolVersion : PROTOCOL_VERSION;
    if (version !== PROTOCOL_VERSION)
      log.warn(`[MCPClient:${name}] 服务器协议版本 ${version} 与客户端 ${PROTOCOL_VERSION} 不一致，注意兼容性`);
    this.transport.protocolVersion = version;
    await this.transport.send({ jsonrpc: '2.0', method: 'notifications/initialized', params: {} });
  }

  async sendRequest(method: string, params: JsonRecord = {}): Promise<unknown> {
    await this.renewal;
    try {
      return await this.exchange(method, params);
    } catch (error) {
      if (!(error instanceof SessionGone)) throw error;
      await this.renew();
      return this.exchange(method, params);
    }
  }

  /** A server that was started anew is greeted anew; its tools may be others now. */
  private renew(): Promise<void> {
    this.renewal ??= (async () => {
      this.transport.forgetSession?.();
      await this.initialize();
      this.config.onNotification?.(TOOLS_CHANGED);
    })().finally(() => {
      this.renewal = null;
    });
    return this.renewal;
  }

  private async exchange(method: string, params: JsonRecord): Promise<unknown> {
    const { name, timeout } = this.config;
    if (!this.transport.isAlive) throw new Error(`MCP 服务器未连接 (${name})，无法发送请求: ${method}`);
    const id = ++this.requestId;
    let timer: NodeJS.Timeout | undefined;
    try {
      return await new Promise((resolve, reject) => {
        timer = setTimeout(() => {
          reject(new NoAnswer(`MCP 请求超时 (${timeout}ms): ${method}`));
          void this.cancel(id, method, 'timeout');
        }, timerMs(timeout));
        this.pending.set(id, { method, resolve, reject });
        this.transport.send({ jsonrpc: '2.0', id, method, params }).catch((error: Error) => {
          const failure = new Error(`发送请求失败: ${error.message}`, { cause: error });
          reject(error instanceof SessionGone ? error : failure);
        });
      });
    } finally {
      clearTimeout(timer);
      this.pending.delete(id);
    }
  }

  /** Nobody waits for the answer any more. A greeting can't be taken back. */
  private async cancel(requestId: unknown, method: string, reason: string): Promise<void> {
    if (method === 'initialize') return;
    const params = { requestId, reason };
    await this.transport.send({ jsonrpc: '2.0', method: 'notifications/cancelled', params }).catch(() => {});
  }

  private handleMessage(message: unknown): void {
    if (!isRecord(message)) return;
    const { id, method, result, error } = message;
    if (id !== undefined && ('result' in message || 'error' in message)) {
      const waiting = this.pending.get(id);
      if (error) waiting?.reject(new Error(String(recordOf(error).message || JSON.stringify(error))));
      else waiting?.resolve(result);
    } else if (typeof method === 'string' && id !== undefined) this.answer(method, id as JsonRpcMessage['id']);
    else if (typeof method === 'string') this.config.onNotification?.(method);
  }

  /** Servers watch by `ping` whether anybody is there; all else that they ask for isn't offered. */
  private answer(method: string, id: JsonRpcMessage['id']): void {
    const { name, log } = this.config;
    const reply = method === 'ping' ? { result: {} } : { error: { code: -32601, message: 'Method not found' } };
    if (method !== 'ping') log.info(`[MCPClient:${name}] 收到服务器主动请求 ${method}，已回 -32601（客户端暂不支持）`);
    this.transport.send({ jsonrpc: '2.0', id, ...reply }).catch(() => {});
  }

  /** The server's tools as it lists them. A list without an end is cut. */
  async listTools(): Promise<unknown[]> {
    const { name, log } = this.config;
    const tools: unknown[] = [];
    let cursor: unknown;
    for (let page = 1; page <= MAX_LIST_TOOLS_PAGES; page++) {
      const result = recordOf(await this.sendRequest('tools/list', cursor ? { cursor } : {}));
      if (Array.isArray(result.tools)) tools.push(...result.tools);
      if (tools.length >= MAX_LIST_TOOLS_TOTAL) {
        const more = `已截断（服务器可能还有更多工具）`;
        log.warn(`[MCPClient:${name}] tools/list 达到工具总数上限 ${MAX_LIST_TOOLS_TOTAL}，${more}`);
        return tools.slice(0, MAX_LIST_TOOLS_TOTAL);
      }
      cursor = result.nextCursor;
      if (!cursor) return tools;
    }
    log.warn(`[MCPClient:${name}] tools/list 达到页数上限 ${MAX_LIST_TOOLS_PAGES}，已截断（服务器仍返回 nextCursor）`);
    return tools;
  }

  callTool(name: string, args: JsonRecord): Promise<unknown> {
    return this.sendRequest('tools/call', { name, arguments: args });
  }

  async disconnect(): Promise<void> {
    this.isClosed = true;
    this.connected = false;
    // That nobody is there any more doesn't make a server stop what it is doing.
    const calledOff = [...this.pending].map(([id, { method }]) => this.cancel(id, method, 'stopped'));
    if (calledOff.length > 0) await Promise.race([Promise.all(calledOff), pause(GOODBYE_MS)]);
    await this.end();
  }

  private async end(): Promise<void> {
    this.connected = false;
    this.failAll(`MCP 服务器已断开 (${this.config.name})`);
    await this.transport.close();
  }

  getStatus(): McpClientStatus {
    const { connected, serverInfo, capabilities } = this;
    const { name, url } = this.config;
    return {
      name,
      connected,
      ...(url && { url: shownAddress(url) }),
      serverInfo,
      capabilities,
      transport: this.transport.mode,
      pendingRequests: this.pending.size,
    };
  }
}

function transportOf(config: McpClientConfig): McpTransport {
  const { command = '', args = [], env = {}, cwd, url, type, headers = {}, ...rest } = config;
  if (!url) return new StdioTransport({ name: config.name, command, args, env, cwd }, config.log);
  const server: HttpServer = { ...rest, url: validateMcpUrl(url).href, headers };
  return type === 'sse' ? new SseTransport(server) : new StreamableTransport(server);
}
