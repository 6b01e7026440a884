import { errorMessage } from '../../../../base/data/shared/objects';
import { NOT_FROM_HERE } from '../../../../base/process/main/process-tree';
import { type RunResult, runProgram } from '../../../../base/process/main/run-program';
import type { ReadingLine } from '../../../security/main/reading/reading';

const MAX_CHARS = 102_400;
const OUT_MARK = '\n[...输出超过 100KB 已截断，请加过滤条件或用 head/tail 缩小范围...]';
const ERR_MARK = '\n[...错误输出超过 100KB 已截断...]';

interface CommandOutcome {
  command: string;
  output: string;
  /** Missing on success. */
  error?: string;
  exitCode: number; // -1: not started, or out of time
  message: 'Command executed successfully' | 'Command failed' | 'Command timed out' | 'Failed to spawn command';
}

export interface ShellLine {
  program: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

/** Why the platform's shell would leave out a part of a command without a word; null for none. */
export function lineFault(command: unknown, platform: string = process.platform): string | null {
  if (platform !== 'win32' || typeof command !== 'string' || !/[\r\n]/.test(command.trim())) return null;
  return 'Windows 的 cmd 只执行第一行，后面的会悄悄丢掉，所以这条命令没有执行。请写成一行，用 && 连起来，或者分几次执行；要写进文件的多行文字，用文件工具来写。';
}

/** How the platform's shell runs a command. Its arguments are meant as they stand, without further quotes. */
export function shellLine(command: string, platform: string = process.platform, env = process.env): ShellLine {
  if (platform !== 'win32') return { program: 'sh', args: ['-c', command], env: { ...env, FORCE_COLOR: '0' } };
  return {
    program: 'cmd.exe',
    args: ['/d', '/v:off', '/s', '/c', `chcp 65001 >nul 2>&1 & ${command.trim()}`],
    env: { ...env, FORCE_COLOR: '0', PYTHONIOENCODING: 'utf-8', ...NOT_FROM_HERE },
  };
}

/** Runs a command to its end. Never rejects. `reading`: what runs in its place, with nothing to read as input. */
export async function execCommandAsync(
  command: string,
  cwd: string,
  timeoutMs: number,
  signal?: AbortSignal,
  reading?: ReadingLine,
): Promise<CommandOutcome> {
  const { program, args, env } = shellLine(reading?.line ?? command, process.platform, reading?.env);
  const out = new CappedText(OUT_MARK);
  const err = new CappedText(ERR_MARK);
  try {
    const end = await runProgram(program, args, {
      cwd,
      timeoutMs,
      signal,
      openInput: !reading,
      verbatim: true,
      env: { ...env, PYTHONIOENCODING: 'utf-8' },
      onOut: (text) => out.add(text),
      onErr: (text) => err.add(text),
    });
    return { command, output: out.text, ...verdictOf(end, err.text, timeoutMs) };
  } catch (error) {
    return { command, output: '', error: errorMessage(error), exitCode: -1, message: 'Failed to spawn command' };
  }
}

function verdictOf(
  { code, signal, timedOut }: RunResult,
  errors: string,
  timeoutMs: number,
): Omit<CommandOutcome, 'command' | 'output'> {
  if (timedOut) {
    const error = `命令执行超时（${Math.round(timeoutMs / 1000)}秒），已被终止`;
    return { error, exitCode: -1, message: 'Command timed out' };
  }
  if (code === 0) return { exitCode: 0, message: 'Command executed successfully' };
  const error = errors || (code === null ? `命令被终止（${signal}）` : `退出码 ${code}`);
  return { error, exitCode: code ?? 1, message: 'Command failed' };
}

/** Takes whole pieces until there is enough. */
class CappedText {
  text = '';
  private isCut = false;

  constructor(private readonly mark: string) {}

  add(piece: string): void {
    if (this.isCut) return;
    this.isCut = this.text.length >= MAX_CHARS;
    this.text += this.isCut ? this.mark : piece;
  }
}
