/*
 * Lists, adds, changes and removes configured MCP servers, and offers the presets from which one
 * can be made. Methods that write go through McpConfigFile or an McpManager and tell FirstStarts
 * to begin or end the server's first start. The list is joined from three places: the
 * configuration, the manifest that earlier starts have left, and the starts still under way.
 * Managers are made anew for each call, so no method here relies on a connection that another one
 * opened.
 */
import { isDeepStrictEqual } from 'node:util';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { asText, trimmed } from '../../../base/data/shared/text';
import type { McpPresetSummary, McpServerInput, McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import type { MainContext } from '../../../shell/start/main/context';
import { buildPresetEntry, getPresetById, keyIn, MCP_PRESETS } from '../shared/presets';
import { shownAddress } from '../shared/server-address';
import { addServer, serverMeant } from './add-server';
import { argsOf, McpConfigFile, type McpServerConfig } from './config-file';
import { type FirstStarts, firstStartsOf } from './first-starts';
import { maskArgs, maskHeaders } from './masked';
import { McpManager } from './mcp-manager';
import { withMemoryFile } from './memory-file';
import { openLoginPage } from './open-login-page';
import { ServerSegments } from './tool-names';
import { readManifest, type ToolsManifest } from './tools-manifest';

const NEEDS_LOGIN = '这个服务器要先登录，点「去授权」就可以';

const missing = (name: string): Error => new Error(`服务器 "${name}" 不存在`);

/**
 * What the settings do with MCP servers: they change the configuration, which the next task reads. Only a server that is
 * new to the application is started, so that its tools are known by then.
 */
export class McpSettings {
  private readonly file: McpConfigFile;
  private readonly firstStarts: FirstStarts;

  constructor(private readonly context: MainContext) {
    this.file = new McpConfigFile(context);
    this.firstStarts = firstStartsOf(context);
  }

  async presets(): Promise<{ ok: true; presets: McpPresetSummary[] }> {
    // A configuration that can't be read counts as an empty one here, so the presets still show,
    // with none of them configured.
    const servers = await this.file.latest().then(
      ({ mcpServers }) => mcpServers,
      () => ({}),
    );
    // Comparing with true and false keeps three cases apart: a key that must be given, one that
    // may be given, and a preset without keyField, for which needsKey and keyOptional are both
    // false.
    const presets = MCP_PRESETS.map(({ id, name, tagline, tags, keyField, authType }) => ({
      id,
      name,
      tagline,
      tags: [...tags],
      oauth: authType === 'oauth',
      configured: Object.hasOwn(servers, id),
      needsKey: keyField?.required === true,
      keyOptional: keyField?.required === false,
      reuseSearchKey: keyField?.reuseSearchKey === true,
      keyLink: keyField?.link ?? '',
    }));
    return { ok: true, presets };
  }

  async applyPreset(wanted: { id?: unknown; key?: unknown }) {
    const preset = getPresetById(wanted.id);
    if (!preset) throw new Error(`未知的 MCP 预置：${trimmed(wanted.id) || '（空）'}`);
    const { id, name, authType } = preset;
    const { host, userData } = this.context;
    const targetDir = preset.needsTargetDir ? await host.system.desktopFolder() : '';
    const { mcpServers: before } = await this.file.latest();
    // A key typed now wins. Left blank, it falls back to the one in the present entry, so applying
    // a preset again doesn't ask for it twice.
    const key = asText(wanted.key).trim() || keyIn(preset, before[id]);
    const entry = await withMemoryFile(buildPresetEntry(preset, { key, targetDir }), userData);
    // The new entry is merged with the one that the change hands over, not with `before`: building
    // the entry takes time, and a login may have been stored meanwhile.
    const { mcpServers: after } = await this.file.change(({ mcpServers }) => {
      mcpServers[id] = appliedAgain(entry, mcpServers[id]);
    });
    // With another key or address it has to show anew that it works.
    if (!isSameStart(before[id], after[id])) new McpManager(this.context).forgetTools(id);
    this.firstStarts.begin(id);
    const login = `。该服务器需 OAuth 授权：设置页「我的服务器」点「去授权」，或让 Agent 执行 mcp_manage oauth_login server_name="${id}"`;
    const message = `「${name}」已配置，下次 Agent 任务即生效${authType === 'oauth' ? login : ''}`;
    return { serverName: id, message };
  }

  async list(): Promise<{ servers: McpServerSummary[] }> {
    const { mcpServers } = await this.file.latest();
    const segments = new ServerSegments(Object.keys(mcpServers));
    const manifest = readManifest(this.context.userData, this.context.log);
    // The order of the spreads counts, as later ones win. An entry with authType 'none' whose
    // manifest record says needsLogin is listed as 'oauth', with the login hint in place of any
    // other failure. A disabled server shows neither a tool count nor a running start.
    const servers = Object.entries(mcpServers).map(([name, entry]) => ({
      name,
      segment: segments.of(name).toLowerCase(),
      ...summary(entry),
      ...(entry.disabled ? {} : this.lastStart(name, manifest)),
      ...(manifest[name]?.needsLogin && { authType: 'oauth' as const, failure: NEEDS_LOGIN }),
    }));
    return { servers };
  }

  /**
   * A start under way hides what the manifest still says of an earlier one, and a failure hides
   * the tools known from before. Without any tools the count is left out rather than given as 0.
   */
  private lastStart(name: string, manifest: ToolsManifest): Partial<McpServerSummary> {
    if (this.firstStarts.endOf(name)) return { isStarting: true };
    const { tools = [], failure } = manifest[name] ?? {};
    if (failure) return { failure };
    return tools.length > 0 ? { tools: tools.length } : {};
  }

  /** A server that the user adds passes the same checks as one that the model adds. */
  async add({ name, ...settings }: McpServerInput): Promise<{ message: string }> {
    const manager = new McpManager(this.context);
    // The manager gets the configuration as it is now, and this has to come before serverMeant and
    // addServer, which both work on the manager.
    manager.config = await this.file.latest();
    const meant = serverMeant(manager, nameOf(name));
    const { success, message, error } = await addServer(manager, meant, { ...settings });
    // addServer reports a refusal in its result. It becomes an exception here, as in the other
    // methods, and no first start is begun.
    if (!success) throw new Error(error ?? '');
    this.firstStarts.begin(nameOf(name));
    return { message: message ?? '' };
  }

  async remove(wanted: string) {
    const name = nameOf(wanted);
    const manager = new McpManager(this.context);
    if (!manager.config.mcpServers[name]) throw missing(name);
    // The first start is waited for before the entry goes, so that it isn't still at work on a
    // server that is no longer configured.
    await this.firstStarts.end(name);
    await manager.removeServer(name);
    return { message: `已删除 ${name}（运行中的任务不受影响，下次任务起不再连接）` };
  }

  async toggle(wanted: string, disabled: boolean) {
    const name = nameOf(wanted);
    // An unknown name throws inside the change, so neither the start nor the stop below is
    // reached.
    await this.file.change(({ mcpServers }) => {
      const entry = mcpServers[name];
      if (!entry) throw missing(name);
      // Enabled is stored as the absence of the field, not as false.
      if (disabled) entry.disabled = true;
      else delete entry.disabled;
    });
    // Not waited for: the new setting is already stored, and the answer needn't wait until the
    // start has ended.
    if (disabled) void this.firstStarts.end(name);
    else this.firstStarts.begin(name);
    const message = disabled ? `已禁用 ${name}：下次任务起跳过连接（启动更快）` : `已启用 ${name}：下次任务起恢复连接`;
    return { message };
  }

  async login(wanted: string) {
    const name = nameOf(wanted);
    // The window is sent the address before the browser is asked to open it, so it has the address
    // even if opening fails.
    const openExternal = (address: string): Promise<void> => {
      const { bridge, life } = this.context;
      bridge.send(life.mainWindow, 'mcp-login-address', name, address);
      return openLoginPage(this.context, address);
    };
    const { oauth } = new McpManager(this.context, { openExternal });
    const result = await oauth.startOAuthLogin(name).catch((error) => {
      throw withWayOn(name, error);
    });
    // With `manual` set no start is begun, and the caller gets the address to pass on. Otherwise
    // authUrl is empty and the server is started with its new login.
    const { manual = false, message } = result;
    if (!manual) this.firstStarts.begin(name);
    return { manual, authUrl: result.manual ? result.authUrl : '', message };
  }
}

/**
 * Compares deeply, so rebuilt but equal args and headers count as the same. An absent entry yields
 * four undefined values and therefore differs from any entry with a url or command: a preset
 * applied for the first time counts as changed.
 */
const isSameStart = (one: McpServerConfig | undefined, other: McpServerConfig | undefined): boolean => {
  const [before, after] = [one, other].map((entry) => [entry?.url, entry?.command, entry?.args, entry?.headers]);
  return isDeepStrictEqual(before, after);
};

/** What the user has signed in with stays. */
function appliedAgain(entry: McpServerConfig, before: McpServerConfig | undefined): McpServerConfig {
  // Tokens and client data belong to the address that issued them, so they are carried over only
  // if the url is unchanged. The `before!` below relies on an OAuth entry having a url: without an
  // earlier entry the comparison then fails, and the line isn't reached.
  if (entry.authType !== 'oauth' || before?.url !== entry.url) return entry;
  const { oauth, clientId, clientSecret, redirectUri } = before!;
  return { ...entry, oauth, clientId, clientSecret, redirectUri };
}

/** A preset may have been applied when it still had a login, which its service gives nobody. */
function withWayOn(name: string, error: unknown): unknown {
  // Works because applyPreset stores a server under its preset's id. A server with a name of its
  // own gets its error back unchanged.
  const preset = getPresetById(name);
  if (!preset || preset.authType === 'oauth') return error;
  return new Error(`${errorMessage(error)}。在上面的预置里重新应用一次「${preset.name}」，就不用这样授权了`);
}

/**
 * Add, remove, toggle and login all pass names through here, so " a " and "a" mean the same
 * server, and a blank name is refused.
 */
function nameOf(wanted: unknown): string {
  const name = trimmed(wanted);
  if (!name) throw new Error('请先给服务器起个名称');
  return name;
}

/**
 * Reduces an entry to what may be shown: env gives only its names, args and headers are masked,
 * and of the tokens only their presence is told. An expiresAt of 0 means that no expiry is known.
 */
function summary(entry: McpServerConfig): Omit<McpServerSummary, 'name' | 'segment'> {
  const { url, type, command, timeout, env, headers, oauth, authType = 'none', disabled } = entry;
  return {
    command,
    timeout,
    type: type === 'http' ? 'streamable' : type,
    url: url && shownAddress(url),
    args: maskArgs(argsOf(entry)),
    envKeys: Object.keys(recordOf(env)),
    headers: maskHeaders(headers),
    authType,
    oauth: oauth
      ? {
          hasToken: Boolean(oauth.accessToken),
          hasRefreshToken: Boolean(oauth.refreshToken),
          expiresAt: oauth.expiresAt || 0,
        }
      : null,
    disabled: disabled === true,
  };
}
