import { join } from 'node:path';
import { KeyedQueue } from '../../../base/data/shared/keyed-queue';
import { isRecord, type JsonRecord, ownValue, recordOf } from '../../../base/data/shared/objects';
import { JsonFile } from '../../../base/files/main/json-file';
import type { MainContext } from '../../../shell/start/main/context';
import { isSealed } from '../../../shell/store/shared/secret-parts';
import { readArguments } from '../shared/argument-text';

/** How a server is started or reached. One with a `url` is remote, whatever else it holds. */
export interface McpServerConfig {
  command?: string;
  args?: string[];
  env?: Record<string, string>;
  url?: string;
  /** "http" is read as "streamable". */
  type?: 'streamable' | 'sse' | 'http';
  headers?: Record<string, string>;
  /** Without one it shows in what the entry holds: `authTypeOf`. */
  authType?: 'none' | 'bearer' | 'oauth';
  clientId?: string;
  clientSecret?: string;
  redirectUri?: string;
  oauth?: OAuthState;
  oauthPending?: PendingLogin;
  timeout?: number; // ms, of each request
  disabled?: boolean;
}

/** Replaced whole by each login and each refresh. */
export interface OAuthState {
  accessToken?: string;
  /** "" when the server gave none. */
  refreshToken?: string;
  expiresIn?: number; // s; 0: unknown
  scope?: string;
  tokenType?: string;
  tokenEndpoint?: string;
  obtainedAt?: number;
  expiresAt?: number; // 0: unknown
  /** Of a client that registered itself for this login. */
  clientId?: string;
  clientSecret?: string;
  /** How the token endpoint wants the client's secret; without it, in the form. */
  secretInHeader?: boolean;
}

/** A login whose code the user pastes. */
export interface PendingLogin {
  tokenEndpoint: string;
  redirectUri: string;
  clientId: string;
  clientSecret: string;
  codeVerifier: string;
  scope: string;
  resource: string;
  secretInHeader?: boolean;
}

export interface McpConfig {
  /** Without inherited names: a server may be called "constructor". */
  mcpServers: Record<string, McpServerConfig>;
  [more: string]: unknown;
}

/** One for all tasks and channels: each change is laid over what the others have written. */
const queue = new KeyedQueue();

/** The servers that the user has set up, with their keys and logins, in the user-data folder. */
export class McpConfigFile {
  private readonly path: string;
  private readonly file: JsonFile;

  constructor(private readonly context: Pick<MainContext, 'userData' | 'secrets' | 'log' | 'bridge' | 'life'>) {
    this.path = join(context.userData, 'mcp-config.json');
    this.file = new JsonFile(this.path, {
      onDamaged: (aside) => tellOfDamage(context, aside),
      mode: 0o600,
    });
  }

  /** Throws when the file can't be read just now. */
  read(): McpConfig {
    const stored = recordOf(this.file.read());
    const servers: McpConfig['mcpServers'] = Object.create(null);
    const open = (text: string): string => this.context.secrets.decrypt(text);
    for (const [name, entry] of Object.entries(recordOf(stored.mcpServers)))
      servers[name] = mapSecrets(recordOf(entry), open);
    return { ...stored, mcpServers: servers };
  }

  /** The configuration as it is once earlier changes are written. */
  latest(): Promise<McpConfig> {
    return queue.run(this.path, () => this.read());
  }

  /** Gives the configuration that was written. A change that throws writes nothing. */
  change(apply: (config: McpConfig) => void): Promise<McpConfig> {
    return queue.run(this.path, () => {
      const stored = recordOf(recordOf(this.file.read()).mcpServers);
      const { mcpServers: before } = this.read();
      const config = this.read();
      apply(config);
      const seal = (text: string): string => this.context.secrets.encrypt(text);
      const servers = Object.entries(config.mcpServers).map(([name, entry]) => {
        const sealed = mapSecrets(entry, seal, true);
        const [old, opened] = [ownValue(stored, name), ownValue(before, name)];
        const isSameServer = entry.url === opened?.url && entry.command === opened?.command;
        return [name, isSameServer ? withUnreadable(sealed, old, opened) : sealed];
      });
      this.file.write({ ...config, mcpServers: Object.fromEntries(servers) });
      return config;
    });
  }
}

/** Many write it by hand, and a comma too many is soon there. */
function tellOfDamage({ log, bridge, life }: Pick<MainContext, 'log' | 'bridge' | 'life'>, aside: string): void {
  log.warn('[MCPManager] 服务器配置已损坏，原样留在:', aside);
  const title = 'MCP 服务器的配置读不出来，现在一个服务器都没有';
  const body = `mcp-config.json 的格式坏了，比如多了一个逗号。原来的内容都在 ${aside}：改好以后，把名字改回 mcp-config.json 就行。`;
  bridge.send(life.mainWindow, 'agent-progress', { type: 'notify', title, body });
}

/** What can't be decrypted here reads as "", and stays in the file as it was until another text is typed. */
function withUnreadable(next: unknown, stored: unknown, opened: unknown): unknown {
  if (next === '' && opened === '' && isSealed(stored)) return stored;
  if (!isRecord(next) || !isRecord(stored) || !isRecord(opened)) return next;
  const fields = Object.entries(next);
  return Object.fromEntries(
    fields.map(([name, field]) => [name, withUnreadable(field, ownValue(stored, name), ownValue(opened, name))]),
  );
}

/** Changes the texts of an entry that nobody else may read. */
function mapSecrets(entry: McpServerConfig, change: (text: string) => string, isWritten = false) {
  const changed = (value: unknown): unknown => (typeof value === 'string' ? change(value) : value);
  const each = (values: unknown, names?: readonly string[]): unknown =>
    isRecord(values)
      ? Object.fromEntries(
          Object.entries(values).map(([name, value]) => [
            name,
            !names || names.includes(name) ? changed(value) : value,
          ]),
        )
      : values;
  const next: JsonRecord = { ...entry };
  const parts: [keyof McpServerConfig, (value: unknown) => unknown][] = [
    ['env', each],
    ['headers', each],
    ['clientSecret', changed],
    ['oauth', (value) => each(value, ['accessToken', 'refreshToken', 'clientSecret'])],
    ['oauthPending', (value) => each(value, ['clientSecret', 'codeVerifier'])],
    // A plain address stays readable; a login or a key in it does not.
    ['url', (value) => (isWritten && !/[?@]/.test(String(value)) ? value : changed(value))],
  ];
  for (const [key, map] of parts) if (next[key] !== undefined) next[key] = map(next[key]);
  return next as McpServerConfig;
}

/** Who writes the file by hand may write them as one text. */
export function argsOf({ args }: { args?: unknown }): string[] {
  if (typeof args === 'string') return readArguments(args);
  return Array.isArray(args) ? args.map(String) : [];
}

export const hasToken = ({ oauth }: McpServerConfig): boolean => Boolean(oauth?.accessToken);

export const isOAuthServer = (entry: McpServerConfig): boolean => entry.authType === 'oauth' || hasToken(entry);

export function authTypeOf(entry: McpServerConfig): 'none' | 'bearer' | 'oauth' {
  if (entry.authType) return entry.authType;
  if (hasToken(entry)) return 'oauth';
  return entry.headers && Object.hasOwn(entry.headers, 'Authorization') ? 'bearer' : 'none';
}
