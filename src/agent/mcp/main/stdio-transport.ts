/*
 * Runs an MCP server as a child process and exchanges JSON with it, one message per line. Starting
 * hooks up three things: output lines become messages, error output is kept for later, and the end
 * of the process is turned into a loss with a readable reason. The child field ties these
 * together: close clears it, and an end that finds it cleared is taken as wanted and not reported.
 */
import { exactJson, quoteLongNumbers } from '../../../base/data/shared/exact-json';
import { errorMessage } from '../../../base/data/shared/objects';
import { type Child, startChild } from '../../../base/process/main/start-child';
import { hideLogins } from '../../../shell/log/shared/logins';
import { lastWords } from '../shared/last-words';
import type { JsonRpcMessage, McpTransport, TransportEvents } from './transport';

/** What a child gets of the application's environment, in upper case. Keys of other programs stay out. */
const ENV_PASSTHROUGH: ReadonlySet<string> = new Set(
  (
    'PATH HOME TMPDIR TEMP TMP LANG LC_ALL USER SHELL SYSTEMROOT WINDIR COMSPEC PATHEXT USERPROFILE HOMEDRIVE HOMEPATH ' +
    'APPDATA LOCALAPPDATA PROGRAMFILES PROGRAMFILES(X86) SYSTEMDRIVE OS PROCESSOR_ARCHITECTURE PUBLIC DRIVERDATA ' +
    'NODE_EXTRA_CA_CERTS SSL_CERT_FILE'
  ).split(' '),
);
/** After its input is closed, the sign to go. */
const PATIENCE_MS = 3000;
/**
 * Counted from the end: with 1990 characters held and 100 new ones, the first 90 are dropped.
 */
const KEPT_ERROR_CHARS = 2000;

/** Most servers need it, and few people know what these commands belong to. */
const OF_NODE = new Set(['npx', 'npm', 'node']);
/**
 * Begins with a full stop because it is appended to a sentence that has none.
 */
const GET_NODE = '。它是 Node.js 带的：去 https://nodejs.org 装好 LTS 版，再重启Lorwen';

/**
 * Names are compared in upper case but keep their spelling, so Windows' "Path" passes as "Path".
 * The server's own values come last and win: a host with Path and API_KEY and an own A give Path
 * and A.
 */
export function buildSpawnEnv(own: Record<string, string>, host: NodeJS.ProcessEnv = process.env): NodeJS.ProcessEnv {
  const passed = Object.entries(host).filter(([name]) => ENV_PASSTHROUGH.has(name.toUpperCase()));
  return { ...Object.fromEntries(passed), ...own };
}

interface StdioServer {
  name: string;
  command: string;
  args: string[];
  env: Record<string, string>;
  cwd?: string;
}

/** A server on this computer: a message is a line of its input or output. */
export class StdioTransport implements McpTransport {
  readonly mode = 'stdio';
  private child: Child | null = null;
  private lastErrors = '';

  constructor(
    private readonly server: StdioServer,
    private readonly log: { warn(...parts: unknown[]): void; error(...parts: unknown[]): void },
  ) {}

  /**
   * Follows the child's input, so it is false before the start, after close and once the input
   * can't be written to.
   */
  get isAlive(): boolean {
    return this.child?.input.writable === true;
  }

  /**
   * Settles as soon as the process is launched, without waiting for a word from the server. A
   * command that can't be found may show only later, through ended, and then reaches onLost.
   */
  async start({ onMessage, onLost }: TransportEvents): Promise<void> {
    const { name, command, args, env, cwd } = this.server;
    let child: Child;
    try {
      child = startChild(command, args, { cwd, env: buildSpawnEnv(env) });
    } catch (error) {
      throw new Error(`启动 MCP 服务器失败: ${errorMessage(error)}`);
    }
    this.child = child;
    child.onLine((line) => {
      const message = parsedLine(line);
      // Undefined stands for a blank line or one that is not JSON; both are passed over.
      if (message !== undefined) onMessage(message);
    });
    child.onError((text) => {
      this.lastErrors = (this.lastErrors + text).slice(-KEPT_ERROR_CHARS);
    });
    void child.ended.then(({ code, error, endlessLine }) => {
      // After close the field is null, so the expected exit is neither logged nor reported.
      if (this.child !== child) return;
      this.child = null;
      if (endlessLine) this.log.error(`[MCPClient:${name}] stdout 缓冲超 8MB 上限，断开该连接`);
      else if (this.lastErrors) this.log.warn(`[MCPClient:${name}] 服务器退出前说:`, this.lastErrors.trim());
      // These words become part of an error that goes to the caller, so logins are hidden first.
      const words = hideLogins(lastWords(this.lastErrors));
      const exit = `MCP 服务器退出 (code: ${code})${words && `：${words}`}`;
      onLost(new Error(error ? `MCP 服务器错误: ${this.startFailure(error)}` : exit));
    });
  }

  private startFailure({ code, message }: NodeJS.ErrnoException): string {
    if (code !== 'ENOENT') return message;
    const { command } = this.server;
    // The command must match exactly: "npx" gets the advice, a full path to it does not.
    const advice = OF_NODE.has(command) ? GET_NODE : '';
    return `找不到命令 "${command}"（spawn ENOENT），请确认命令已安装且在系统 PATH 中${advice}`;
  }

  async send(message: JsonRpcMessage): Promise<void> {
    // JSON escapes line breaks inside strings, so the one added here is the only one and ends the
    // message.
    this.child?.input.write(`${exactJson(message)}\n`);
  }

  async close(): Promise<void> {
    this.child?.stop(PATIENCE_MS);
    // Cleared right away, though the process may live on for a while, so that its end counts as
    // wanted.
    this.child = null;
  }
}

function parsedLine(line: string): unknown {
  try {
    // JSON.parse alone would round 9007199254740993 to 9007199254740992, so long numbers are put
    // in quotes first.
    return line.trim() ? JSON.parse(quoteLongNumbers(line)) : undefined;
  } catch {
    return undefined; // servers print all sorts of things
  }
}
