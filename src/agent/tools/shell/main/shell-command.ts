import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';
import { NOT_FROM_HERE } from '../../../../base/process/main/process-tree';
import { type RunResult, runProgram } from '../../../../base/process/main/run-program';
import type { ReadingLine } from '../../../security/main/reading/reading';
import { checkWorkspace } from '../../main/guarded-path';
import { onStop } from '../../main/run-end';
import { CappedText } from './capped-text';
import { runsOn, scratchEnv } from './scratch-folder';

interface CommandOutcome {
  command: string;
  /** What the command has written; where it succeeded, with its warnings in their place. */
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

/** Models write for bash. Where it is missing, a plainer shell leaves braces as they are, and `&>` means something else. */
export const hasBash = (env = process.env): boolean =>
  (env.PATH ?? '').split(delimiter).some((folder) => folder !== '' && existsSync(join(folder, 'bash')));

/** Outputs without colours: some programs take the first alone for a wish to have them. */
const PLAIN = { FORCE_COLOR: '0', NO_COLOR: '1' };

/** How the platform's shell runs a command. Its arguments are meant as they stand, without further quotes. */
export function shellLine(command: string, platform: string = process.platform, env = process.env): ShellLine {
  const program = hasBash(env) ? 'bash' : 'sh';
  // Nothing that a person has set up for bash comes before the command.
  if (platform !== 'win32') return { program, args: ['-c', command], env: { ...env, ...PLAIN, BASH_ENV: undefined } };
  return {
    program: 'cmd.exe',
    args: ['/d', '/v:off', '/s', '/c', `chcp 65001 >nul 2>&1 & ${command.trim()}`],
    env: { ...env, ...PLAIN, PYTHONIOENCODING: 'utf-8', ...NOT_FROM_HERE },
  };
}

/** Whether a command may leave a program running. It takes Windows a second to find out, and there hardly any does. */
const mayLeave = (command: string): boolean => process.platform !== 'win32' || /\bstart\b/i.test(command);

/**
 * Runs a command to its end; what it leaves in the background ends when its task is stopped. Never rejects. `reading`: what
 * runs in its place, with nothing to read as input. `scratchDir`: where it may write besides.
 */
export async function execCommandAsync(
  command: string,
  cwd: string,
  timeoutMs: number,
  signal?: AbortSignal,
  reading?: ReadingLine,
  scratchDir?: string,
): Promise<CommandOutcome> {
  const { program, args, env } = shellLine(reading?.line ?? command, process.platform, reading?.env);
  const [both, out, err] = [new CappedText(), new CappedText(), new CappedText()];
  try {
    checkWorkspace(cwd);
    const end = await runProgram(program, args, {
      cwd,
      timeoutMs,
      signal,
      verbatim: true,
      ...(mayLeave(command) && {
        onLeft: (left) => {
          if (signal) onStop(signal, left.end);
          if (scratchDir) runsOn(scratchDir, { command, ...left });
        },
      }),
      env: { ...env, ...(scratchDir && scratchEnv(scratchDir)), PYTHONIOENCODING: 'utf-8' },
      onOut(text) {
        both.add(text);
        out.add(text);
      },
      onErr(text) {
        both.add(text);
        err.add(text);
      },
    });
    const verdict = verdictOf(end, err.text, timeoutMs);
    return { command, output: verdict.error === undefined ? both.text : out.text, ...verdict };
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
