import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { commandLine, findProgram } from './find-program';
import { ProcessGroup } from './process-group';

const isWindows = process.platform === 'win32';
/** What a program leaves in the background may hold its outputs open for ever. */
const LAST_OUTPUT_MS = 1000;

export interface Exit {
  /** null: ended by `signal`. */
  code: number | null;
  signal: NodeJS.Signals | null;
}

/** A child process as the leader of its group. */
class ProcessTree extends ProcessGroup {
  /** Settles when the program is gone and its outputs are read. Rejects when it can't be started. */
  readonly ended: Promise<Exit>;

  constructor(readonly process: ChildProcess) {
    super(process.pid, () => process.exitCode !== null || process.signalCode !== null);
    this.ended = new Promise((resolve, reject) => {
      const end = (code: number | null, signal: NodeJS.Signals | null): void => resolve({ code, signal });
      process.once('error', reject);
      process.once('close', end);
      process.once('exit', (code, signal) => setTimeout(end, LAST_OUTPUT_MS, code, signal).unref());
    });
  }
}

/**
 * Windows looks for a program where one works before it looks elsewhere, and a cloned project may bring along its own "git".
 * With this in its environment, no program does.
 */
export const NOT_FROM_HERE = { NoDefaultCurrentDirectoryInExePath: '1' };
const isUsual = 'NoDefaultCurrentDirectoryInExePath' in process.env;

function spawnNotFromHere(file: string, args: string[], options: SpawnOptions): ChildProcess {
  Object.assign(process.env, NOT_FROM_HERE);
  try {
    return spawn(file, args, { ...options, env: { ...(options.env ?? process.env), ...NOT_FROM_HERE } });
  } finally {
    // What the user opens from here is to find its programs as ever.
    if (!isUsual) delete process.env.NoDefaultCurrentDirectoryInExePath;
  }
}

/** Starts a program without a shell; on Windows also one that is a batch file there, such as npx. */
export function startTree(program: string, args: string[], options: SpawnOptions): ProcessTree {
  const { env, windowsVerbatimArguments: asGiven } = options;
  const line = asGiven ? { file: program, args, verbatim: true } : commandLine(findProgram(program, env), args, env);
  const child = spawnNotFromHere(line.file, line.args, {
    ...options,
    detached: !isWindows,
    windowsHide: true,
    windowsVerbatimArguments: line.verbatim,
  });
  const tree = new ProcessTree(child);
  const forget = tree.endAtQuit();
  child.once('exit', forget).once('error', forget);
  return tree;
}
