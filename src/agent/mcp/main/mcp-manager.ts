/*
 * Holds a task's connections to its MCP servers and the tools that come from them. Cached
 * definitions become tools without a start; a tool that needs its server goes through
 * ensureConnected and connectServer to connect, which replaces the client and lists the tools
 * anew. Clients, attempts and timers are kept in maps by server name, and much of the code
 * compares a client with the map to tell whether it is still the current one. An unexpected exit
 * leads to reconnects with growing delays. The outcome of each listing goes to a manifest on disk,
 * which later tasks and the settings read.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import type { Log } from '../../../shell/log/main/log';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { shownAddress } from '../shared/server-address';
import {
  argsOf,
  authTypeOf,
  hasToken,
  isOAuthServer,
  type McpConfig,
  McpConfigFile,
  type McpServerConfig,
} from './config-file';
import { wantsLogin } from './http-requests';
import { maskArgs, maskHeaders } from './masked';
import { McpClient, TOOLS_CHANGED } from './mcp-client';
import { McpTool } from './mcp-tool';
import { withMemoryFile } from './memory-file';
import { maskOAuthState, missingServer, type OAuthOwner, OAuthSessions } from './oauth-sessions';
import { openLoginPage } from './open-login-page';
import { startIn } from './server-folder';
import { startable } from './server-start';
import { buildMcpToolName, ServerSegments, uniqueName } from './tool-names';
import {
  type McpToolDefinition,
  readManifest,
  type ToolsManifest,
  toolDefinitions,
  writeManifest,
} from './tools-manifest';

/** One server may announce many changes at once. */
const TOOLS_LIST_CHANGED_DEBOUNCE_MS = 500;
/**
 * Attempts in a row without a stable return between them; the next one after these gives the
 * server up.
 */
const MAX_ATTEMPTS = 3;
const RECONNECT_MS = 2000; // before the first attempt; doubled for each further one
/** A server that ends sooner after a reconnect hasn't really come back. */
const STABLE_MS = 60_000;
/**
 * Used where the entry's timeout is missing, zero or not a number.
 */
const REQUEST_MS = 60_000;

export interface McpManagerOptions {
  /** Shows the user a page in the system's browser; rejects when it can't. */
  openExternal?(address: string): Promise<void>;
  /** Where its servers start; without it, in the folder that the page shows. */
  workDir?: string;
  /** A tool whose definition changed is in both lists. */
  onToolsChanged?(added: McpTool[], removed: McpTool[]): void;
  onProgress?(event: AgentProgressEvent): void;
}

/**
 * The tool names are the full ones that this class builds, not those the server uses itself.
 */
interface ConnectResult {
  name: string;
  serverInfo: unknown;
  tools: string[];
}

/** A connection that is being made. */
interface Attempt {
  /**
   * Unset until the entry has passed its checks; from then on a disconnect can end a start that is
   * still under way.
   */
  client?: McpClient;
  /**
   * Set by disconnectServer and looked at between the steps of connect, since a running promise
   * can't be stopped from outside.
   */
  isCancelled: boolean;
  done: Promise<ConnectResult>;
}

/**
 * The MCP servers of one task. It begins without a connection: tools are offered as they were the last time, and the
 * first call of one starts its server. Settings use one for as long as a channel takes, and connect nothing.
 */
export class McpManager implements OAuthOwner {
  /**
   * Read once, then replaced after this manager adds or removes a server. What other tasks write
   * meanwhile does not show up by itself.
   */
  config: McpConfig;
  manifest: ToolsManifest;
  /** Read afresh for each event. */
  onProgress: (event: AgentProgressEvent) => void;
  readonly openExternal: (address: string) => Promise<void>;
  readonly userDataPath: string;
  readonly file: McpConfigFile;
  readonly fetch: typeof fetch;
  readonly log: Log;
  /**
   * A function, so the folder is looked up at each start and a change of workspace counts for the
   * next one.
   */
  private readonly workspace: () => unknown;
  /**
   * Field initializers run before the constructor's body, so the manager handed over here has no
   * file, log or config yet. The sessions must not read them while being constructed.
   */
  readonly oauth = new OAuthSessions(this);
  private readonly onToolsChanged: NonNullable<McpManagerOptions['onToolsChanged']>;
  private readonly segments: ServerSegments;
  /**
   * Just current connections: a client enters after it has connected and leaves before it is
   * disconnected on purpose. One that exited by itself stays until it is replaced or given up.
   */
  private readonly clients = new Map<string, McpClient>();
  /**
   * By full name and over all servers, including tools whose server has not been started.
   */
  private readonly tools = new Map<string, McpTool>();
  /** All roads to a server share one attempt. */
  private readonly connecting = new Map<string, Attempt>();
  private readonly reconnects = new Map<string, NodeJS.Timeout>();
  /** The attempt that brought a server back, and when. */
  private readonly returns = new Map<string, { attempt: number; at: number }>();
  private readonly refreshes = new Map<string, NodeJS.Timeout>();
  /**
   * Goes from false to true once and is not reset, so a manager that was shut down can't be used
   * again.
   */
  private isShuttingDown = false;

  /**
   * The order counts: reading the manifest needs the path and the log, loading the config needs
   * the file, and the name segments are made from the loaded names.
   */
  constructor(context: MainContext, options: McpManagerOptions = {}) {
    this.log = context.log;
    this.userDataPath = context.userData;
    this.fetch = proxiedFetch(context);
    this.file = new McpConfigFile(context);
    this.workspace = () =>
      options.workDir ?? attempt('[MCP] 读取工作区', () => context.store.read('agentCurrentWorkspace'));
    this.openExternal = options.openExternal ?? ((address) => openLoginPage(context, address));
    this.onToolsChanged = options.onToolsChanged ?? (() => {});
    this.onProgress = options.onProgress ?? (() => {});
    this.manifest = readManifest(this.userDataPath, this.log);
    this.config = this.loadConfig();
    this.segments = new ServerSegments(Object.keys(this.config.mcpServers));
  }

  private loadConfig(): McpConfig {
    try {
      return this.file.read();
    } catch (error) {
      this.log.warn('[MCPManager] 加载配置失败:', errorMessage(error));
      // An unreadable config counts as one without servers, so the task can still begin. Having no
      // prototype, the object doesn't answer to names such as "constructor".
      return { mcpServers: Object.create(null) };
    }
  }

  /**
   * Starts nothing. A disabled server is passed over, one that has not been listed yet adds no
   * tools, and the number returned covers all servers.
   */
  registerCachedTools(): number {
    for (const [name, { disabled }] of Object.entries(this.config.mcpServers)) {
      if (!disabled) this.setTools(name, this.manifest[name]?.tools ?? []);
    }
    return this.tools.size;
  }

  /**
   * In the order of the map. Being an arrow function, it keeps its manager when passed on by
   * itself.
   */
  getTools = (): McpTool[] => [...this.tools.values()];

  private toolsOf = (name: string): McpTool[] => this.getTools().filter(({ mcpServerName }) => mcpServerName === name);

  /** Tools that are as they were keep their instance. */
  private setTools(name: string, definitions: readonly McpToolDefinition[]): { added: McpTool[]; removed: McpTool[] } {
    const before = this.toolsOf(name);
    const segment = this.segments.of(name);
    const label = this.segments.labelOf(name);
    const taken = new Set<string>();
    const after = definitions.map((definition) => {
      const fullName = uniqueName(buildMcpToolName(segment, definition.name), definition.name, taken);
      // Both the full name and the definition must match. A new description thus makes a new
      // instance, and the tool shows up as removed and as added.
      const same = before.find((tool) => tool.name === fullName && isSame(tool.definition, definition));
      // The tool gets a way to a connection instead of a client, so it survives restarts and can
      // start a server that isn't running.
      const reach = (): Promise<McpClient> => this.ensureConnected(name);
      return same ?? new McpTool(definition, { server: name, name: fullName, label, reach });
    });
    // All old ones go before the new ones come, which drops vanished tools and moves this server's
    // to the end. With a1, a2, b1 in the map, a new list a1, a3 for the first server leaves b1,
    // a1, a3.
    for (const tool of before) this.tools.delete(tool.name);
    for (const tool of after) this.tools.set(tool.name, tool);
    // Compared by instance, which works because unchanged tools were carried over above.
    return {
      added: after.filter((tool) => !before.includes(tool)),
      removed: before.filter((tool) => !after.includes(tool)),
    };
  }

  /** Never rejects. */
  connectServers(names: readonly string[]): Promise<{ name: string; success: boolean; error?: string }[]> {
    // Unknown and disabled names are left out, so the answer can be shorter than the list of
    // names.
    const enabled = names.filter((name) => this.config.mcpServers[name] && !this.config.mcpServers[name].disabled);
    // Each failure becomes a row of its own; otherwise the first one would reject the whole and
    // hide how the others went.
    return Promise.all(
      enabled.map((name) =>
        this.connectServer(name).then(
          () => ({ name, success: true }),
          (error) => {
            this.log.warn(`[MCPManager] 连接 ${name} 失败:`, errorMessage(error));
            return { name, success: false, error: errorMessage(error) };
          },
        ),
      ),
    );
  }

  /** The living connection, which is made when there is none. */
  async ensureConnected(name: string): Promise<McpClient> {
    const client = this.clients.get(name);
    // Comes before the checks, so a living connection is used without looking at the entry again.
    if (client?.connected) return client;
    const entry = this.config.mcpServers[name];
    if (!entry) throw missingServer(name);
    if (this.isShuttingDown) throw new Error(`MCP 服务器 "${name}" 未连接：任务已结束，连接通道已关闭`);
    // Checked here and not in connectServer, so a tool call can't start a disabled server while a
    // direct connect can.
    if (entry.disabled) throw new Error(`MCP 服务器 "${name}" 已被禁用（设置 → 扩展能力可重新启用）`);
    await this.connectServer(name);
    // Looked up again, because the server may have exited or been disconnected since the attempt
    // settled.
    const made = this.clients.get(name);
    if (!made?.connected) throw new Error(`MCP 服务器 "${name}" 连接失败`);
    return made;
  }

  /** Connects anew what is connected already, also a server that is switched off. */
  connectServer(name: string): Promise<ConnectResult> {
    // Whoever asks during an attempt gets the same promise, so one process is started and a
    // failure is recorded once.
    const running = this.connecting.get(name);
    if (running) return running.done;
    // The work begins a microtask later, when this constant has its value and the attempt is in
    // the map. Called directly, connect would be handed a constant that isn't initialized yet.
    const attempt: Attempt = {
      isCancelled: false,
      done: Promise.resolve()
        .then(() => this.connect(name, attempt))
        .catch((error) => {
          // An attempt ended by a disconnect or by the end of the task says nothing about the
          // server, so it is neither recorded nor announced.
          if (!this.isShuttingDown && !attempt.isCancelled) {
            this.recordFailure(name, error);
            this.onProgress({ type: 'mcp_connect_failed', server: name, error: inWords(errorMessage(error)) });
          }
          throw error;
        })
        .finally(() => this.connecting.delete(name)),
    };
    // Set synchronously, so it comes before the deletion in "finally", which runs in a later
    // microtask at the soonest.
    this.connecting.set(name, attempt);
    return attempt.done;
  }

  private async connect(name: string, attempt: Attempt): Promise<ConnectResult> {
    // Repeated after waiting, since a disconnect may have come in between. The end of the task is
    // named first when both hold.
    const checkWanted = (): void => {
      if (this.isShuttingDown) throw new Error(`MCP 服务器 "${name}" 取消连接：任务已结束`);
      if (attempt.isCancelled) throw new Error(`MCP 服务器已断开 (${name})`);
    };
    checkWanted();
    if (!this.config.mcpServers[name]) throw missingServer(name);
    // The old client is closed before a new one is made, so two processes of one server don't run
    // side by side. Waiting timers for the name go with it.
    const [entry] = await Promise.all([this.keepMemories(name), this.closeClient(name)]);
    checkWanted();
    const command = entry.url ? shownAddress(entry.url) : String(entry.command);
    this.onProgress({ type: 'mcp_connecting', server: name, command });
    // An entry that may not or cannot be started throws here, before a client exists.
    const client = this.makeClient(name, startable(name, entry));
    // Noted before the connection is awaited; otherwise a disconnect during a slow start would not
    // reach the client.
    attempt.client = client;
    // When a disconnect cut the start short, the client's own error would mislead, so the reason
    // for the disconnect is thrown instead.
    await client.connect().catch((error) => {
      checkWanted();
      throw error;
    });
    // Must come before the listing, because listTools drops the answer of a client that isn't the
    // current one.
    this.clients.set(name, client);
    await this.listTools(name, client);
    const toolNames = this.toolsOf(name).map((tool) => tool.name);
    this.onProgress({ type: 'mcp_connected', server: name, tools: toolNames.length, toolNames });
    return { name, serverInfo: client.serverInfo, tools: toolNames };
  }

  /** Entries from earlier versions don't say where the memory server keeps what it was told. */
  private async keepMemories(name: string): Promise<McpServerConfig> {
    const entry = this.config.mcpServers[name]!;
    const kept = await withMemoryFile(entry, this.userDataPath);
    // The same object back means that nothing was added, which spares a write at each start.
    if (kept === entry) return entry;
    this.config.mcpServers[name] = kept;
    // On disk just the environment is replaced, and just if the entry still exists, so other
    // changes to it stay and a removed server doesn't come back.
    await this.file.change(({ mcpServers }) => {
      if (mcpServers[name]) mcpServers[name].env = kept.env;
    });
    return kept;
  }

  private makeClient(name: string, entry: McpServerConfig): McpClient {
    const { command, args, env, url, type, headers, timeout } = entry;
    // The handlers below refer to this constant, which is fine as they run later; the written type
    // is needed because the value mentions itself.
    const client: McpClient = new McpClient({
      name,
      command,
      env,
      ...startIn(this.workspace(), command, args ?? []),
      url,
      type,
      headers,
      fetch: this.fetch,
      log: this.log,
      timeout: Number(timeout) || REQUEST_MS,
      ...(isOAuthServer(entry) && {
        // Functions instead of a fixed header, so the client can ask for the current token or have
        // a refused one renewed.
        getAuthToken: () => this.oauth.getValidToken(name),
        refreshAuthToken: (refused: string) => this.oauth.refreshIfPossible(name, refused),
      }),
      // Counts on from the last return unless that lasted over a minute. Back on attempt 2 and
      // gone after 10 seconds gives attempt 3; gone after 2 minutes gives attempt 1. Without an
      // earlier return it is 1 either way.
      onExit: () => {
        const { attempt = 0, at = 0 } = this.returns.get(name) ?? {};
        const isBack = performance.now() - at > STABLE_MS;
        // A client that was closed on purpose has left the map already, and one that ends during
        // its start isn't in it yet, so neither sets off a reconnect here.
        if (this.clients.get(name) === client) this.scheduleReconnect(name, isBack ? 1 : attempt + 1);
      },
      onNotification: (method) => {
        if (method === TOOLS_CHANGED && this.clients.get(name) === client) this.refreshToolsSoon(name, client);
      },
    });
    return client;
  }

  private async listTools(name: string, client: McpClient): Promise<void> {
    const definitions = toolDefinitions(await client.listTools());
    // The client may have been replaced or closed during the request, and a late answer must not
    // overwrite newer tools.
    if (this.clients.get(name) !== client) return;
    this.recordManifestTools(name, definitions);
    const { added, removed } = this.setTools(name, definitions);
    // Stays silent when the server's list equals the cached one, which spares listeners a change
    // without content.
    if (added.length + removed.length > 0) this.onToolsChanged(added, removed);
  }

  private recordManifestTools(name: string, tools: McpToolDefinition[] | null): void {
    // A successful listing replaces the whole record, and with it an earlier failure; null takes
    // the record away.
    this.changeManifest((manifest) => {
      if (tools) manifest[name] = { savedAt: new Date().toISOString(), tools };
      else delete manifest[name];
    });
  }

  /** For the settings, which show how each server's last start went. */
  private recordFailure(name: string, error: unknown): void {
    const entry = this.config.mcpServers[name];
    // Where a login is missing, nothing was started.
    if (!entry || (isOAuthServer(entry) && !hasToken(entry))) return;
    this.changeManifest((manifest) => {
      // The tools and time of the last success are kept, so a server that fails once is still
      // offered to the next task.
      const { savedAt = new Date().toISOString(), tools = [] } = manifest[name] ?? {};
      // Just for entries that don't say how they sign in, where the refusal is the one hint that a
      // login is needed.
      const needsLogin = wantsLogin(error) && authTypeOf(entry) === 'none';
      manifest[name] = { savedAt, tools, failure: inWords(errorMessage(error)), ...(needsLogin && { needsLogin }) };
    });
  }

  /**
   * Reads, changes and writes without an await in between, so no other task in this process can
   * slip in a change that would be lost.
   */
  private changeManifest(change: (manifest: ToolsManifest) => void): void {
    try {
      // Tasks that run side by side have each recorded servers of their own.
      const manifest = readManifest(this.userDataPath, this.log);
      change(manifest);
      // Taken over before the write, so this task goes on with the new state even if the disk
      // refuses it.
      this.manifest = manifest;
      writeManifest(this.userDataPath, manifest);
    } catch (error) {
      this.log.warn('[MCPManager] 工具清单缓存写入失败:', errorMessage(error));
    }
  }

  private refreshToolsSoon(name: string, client: McpClient): void {
    // Each announcement starts the wait again: three at 0, 200 and 400 ms lead to one listing at
    // 900 ms.
    clearTimeout(this.refreshes.get(name));
    // Nobody awaits the listing, so its errors are caught and logged here. The timer is
    // unreferenced and doesn't keep the process alive.
    const timer = setTimeout(() => {
      this.refreshes.delete(name);
      this.listTools(name, client).catch((error) =>
        this.log.warn(`[MCPManager] ${name} 工具表对账失败:`, errorMessage(error)),
      );
    }, TOOLS_LIST_CHANGED_DEBOUNCE_MS).unref();
    this.refreshes.set(name, timer);
  }

  private scheduleReconnect(name: string, attempt: number): void {
    if (this.isShuttingDown) return;
    // Attempts count from 1, so the fourth one ends it. The disconnect then also removes the dead
    // client and its tools.
    if (attempt > MAX_ATTEMPTS) {
      this.log.warn(`[MCPManager] ${name} ${MAX_ATTEMPTS} 次重连均失败，放弃`);
      this.onProgress({ type: 'mcp_reconnect_failed', server: name, attempts: MAX_ATTEMPTS });
      void this.disconnectServer(name);
      return;
    }
    // Gives 2000, 4000 and 8000 ms for attempts 1, 2 and 3.
    const delay = RECONNECT_MS * 2 ** (attempt - 1);
    this.log.warn(`[MCPManager] ${name} 意外退出，${delay}ms 后第 ${attempt} 次重连`);
    this.onProgress({ type: 'mcp_reconnecting', server: name, attempt, delay });
    // One timer for each server, or two reconnects could be waiting at once.
    clearTimeout(this.reconnects.get(name));
    this.reconnects.set(name, setTimeout(() => void this.reconnect(name, attempt), delay).unref());
  }

  private async reconnect(name: string, attempt: number): Promise<void> {
    this.reconnects.delete(name);
    // The server may have been removed, or a tool call may have brought it back during the delay.
    if (!this.config.mcpServers[name] || this.clients.get(name)?.connected) return;
    const done = this.connectServer(name);
    // Read right after the call, while the attempt is surely still in the map; once it has settled
    // it is gone from there.
    const running = this.connecting.get(name);
    try {
      await done;
      // Noted for onExit, which decides by it whether a later exit counts on from this attempt.
      this.returns.set(name, { attempt, at: performance.now() });
      this.log.info(`[MCPManager] ${name} 重连成功（第 ${attempt} 次）`);
      this.onProgress({ type: 'mcp_reconnected', server: name, attempt });
    } catch (error) {
      this.log.warn(`[MCPManager] ${name} 第 ${attempt} 次重连失败:`, errorMessage(error));
      // A cancelled attempt means that somebody disconnected the server, so it is left alone.
      // Otherwise the next delay begins.
      if (!running?.isCancelled) this.scheduleReconnect(name, attempt + 1);
    }
  }

  private async closeClient(name: string): Promise<void> {
    // Timers go first, so neither a reconnect nor a refresh can start while the client is closing.
    for (const timers of [this.reconnects, this.refreshes]) {
      clearTimeout(timers.get(name));
      timers.delete(name);
    }
    const client = this.clients.get(name);
    // Taken out of the map before the disconnect, by which onExit knows that this end was wanted.
    this.clients.delete(name);
    await client?.disconnect();
  }

  async disconnectServer(name: string): Promise<void> {
    const attempt = this.connecting.get(name);
    // Set before anything is awaited, so the attempt stops at its next check even if it has no
    // client yet.
    if (attempt) attempt.isCancelled = true;
    // The client of a running attempt may not be in the map yet, so it is ended separately.
    await Promise.all([attempt?.client?.disconnect(), this.closeClient(name)]);
    // The entry stays in the config, so the server can be connected again later.
    this.setTools(name, []);
  }

  /** For good: nothing connects after it, and what is being connected ends, too. */
  async disconnectAll(): Promise<void> {
    // Comes first: from here on attempts stop at their next check and no reconnect is scheduled.
    this.isShuttingDown = true;
    // A name can come up several times, for instance with a client and a refresh timer. That does
    // no harm, as a repeated disconnect finds the maps empty.
    const names = [this.clients, this.connecting, this.reconnects, this.refreshes].flatMap((map) => [...map.keys()]);
    await Promise.all(names.map((name) => this.disconnectServer(name)));
  }

  /** What a server of that name has told so far may be another one's. */
  forgetTools(name: string): void {
    this.recordManifestTools(name, null);
  }

  /** Settles once the server is on the disk. */
  async addServer(name: string, entry: McpServerConfig): Promise<void> {
    this.forgetTools(name);
    // The change is applied to what the file holds, so servers added by other tasks stay, and the
    // result becomes this manager's config.
    this.config = await this.file.change(({ mcpServers }) => {
      mcpServers[name] = entry;
    });
  }

  async removeServer(name: string): Promise<void> {
    await this.disconnectServer(name);
    // Deleted in memory before the file is written, so no call can start the server during the
    // write. A late failure isn't recorded either, since recordFailure needs the entry.
    delete this.config.mcpServers[name];
    this.forgetTools(name);
    this.config = await this.file.change(({ mcpServers }) => {
      delete mcpServers[name];
    });
  }

  /**
   * Succeeds also when there was no login to clear; the message tells the two cases apart. The
   * disconnect ends a connection made with the old login.
   */
  async logoutOAuth(name: string) {
    const hadLogin = await this.oauth.forget(name);
    await this.disconnectServer(name);
    const message = hadLogin ? `已清除 ${name} 的 OAuth 登录态并断开连接` : `${name} 没有 OAuth 登录态`;
    return { success: true, server_name: name, message };
  }

  /** As the user and the model may see them: no secrets. */
  listServers() {
    // Arguments, address, headers and login state pass through masking, because each of them may
    // hold a key. A new field that may hold one needs the same.
    return Object.entries(this.config.mcpServers).map(([name, entry]) => ({
      name,
      command: entry.command,
      args: entry.args && maskArgs(argsOf(entry)),
      url: entry.url && shownAddress(entry.url),
      type: entry.type,
      headers: maskHeaders(entry.headers),
      authType: authTypeOf(entry),
      oauth: maskOAuthState(entry.oauth, entry.clientId),
      disabled: entry.disabled === true,
      connected: this.clients.has(name),
      lastFailure: this.manifest[name]?.failure,
    }));
  }

  getStatus() {
    return {
      configured: Object.keys(this.config.mcpServers),
      connected: [...this.clients.keys()],
      tools: [...this.tools.keys()],
      servers: Object.fromEntries([...this.clients].map(([name, client]) => [name, client.getStatus()])),
    };
  }
}

/**
 * Compared as text, so another order of keys counts as a change; that costs no more than a new
 * instance of the tool.
 */
const isSame = (one: McpToolDefinition, other: McpToolDefinition): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
