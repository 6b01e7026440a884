/*
 * Checks a wish to add an MCP server and turns it into a config entry plus the answer for whoever
 * asked. Planning is separate from adding: the plan only reads the manager's config, and the entry
 * is stored afterwards, if no check has failed. A command leads to a local server and a `url` to a
 * remote one, each with checks of its own. Refusals come back as failure results with a hint where
 * one helps, not as exceptions.
 */
import { errorMessage, type JsonRecord } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import { failure, isFailure, type ToolResult } from '../../tools/main/tool';
import { readArguments, readCommandLine, readServerEntry } from '../shared/argument-text';
import { isSafeForLogin, shownAddress, validateMcpUrl } from '../shared/server-address';
import { textValues, validateStdioServerConfig } from '../shared/start-gate';
import type { McpServerConfig } from './config-file';
import type { McpManager } from './mcp-manager';

export const EXAMPLE = 'https://example.com/mcp';
const REMOTE_EXAMPLE = `url="${EXAMPLE}"（默认 streamable），旧版双端点 SSE 服务器需 type="sse"`;
const MIN_TIMEOUT_MS = 5000;
const MAX_TIMEOUT_MS = 600_000;

/** People and models write "GitHub" for "github". */
export function serverMeant({ config }: McpManager, name: string): string {
  // An exact name wins, even if others differ from it only in case.
  if (config.mcpServers[name]) return name;
  // With both "GitHub" and "github" known, "GITHUB" fits two, so neither is picked and the trimmed
  // name goes back as it was written.
  const alike = Object.keys(config.mcpServers).filter((known) => known.toLowerCase() === name.trim().toLowerCase());
  return alike.length === 1 ? alike[0]! : name.trim();
}

/**
 * `result` already says that the server has been added, so it may be shown only after `entry` has
 * been stored.
 */
interface PlannedServer {
  entry: McpServerConfig;
  result: ToolResult;
}

/** `given`: what a model or a piece of configuration says of it; others' fields mean nothing here. */
export async function addServer(manager: McpManager, name: string, given: JsonRecord): Promise<ToolResult> {
  const plan = plannedServer(manager, name, given);
  if (isFailure(plan)) return plan;
  // If storing fails, the error goes on to the caller and the prepared success message is never
  // returned.
  await manager.addServer(name, plan.entry);
  return plan.result;
}

/** The server as it would be added, or why it isn't. */
export function plannedServer(manager: McpManager, name: string, given: JsonRecord): PlannedServer | ToolResult {
  const written = readServerEntry(String(given.command ?? ''));
  // What was read out of `command` wins over the fields given beside it. `command` is cleared
  // first: if the text held a `url`, the old command would otherwise remain and trip the check for
  // both.
  const args = written ? { ...given, command: undefined, ...written } : given;
  const { command, url, timeout } = args as JsonRecord;
  if (command && url)
    return failure('add 的 command（stdio 本地服务器）与 url（HTTP/SSE 远程服务器）互斥，只能提供一个');
  if (!command && !url)
    return failure('add 需要 command（stdio 本地服务器）或 url（HTTP/SSE 远程服务器）之一', {
      hint: `本地示例：command="npx", args=["-y","@modelcontextprotocol/server-filesystem"]；远程示例：${REMOTE_EXAMPLE}`,
    });
  // Mostly a key: without it the server would only turn everybody away.
  const unused = url ? 'env' : 'headers';
  if (Object.keys(textValues(args[unused])).length > 0)
    return failure(
      url
        ? 'url（远程服务器）用不上 env，没有添加。密钥请放进 headers，例如 {"Authorization":"Bearer <token>"}'
        : 'command（本地服务器）用不上 headers，没有添加。密钥请放进 env，变量名看服务器的说明',
    );
  // An existing entry is never overwritten here. Planning has no `await`, so nothing can come
  // between this check and the call that stores the entry.
  if (manager.config.mcpServers[name]) return failure(`服务器 "${name}" 已存在。如需修改请先 remove 再 add。`);
  // An empty or null timeout counts as not given. `Number` would turn either into 0, which the
  // range check would refuse.
  const hasTimeout = timeout !== undefined && timeout !== null && timeout !== '';
  const ms = Number(timeout);
  // Written as a negated range so that NaN is refused too: for "fast" both comparisons are false.
  // The limits themselves are allowed, and the check comes before rounding, so 4999.6 is refused.
  if (hasTimeout && !(ms >= MIN_TIMEOUT_MS && ms <= MAX_TIMEOUT_MS))
    return failure(`timeout 只允许 ${MIN_TIMEOUT_MS}~${MAX_TIMEOUT_MS} 毫秒（5 秒 ~ 10 分钟），收到 "${timeout}"`, {
      hint: '慢工具（如浏览器自动化类 MCP）建议 300000（5 分钟）；默认 60000',
    });
  // Without a timeout the entry gets no such key at all, not one that is undefined.
  const more = hasTimeout ? { timeout: Math.round(ms) } : {};
  return url ? remoteServer(name, args, more) : localServer(name, args, more);
}

const AFTERWARDS = '添加后需要 connect 才会加载工具。重启Lorwen也会自动连接。';

function localServer(name: string, args: JsonRecord, more: object): PlannedServer | ToolResult {
  // Many give the whole line here.
  const line = readCommandLine(String(args.command).trim());
  // Arguments from the command line come before those in `args`, which may be a list or a text.
  // For a variable that is set in both places, `env` wins over the line.
  const given = {
    command: line.command,
    args: [...line.args, ...(Array.isArray(args.args) ? args.args.map(String) : readArguments(asText(args.args)))],
    env: { ...line.env, ...textValues(args.env) },
  };
  const { ok, error, hint, safeEnv, droppedEnvKeys } = validateStdioServerConfig(given);
  if (!ok) return failure(error!, { hint });
  // Only the variables that passed the check are stored. Dropped ones don't stop the adding; the
  // note names them.
  const entry: McpServerConfig = { ...given, env: safeEnv, ...more };
  // This is false when nothing was dropped, hence the `|| ''` below: adding it to a string would
  // print "false".
  const dropped = droppedEnvKeys.length > 0 && `（注意：出于安全考虑已过滤环境变量 ${droppedEnvKeys.join(', ')}）`;
  const message = `已添加 MCP 服务器配置: ${name}。使用 action: "connect" 连接。`;
  return { entry, result: { success: true, server_name: name, message, note: AFTERWARDS + (dropped || '') } };
}

function remoteServer(name: string, args: JsonRecord, more: object): PlannedServer | ToolResult {
  let url: string;
  try {
    // The entry keeps the parsed address in its normal form, not the text as given. A bad address
    // throws, and the catch turns that into a failure with an example.
    url = validateMcpUrl(args.url).href;
  } catch (error) {
    const key = '需要鉴权时用 headers={"Authorization":"Bearer <token>"}';
    return failure(errorMessage(error), { hint: `远程示例：${REMOTE_EXAMPLE}；${key}` });
  }
  // Whatever isn't exactly "sse" is taken as streamable, a missing type included.
  const transport = args.type === 'sse' ? 'sse' : 'streamable';
  const authType = (args.auth_type || 'none') as NonNullable<McpServerConfig['authType']>;
  // Checked before an entry exists, so a login over an unfit address can't be stored and attempted
  // later.
  if (authType === 'oauth' && !isSafeForLogin(url))
    return failure(`OAuth 服务器必须使用 https 地址（当前 ${new URL(url).protocol}//）：授权凭据不能走明文 http`, {
      hint: '本地/内网 http 服务器请改用静态 Authorization 头（auth_type="bearer"）',
    });
  const headers = textValues(args.headers);
  const own = { clientId: args.client_id, clientSecret: args.client_secret, redirectUri: args.redirect_uri };
  // Empty login fields are left out, so the entry holds just those that were really given.
  const login = Object.fromEntries(Object.entries(own).filter(([, value]) => value));
  // "none" isn't written into the entry, though the result still reports it as `authType`.
  const entry = { url, type: transport, headers, ...(authType !== 'none' && { authType }), ...login, ...more };
  const kind = transport === 'sse' ? 'Legacy SSE' : 'Streamable HTTP';
  const message = `已添加 ${kind} MCP 服务器配置: ${name} (${shownAddress(url)})。使用 action: "connect" 连接。`;
  const saved = Object.hasOwn(headers, 'Authorization') ? ' Authorization 头已保存（list 展示时打码）。' : '';
  // The OAuth note takes precedence: with both a login and an Authorization header, only the login
  // step is mentioned.
  const note = authType === 'oauth' ? ' OAuth 服务器需先 oauth_login 授权，再用 connect 连接。' : saved;
  const result = { success: true, server_name: name, transport, authType, message, note: AFTERWARDS + note };
  return { entry: entry as McpServerConfig, result };
}
