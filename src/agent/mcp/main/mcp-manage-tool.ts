import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { ToolContext } from '../../tools/main/context';
import type { ToolRegistry } from '../../tools/main/registry';
import { failure, type ToolResult, toolClass } from '../../tools/main/tool';
import { addServer, EXAMPLE, plannedServer, serverMeant } from './add-server';
import type { McpManager } from './mcp-manager';

const text = (description: string, more: object = {}) => ({ type: 'string', description, ...more });

const properties = {
  action: text('Action type', {
    enum: [
      'list',
      'add',
      'connect',
      'disconnect',
      'remove',
      'status',
      'oauth_login',
      'oauth_exchange',
      'oauth_logout',
      'oauth_status',
    ],
  }),
  server_name: text('Server name (used with add/connect/disconnect/remove/oauth_*)'),
  command: text('Launch command for local stdio servers (e.g. "npx"); mutually exclusive with url'),
  args: {
    type: 'array',
    items: { type: 'string' },
    description: 'Command arguments (used with add, e.g. ["-y", "@modelcontextprotocol/server-filesystem"])',
  },
  env: { type: 'object', description: 'Environment variables of the stdio server, e.g. {"API_KEY": "your-key"}' },
  url: text(`Address of a remote server, e.g. "${EXAMPLE}"; mutually exclusive with command`),
  type: text(
    'HTTP transport type (used with url): "streamable" (default, single-endpoint, "http" alias accepted) or "sse" (legacy HTTP+SSE dual-endpoint servers)',
    { enum: ['streamable', 'sse', 'http'] },
  ),
  headers: {
    type: 'object',
    description: 'Extra request headers (used with url), e.g. {"Authorization": "Bearer your-token"}',
  },
  auth_type: text(
    'Authentication (used with url): "none" (default), "bearer" (a static Authorization header) or "oauth" (authorization code flow with PKCE and refresh)',
    { enum: ['none', 'bearer', 'oauth'] },
  ),
  client_id: text('Manual OAuth client id (used with url and auth_type oauth); empty means dynamic registration'),
  client_secret: text('Manual OAuth client secret (used with url and auth_type oauth); optional with PKCE'),
  redirect_uri: text(
    'Fixed OAuth redirect address (used with url and auth_type oauth); empty means a random loopback address on 127.0.0.1 that is captured automatically',
  ),
  code: text('Used with oauth_exchange: the authorization code, or the whole address the browser was finally sent to'),
  timeout: {
    type: 'number',
    description:
      'Time-out of each request in milliseconds (used with add), 5000-600000, default 60000. Raise it for slow tools such as browser automation, which take minutes per call',
  },
};

interface Call {
  manager: McpManager;
  /** The server's; "" where an action needs none. */
  name: string;
  args: JsonRecord;
  toolRegistry: ToolRegistry | undefined;
}

type Action = (call: Call) => ToolResult | Promise<ToolResult>;

/** With it the model manages the servers of its own task. The user confirms each call. */
export const MCPManageTool = toolClass((manager: McpManager) => ({
  name: 'mcp_manage',
  brief:
    '管理 MCP 服务器，也就是外接的工具：列出、添加、连接、断开、移除、登录。本地的写 command 和 args，远程的写 url。',
  description:
    'Manage MCP (Model Context Protocol) servers: list, add, connect, disconnect, remove. MCP lets you extend Lorwen with custom tools from external servers — local (stdio command) or remote (HTTP/SSE url).',
  inputSchema: { type: 'object', properties, required: ['action'] },
  async check(args: JsonRecord) {
    const action = String(args.action);
    if (NEED_NO_NAME.includes(action)) return null;
    manager.config = await manager.file.latest();
    const name = serverMeant(manager, String(args.server_name ?? ''));
    if (!name) return nameMissing(action);
    if (action === 'add') return plannedServer(manager, name, args);
    return manager.config.mcpServers[name] ? null : unknownServer(manager, name);
  },
  async implementation(args: JsonRecord, { toolRegistry }: ToolContext) {
    const action = String(args.action);
    // Since the task began, the settings and other tasks may have changed the servers.
    manager.config = await manager.file.latest();
    const name = serverMeant(manager, String(args.server_name ?? ''));
    if (!NEED_NO_NAME.includes(action) && !name) return nameMissing(action);
    return ACTIONS[action]!({ manager, name, args, toolRegistry });
  },
}));

const NEED_NO_NAME = ['list', 'status', 'oauth_status'];
const nameMissing = (action: string): ToolResult => failure(`${action} 需要 server_name 参数`);

const unknownServer = ({ config }: McpManager, name: string): ToolResult =>
  failure(`没有叫 "${name}" 的服务器。现有的：${Object.keys(config.mcpServers).join('、') || '（无）'}`);

const ACTIONS: Record<string, Action> = {
  list({ manager }) {
    const servers = manager.listServers();
    const tools = manager.getTools().map(({ name, description, mcpServerName }) => ({
      name,
      description: description.slice(0, 80),
      server: mcpServerName,
    }));
    const counts = `${servers.length} 个服务器, ${tools.length} 个工具`;
    const message = servers.length > 0 ? counts : '暂无 MCP 服务器。使用 action: "add" 添加。';
    return { success: true, servers, tools, total_servers: servers.length, total_tools: tools.length, message };
  },

  add: ({ manager, name, args }) => addServer(manager, name, args),

  async connect({ manager, name, toolRegistry }) {
    if (!manager.config.mcpServers[name]) return failure(`服务器 "${name}" 不存在。请先用 action: "add" 添加。`);
    try {
      const result = await manager.connectServer(name);
      for (const tool of manager.getTools())
        if (tool.mcpServerName === name && !toolRegistry?.get(tool.name)) toolRegistry?.register(tool);
      return { success: true, ...result, message: `已连接 ${name}，加载了 ${result.tools.length} 个工具` };
    } catch (error) {
      const reason = errorMessage(error);
      const hint = /超时.*initialize/.test(reason)
        ? '第一次启动要先下载，可能还没下完：再 connect 一次，会接着下'
        : '请检查 command 和 args 是否正确，服务器是否可访问';
      return failure(`连接失败: ${reason}`, { hint });
    }
  },

  async disconnect({ manager, name, toolRegistry }) {
    await manager.disconnectServer(name);
    unregisterMcpServerTools(toolRegistry, name);
    return { success: true, server_name: name, message: `已断开 ${name}` };
  },

  async remove({ manager, name, toolRegistry }) {
    if (!manager.config.mcpServers[name]) return unknownServer(manager, name);
    await manager.removeServer(name);
    unregisterMcpServerTools(toolRegistry, name);
    return { success: true, server_name: name, message: `已移除服务器配置: ${name}` };
  },

  status({ manager }) {
    const status = manager.getStatus();
    const { configured, connected, tools } = status;
    const message = `配置: ${configured.length} 个, 已连接: ${connected.length} 个, 工具: ${tools.length} 个`;
    return { success: true, ...status, message };
  },

  async oauth_login({ manager, name }) {
    if (!manager.config.mcpServers[name]?.url)
      return failure(`服务器 "${name}" 不存在或不是远程 HTTP/SSE 服务器（OAuth 只支持远程服务器）。`, {
        hint: '先用 action: "add" 添加 url 服务器，auth_type="oauth"',
      });
    try {
      const result = await manager.oauth.startOAuthLogin(name);
      const done = `OAuth 授权完成，服务器 ${name} 已就绪。使用 action: "connect" 连接加载工具。`;
      return { ...result, message: result.manual ? result.message : done };
    } catch (error) {
      const reason = errorMessage(error);
      const hint = reason.includes('不支持动态客户端注册')
        ? '该服务器要求手动提供 client_id：先 remove 再 add（带 client_id 参数）'
        : '请确认服务器支持 OAuth 且可访问';
      return { server_name: name, ...failure(`OAuth 登录失败: ${reason}`, { hint }) };
    }
  },

  async oauth_exchange({ manager, name, args }) {
    const code = trimmed(args.code);
    if (!code) return failure('oauth_exchange 需要 code 参数（授权地址栏最终跳转的完整 URL 或 ?code=xxx）');
    return manager.oauth
      .startOAuthExchange(name, code)
      .catch((error) => ({ server_name: name, ...failure(`OAuth 换码失败: ${errorMessage(error)}`) }));
  },

  async oauth_logout({ manager, name }) {
    return manager
      .logoutOAuth(name)
      .catch((error) => ({ server_name: name, ...failure(`OAuth 登出失败: ${errorMessage(error)}`) }));
  },

  oauth_status({ manager }) {
    const servers = manager
      .listServers()
      .map(({ name, url, authType, oauth, connected }) => ({ name, url, authType, oauth, connected }));
    const message = servers.length > 0 ? `${servers.length} 个服务器，OAuth 登录态见各条目` : '暂无 MCP 服务器';
    return { success: true, servers, message };
  },
};

/** By the server's own name: those of two servers may begin alike in their tools' names. */
export function unregisterMcpServerTools(registry: ToolRegistry | undefined, serverName: string): number {
  const tools = [...(registry?.tools.values() ?? [])].filter((tool) => tool.mcpServerName === serverName);
  for (const { name } of tools) registry!.unregister(name);
  return tools.length;
}
