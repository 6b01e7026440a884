import type { Writable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import type { Dispose } from '../../data/shared/disposers';
import { Listeners } from '../../data/shared/listeners';
import { startTree } from './process-tree';

/** Of an unfinished line; a program that never ends one would fill the memory. */
const MAX_LINE_CHARS = 8 * 1024 * 1024;

interface ChildOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  verbatim?: boolean;
}

export interface ChildEnd {
  code: number | null;
  /** Why it could not be started. */
  error?: NodeJS.ErrnoException;
  /** It was ended for a line above 8 MiB. */
  endlessLine: boolean;
}

/** A program that is talked with. All that it has started ends with it. */
export interface Child {
  /** Failures of writing are heard by nobody: `ended` tells that the program is gone. */
  readonly input: Writable;
  /** Hears each line of its output, without its end. */
  onLine(listener: (line: string) => void): Dispose;
  /** Hears its error output piece by piece. */
  onError(listener: (text: string) => void): Dispose;
  readonly ended: Promise<ChildEnd>;
  /**
   * Closes its input, the sign to go. What is left of its tree after `patienceMs` is ended,
   * by force another 3 s later.
   */
  stop(patienceMs?: number): void;
}

export function startChild(program: string, args: string[], { cwd, env, verbatim }: ChildOptions = {}): Child {
  const tree = startTree(program, args, { cwd, env, stdio: 'pipe', windowsVerbatimArguments: verbatim });
  const { process: child } = tree;
  const input = child.stdin!.on('error', () => {});
  const lines = new Listeners<[string]>();
  const errors = new Listeners<[string]>();
  let endlessLine = false;

  let unfinished = '';
  child.stdout!.setEncoding('utf8').on('data', (text: string) => {
    if (endlessLine) return;
    unfinished += text;
    endlessLine = unfinished.length > MAX_LINE_CHARS;
    if (endlessLine) {
      unfinished = '';
      void tree.end();
      return;
    }
    if (!text.includes('\n')) return;
    const whole = unfinished.split('\n');
    unfinished = whole.pop()!;
    for (const line of whole) lines.emit(line.replace(/\r$/, ''));
  });
  child.stderr!.setEncoding('utf8').on('data', (text: string) => errors.emit(text));

  const ended = tree.ended.then(
    ({ code }): ChildEnd => ({ code, endlessLine }),
    (error): ChildEnd => ({ code: null, endlessLine, error }),
  );
  // A launcher may leave its program behind, which nobody can talk with any more.
  void ended.then(() => tree.end());
  return {
    input,
    onLine: (listener) => lines.add(listener),
    onError: (listener) => errors.add(listener),
    ended,
    async stop(patienceMs = 0) {
      input.end();
      if (patienceMs > 0) await Promise.race([ended, pause(patienceMs)]);
      await tree.end();
    },
  };
}
