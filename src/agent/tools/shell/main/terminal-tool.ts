/*
 * Lets the model run a program in a terminal and answer it over several calls. `spawn` begins a
 * session and returns its id, by which the other actions find it in a map shared by all tasks.
 * Arguments are judged first without any state, then against the open sessions and files in
 * `check`, and the implementation repeats the checks that time can overturn. What is typed gets
 * the line ends of a terminal, and what is read loses its control sequences.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage, type JsonRecord } from '../../../../base/data/shared/objects';
import { trimmed } from '../../../../base/data/shared/text';
import { kindOf } from '../../../../base/files/main/entry-kind';
import { meantPath } from '../../../../base/files/main/paths';
import type { Admitted, ToolContext } from '../../main/context';
import { checkWorkspace } from '../../main/guarded-path';
import { failure, type ToolResult, toolClass } from '../../main/tool';
import { refuseToReplaceNews } from './replaced-news';
import { lineFault } from './shell-command';
import { findSession, lackOfRoom, reapIdleSessions, startSession } from './terminal-session';

const DEFAULT_TIMEOUT_MS = 300_000;
/**
 * The longest that one read may hold up the agent; a greater `wait_ms` is cut to it.
 */
const MAX_WAIT_MS = 15_000;
const MAX_INPUT = 10_000; // characters

/**
 * The model reads this text. Its 5 minutes and 3 sessions are written out, so they have to change
 * together with `DEFAULT_TIMEOUT_MS` here and `MAX_SESSIONS` in the session module.
 */
const DESCRIPTION = `操作会停下来等人回答的程序：安装时的 y/n、输入密码、一步步提问的脚本。
【与 bash 的区别】bash 一次跑完；这里的程序一直开着，你可以反复回答它。
【用法】1. spawn 开一个会话，得到 sessionId，程序随即运行。2. 反复 read 看输出，程序提问时用 write 回答，直到它结束。3. close 关闭会话。
【注意】spawn 和 write 会请用户确认；5 分钟没用的会话会自动关闭；最多同时开 3 个会话；read 只给上次之后的新输出。
【何时用】用户要安装需要确认的东西、运行要交互的命令或走一遍向导时；bash 提示命令需要交互输入时。`;

/**
 * The checks, the judged target and the start all take the folder from here, so that the one that
 * is approved is the one the command runs in.
 */
const folderOf = (cwd: unknown, workDir: string): string => meantPath(workDir, trimmed(cwd));

/** Why no session can begin now; null for nothing. Throws when the workspace is gone. */
function hindrance(cwd: unknown, workDir: string): ToolResult | null {
  // Comes first, so that a lost workspace isn't reported as a wrong `cwd`.
  checkWorkspace(workDir);
  if (kindOf(folderOf(cwd, workDir)) !== 'folder') return failure(`目录不存在: ${cwd}`);
  const refusal = lackOfRoom();
  return refusal === null ? null : failure(refusal);
}

const nameOf = (sessionId: unknown): string => String(sessionId ?? '（未指定）');

/** Drives programs that stop half-way and wait for an answer. */
export const TerminalTool = toolClass({
  name: 'terminal',
  brief:
    '操作会停下来等人回答的程序（y/n、密码、一步步的向导）：spawn 开始，read 看输出，write 回答（结尾带 "\\n"），close 关闭。能一次跑完的用 bash。',
  description: DESCRIPTION,
  inputSchema: {
    type: 'object',
    properties: {
      action: {
        type: 'string',
        enum: ['spawn', 'write', 'read', 'close'],
        description: 'spawn=开新会话跑命令；write=往终端输入内容（如 y/n/回车）；read=读最新输出；close=关闭会话',
      },
      command: {
        type: 'string',
        description: '要运行的命令（spawn 时必填）。Windows 上如 "npm init"，会自动包进 cmd /c',
      },
      sessionId: { type: 'string', description: '会话 ID（write/read/close 时必填，来自 spawn 返回值）' },
      input: { type: 'string', description: '要输入的内容（write 时必填）。回答 y/n 要带上回车，如 "y\\n"' },
      wait_ms: {
        type: 'integer',
        description: 'read 前先等待的毫秒数（可选，默认 0。程序输出是异步的，等待一小段能拿到更完整的输出）',
      },
      timeout_ms: { type: 'integer', description: '会话空闲超时毫秒数（可选，默认 300000=5 分钟）' },
      cwd: { type: 'string', description: '命令工作目录（可选，默认工作区目录）' },
    },
    required: ['action'],
  },
  // Looks at the arguments alone. A command of nothing but spaces counts as missing. A missing
  // `sessionId` isn't caught here but later, when no session is found for it.
  faultIn: ({ action, command, input }) => {
    if (action === 'spawn') return trimmed(command) ? lineFault(command) : 'spawn 需要 command 参数（要运行的命令）';
    return action === 'write' ? inputFault(input) : null;
  },
  async check(args, context, found) {
    // Before the count of open sessions, so that idle ones give up their places first.
    reapIdleSessions();
    const { action, sessionId, cwd } = args;
    // `read` and `close` pass: they report an unknown session themselves.
    const hindered =
      action === 'spawn' ? hindrance(cwd, context.workDir) : action === 'write' ? missingSession(sessionId) : null;
    // Signals a refusal by throwing; when it returns, nothing stands in the way.
    return hindered ?? refuseNews(args, context, found);
  },
  // Its folder is judged like any path; what the command names is found in the command.
  targets: ({ cwd }, { workDir }) => (trimmed(cwd) ? [{ path: folderOf(cwd, workDir), operation: 'read' }] : []),
  async implementation(args, context, admitted) {
    // Time may have passed since `check`: sessions can have become idle and files can have
    // changed, so both steps are done again.
    reapIdleSessions();
    await refuseNews(args, context, admitted);
    // Only `spawn` needs the context and is wrapped for it; the others get by with the arguments.
    return { spawn: () => spawn(args, context), write, read, close }[args.action](args);
  },
});

/** What is typed, as a shell reads it: Enter may be a carriage return. */
const typedLines = (input: string): string => input.replace(/\r\n?/g, '\n');

/** What is typed may be a command like the one that began the session. */
async function refuseNews(
  { action, command, sessionId, input, cwd }: JsonRecord,
  context: ToolContext,
  found: Pick<Admitted, 'command'>,
): Promise<void> {
  if (action === 'spawn') await refuseToReplaceNews(String(command), folderOf(cwd, context.workDir), context, found);
  // Typed names are resolved against the folder in which the session began. Without such a session
  // there is nothing to compare, and `write` reports that it is missing.
  const folder = action === 'write' && findSession(sessionId)?.folder;
  if (folder) await refuseToReplaceNews(typedLines(String(input)), folder, context, found);
}

async function spawn(
  { command, cwd, timeout_ms }: JsonRecord,
  { workDir, abortSignal, scratchDir }: ToolContext,
): Promise<ToolResult> {
  const folder = folderOf(cwd, workDir);
  // Zero, negative numbers and what isn't a number give the default: "abc" becomes NaN, and NaN >
  // 0 is false. There is no upper limit.
  const timeoutMs = Number(timeout_ms) > 0 ? Number(timeout_ms) : DEFAULT_TIMEOUT_MS;
  try {
    // Asked again because another task may have taken the last place, or the folder may have gone,
    // since `check`.
    const hindered = hindrance(cwd, workDir);
    if (hindered) return hindered;
    const { id, pid } = await startSession(String(command), folder, timeoutMs, abortSignal, scratchDir);
    return {
      success: true,
      message: `终端会话已启动（ID: ${id}），命令「${command}」正在运行`,
      data: { sessionId: id, pid, command, cwd: folder },
    };
  } catch (error) {
    // `startSession` rejects with words meant for the model, so they are passed on as they are.
    return failure(errorMessage(error));
  }
}

function inputFault(input: unknown): string | null {
  // An empty input is refused as well; a bare Enter has to be sent as "\n" or "\r".
  if (typeof input !== 'string' || !input) return 'write 需要 input 参数（要输入的内容，记得带回车，如 "y\\r"）';
  // Exactly 10,000 characters still pass.
  return input.length > MAX_INPUT ? `单次输入超过 ${MAX_INPUT} 字符，请拆分` : null;
}

function missingSession(sessionId: unknown): ToolResult | null {
  const session = findSession(sessionId);
  if (!session) return failure(`会话 ${nameOf(sessionId)} 不存在或已关闭（可能已超时回收）`);
  const { id, exitCode } = session;
  // Compared with null, since exit code 0 means ended, too.
  return exitCode === null ? null : failure(`会话 ${id} 已结束（退出码 ${exitCode}），无法再输入`);
}

function write({ sessionId, input }: JsonRecord): ToolResult {
  // The program may have ended since `check`.
  const missing = missingSession(sessionId);
  if (missing) return missing;
  // Nothing is awaited since the look above, so the session must still be there.
  const session = findSession(sessionId)!;
  try {
    session.write(normalizeEnter(String(input)));
  } catch (error) {
    return failure(`写入终端失败：${errorMessage(error)}`);
  }
  // Returns the input as the model wrote it, not with the carriage returns that were sent.
  return { success: true, message: '已输入', data: { sessionId: session.id, input } };
}

async function read({ sessionId, wait_ms }: JsonRecord): Promise<ToolResult> {
  const session = findSession(sessionId);
  if (!session) return failure(`会话 ${nameOf(sessionId)} 不存在或已关闭（可能已超时回收）`);
  // 20,000 becomes 15,000, -5 becomes 0, and what isn't a number counts as 0.
  const waitMs = clamp(Number(wait_ms) || 0, 0, MAX_WAIT_MS);
  if (waitMs > 0) await pause(waitMs);
  // This empties the buffer and counts as use, so a session that is read regularly doesn't become
  // idle.
  const output = session.read();
  // Taken after the pause, so that an end during the wait shows in this answer.
  const { id, exitCode } = session;
  const state = output ? '读到新输出' : '暂无新输出（程序可能还在运行或等待输入）';
  // The end of the program takes precedence in the message; its last output is still in the data.
  return {
    success: true,
    message: exitCode === null ? state : `会话已结束，退出码 ${exitCode}`,
    data: { sessionId: id, output: cleanAnsi(output), done: exitCode !== null, exitCode },
  };
}

function close({ sessionId }: JsonRecord): ToolResult {
  const session = findSession(sessionId);
  if (!session) return failure(`会话 ${nameOf(sessionId)} 不存在或已关闭`);
  session.close();
  // The object outlives its entry in the map. Closing doesn't wait for the program's end, so
  // `exitCode` is null if it was still running, and a number only if it had ended before.
  const { id, exitCode } = session;
  return { success: true, message: `终端会话 ${id} 已关闭`, data: { sessionId: id, exitCode } };
}

/** A terminal's Enter key sends a carriage return. */
export const normalizeEnter = (input: string): string => input.replace(/\r?\n/g, '\r');

/** What a person would read in the output. */
export function cleanAnsi(text: string): string {
  // Whole sequences go first: if the escape characters were removed before them, "[31m" would
  // remain as text. Carriage returns go before blank lines are joined, since "\n\r\n\r\n" has no
  // three newlines in a row until then. Movements of the cursor are dropped, not carried out.
  return (
    text
      // biome-ignore lint/suspicious/noControlCharactersInRegex: colours, movements of the cursor, sets of characters
      .replace(/\u001b(?:\[[0-?]*[ -/]*[@-~]|[()][A-Z\d]|[78=>])/g, '')
      // biome-ignore lint/suspicious/noControlCharactersInRegex: titles and the like
      .replace(/\u001b\][^\u0007\u001b]*(?:\u0007|\u001b\\)/g, '')
      // biome-ignore lint/suspicious/noControlCharactersInRegex: what is left of either
      .replace(/[\u001b\u0007]/g, '')
      .replaceAll('\f', '\n')
      .replaceAll('\r', '')
      .replace(/\n{3,}/g, '\n\n')
  );
}
