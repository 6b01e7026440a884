import { spawnSync } from 'node:child_process';

const MAX_BYTES = 10 * 1024 * 1024;

export interface Answer {
  code: number;
  out: string;
  err: string;
}

/** What a program says that comes to its end in time; null also where it says more than can be looked over. */
export function wholeAnswer(
  program: string,
  args: readonly string[],
  options: { cwd: string; env: NodeJS.ProcessEnv; timeoutMs: number },
): Answer | null {
  const { cwd, env, timeoutMs } = options;
  const { status, stdout, stderr, error } = spawnSync(program, args, {
    cwd,
    env,
    timeout: Math.max(1, Math.ceil(timeoutMs)),
    // Nothing that only was to help to judge a line goes on behind it.
    killSignal: 'SIGKILL',
    maxBuffer: MAX_BYTES,
    stdio: ['ignore', 'pipe', 'pipe'],
    encoding: 'utf8',
    windowsHide: true,
  });
  return error || status === null ? null : { code: status, out: stdout, err: stderr };
}
