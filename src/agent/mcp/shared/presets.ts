/*
 * Holds the catalogue of ready-made MCP servers and turns one of them, with the key or folder that
 * the user gives, into an entry for the configuration. A `stdio` preset becomes a command with
 * arguments, the others an address with a type and perhaps a header. On the way the entry passes
 * the start gate or the address check, and a missing key or folder is thrown as an error that
 * names the preset. `keyIn` goes the other way and reads a key back out of an entry, so it must
 * follow the same `keyField` rules as the building does.
 */
import { asText, trimmed } from '../../../base/data/shared/text';
import { plainKey } from '../../../chat/models/shared/model-request';
import { isSafeForLogin, validateMcpUrl } from './server-address';
import { filterEnv, validateStdioServerConfig } from './start-gate';

/** Stands for a folder that is chosen when the preset is applied. */
export const TARGET_DIR_PLACEHOLDER = '{TARGET_DIR}';

/**
 * `command` and `args` belong to `stdio`, `url` to the other transports. The type doesn't tie them
 * together: an absent command is refused by the gate and an absent address by `validateMcpUrl`,
 * both only when the preset is built.
 */
interface McpPreset {
  /** The server's name. */
  id: string;
  name: string;
  tagline: string;
  transport: 'stdio' | 'streamable' | 'sse';
  command?: string;
  args?: readonly string[];
  env?: Readonly<Record<string, string>>;
  url?: string;
  /**
   * Without a folder `localEntry` throws; with one, the folder takes the place of
   * `TARGET_DIR_PLACEHOLDER` in `args`.
   */
  needsTargetDir?: boolean;
  /** The user signs in after it is added. */
  authType?: 'oauth';
  /** A key goes into a header behind its prefix, or into the address. */
  keyField?: {
    /**
     * When false, a preset without a key still builds, and its entry has neither header nor
     * parameter for one.
     */
    required: boolean;
    header?: string;
    /**
     * Joined to the key as it stands, so `Bearer ` needs its blank at the end.
     */
    prefix?: string;
    urlParam?: string;
    /** The page takes it from the web search's settings. */
    reuseSearchKey?: boolean;
    link: string;
  };
  tags: readonly string[];
}

const BEARER = { header: 'Authorization', prefix: 'Bearer ' };
const LOCAL = ['免 Key', '本地', '需 Node.js'];
const npx = (name: string, ...more: string[]) => ({
  transport: 'stdio' as const,
  command: 'npx',
  tags: LOCAL,
  args: ['-y', `@modelcontextprotocol/server-${name}`, ...more],
});

/** In the order in which the settings show them. */
export const MCP_PRESETS: readonly McpPreset[] = [
  {
    id: 'context7',
    name: 'Context7',
    tagline: '实时拉取开源库最新官方文档，AI 写代码不再引用过时 API',
    transport: 'streamable',
    url: 'https://mcp.context7.com/mcp',
    keyField: { required: false, ...BEARER, link: 'https://context7.com/dashboard' },
    tags: ['免 Key', '远程'],
  },
  {
    id: 'amap-maps',
    name: '高德地图',
    tagline: '地理编码、路线规划、天气查询、地点搜索',
    transport: 'streamable',
    url: 'https://mcp.amap.com/mcp',
    keyField: { required: true, urlParam: 'key', link: 'https://console.amap.com/dev/key/app' },
    tags: ['需 Key', '远程'],
  },
  {
    id: 'firecrawl',
    name: 'Firecrawl',
    tagline: '网页搜索、文章抓取，转成 AI 可直接使用的干净内容',
    transport: 'streamable',
    url: 'https://mcp.firecrawl.dev/v2/mcp',
    keyField: { required: false, ...BEARER, reuseSearchKey: true, link: 'https://www.firecrawl.dev/app/api-keys' },
    tags: ['Key 选填', '远程'],
  },
  {
    id: 'filesystem',
    name: '本地文件',
    tagline: 'Agent 读写本地文件（默认只开放桌面目录）',
    ...npx('filesystem', TARGET_DIR_PLACEHOLDER),
    needsTargetDir: true,
  },
  { id: 'memory', name: '知识图谱记忆', tagline: '给 Agent 跨会话的长期记忆', ...npx('memory') },
  {
    id: 'sequential-thinking',
    name: '结构化思考',
    tagline: '引导 AI 一步步拆解推理，适合复杂问题',
    ...npx('sequential-thinking'),
  },
  {
    id: 'everything',
    name: '功能演示',
    tagline: '官方 MCP 演示服务器，看看 MCP 都能干什么',
    ...npx('everything'),
  },
  {
    id: 'github',
    name: 'GitHub',
    tagline: '读写仓库、Issue、PR（需外网环境，Key 填个人访问令牌）',
    transport: 'streamable',
    url: 'https://api.githubcopilot.com/mcp/',
    keyField: { required: true, ...BEARER, link: 'https://github.com/settings/personal-access-tokens' },
    tags: ['需外网', '需 Key'],
  },
  {
    id: 'notion',
    name: 'Notion',
    tagline: '读写 Notion 文档与数据库（需外网环境，应用后在 Agent 里完成 OAuth 授权）',
    transport: 'streamable',
    url: 'https://mcp.notion.com/mcp',
    authType: 'oauth',
    tags: ['需外网', 'OAuth 授权'],
  },
  {
    id: 'figma',
    name: 'Figma',
    tagline:
      '读取 Figma 设计稿辅助生成代码。先在 Figma 桌面版里按 Shift+D 进入 Dev Mode，点右侧的「Enable desktop MCP server」',
    transport: 'streamable',
    url: 'http://127.0.0.1:3845/mcp',
    tags: ['免 Key', '本地', '需 Figma 桌面版'],
  },
];

/**
 * The id is trimmed before it is compared, so ` github ` finds `github`. An unknown id gives null,
 * which a caller has to handle before it builds an entry.
 */
export const getPresetById = (id: unknown): McpPreset | null =>
  MCP_PRESETS.find((preset) => preset.id === trimmed(id)) ?? null;

/** The server's entry for the configuration, or an error in words for the user. */
export function buildPresetEntry(preset: McpPreset, options: { key?: unknown; targetDir?: string } = {}) {
  // The folder counts for local presets only and the key for remote ones; the option that doesn't
  // fit is ignored. The key is tidied once here, so that one of mere blanks counts as none further
  // on.
  return preset.transport === 'stdio'
    ? localEntry(preset, options.targetDir)
    : remoteEntry(preset, plainKey(asText(options.key)));
}

/** The key that a server was set up with; "" for none. */
export function keyIn({ keyField }: McpPreset, entry?: { url?: string; headers?: Record<string, string> }): string {
  // A preset without `keyField` has neither name, so both lookups below fall through to the empty
  // string.
  const { header, prefix = '', urlParam } = keyField ?? {};
  const inHeader = header && entry?.headers?.[header];
  // A header without the prefix doesn't have the form that `remoteEntry` writes, so it counts as
  // no key instead of being returned whole. `Bearer k` gives `k`.
  if (inHeader) return inHeader.startsWith(prefix) ? inHeader.slice(prefix.length) : '';
  // `URL.canParse` has to come first, because `new URL` throws on an address that isn't one. An
  // absent parameter gives null, which the last `||` turns into the empty string.
  return (urlParam && entry?.url && URL.canParse(entry.url) && new URL(entry.url).searchParams.get(urlParam)) || '';
}

function localEntry({ name, command, args = [], env, needsTargetDir }: McpPreset, targetDir = '') {
  // Throws for a command that isn't on the allowed list or for arguments that hand over code.
  // `env` isn't part of this call, as `filterEnv` goes through it below.
  const gate = validateStdioServerConfig({ command, args });
  if (!gate.ok) throw new Error(gate.error);
  if (needsTargetDir && !targetDir.trim()) throw new Error(`应用「${name}」预置需要指定开放目录`);
  const { safeEnv } = filterEnv(env);
  // Spreading `false` adds nothing, so an entry has an `env` only when at least one variable is
  // left after the filter.
  return {
    command: command!,
    args: args.map((argument) => (argument === TARGET_DIR_PLACEHOLDER ? targetDir.trim() : argument)),
    ...(Object.keys(safeEnv).length > 0 && { env: safeEnv }),
  };
}

function remoteEntry({ id, name, url: address, transport, keyField, authType }: McpPreset, key: string) {
  // Gives a fresh `URL`, so the key that is set on it below doesn't change the preset's own
  // address.
  const url = validateMcpUrl(address);
  if (keyField?.required && !key) throw new Error(`应用「${name}」预置需要先填写 API Key`);
  const { header, prefix = '', urlParam } = keyField ?? {};
  // `set` replaces a parameter of that name or adds it, and escapes the key as an address needs
  // it. With the key `k`, the address of `amap-maps` ends in `?key=k`.
  if (key && urlParam) url.searchParams.set(urlParam, key);
  // https passes, and so does plain http to this computer; any other address throws before there
  // is an entry.
  if (authType === 'oauth' && !isSafeForLogin(url.href))
    throw new Error(`OAuth 预置 ${id} 的 url 必须是 https（当前 ${url.protocol}//），授权凭据不能走明文 http`);
  // Whatever isn't `sse` is written as `streamable`. Header and `authType` are spread in only when
  // they hold something, so an entry without a key has no `headers` at all.
  return {
    url: url.href,
    type: transport === 'sse' ? ('sse' as const) : ('streamable' as const),
    ...(key && header && { headers: { [header]: prefix + key } }),
    ...(authType && { authType }),
  };
}
