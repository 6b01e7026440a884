import type { StdioOptions } from 'node:child_process';
import type { Readable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { timerMs } from '../../data/shared/timers';
import type { LeftBehind } from './process-group';
import { type Exit, startTree } from './process-tree';

const MAX_BYTES = 10 * 1024 * 1024;

interface RunOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** Ends the program's whole tree, by force 3 s later. */
  timeoutMs?: number;
  /** The same. Once it has fired nothing starts: the program counts as ended. */
  signal?: AbortSignal;
  /** Of each of the two outputs; the rest is read and dropped. 10 MiB unless given. */
  maxBytes?: number;
  /** Hear the outputs piece by piece, as UTF-8 text. */
  onOut?: (text: string) => void;
  onErr?: (text: string) => void;
  /** Hears of what the program has left in the background, if there is anything. */
  onLeft?: (left: LeftBehind) => void;
  /** On Windows the program gets the arguments as they are, without quotes around those with spaces. */
  verbatim?: boolean;
}

export interface RunResult extends Exit {
  timedOut: boolean;
  out: string;
  err: string;
  /** An output was longer than `maxBytes`. */
  cut: boolean;
}

/**
 * Runs a program in a process group of its own to its end, without a shell. Rejects only when it can't be started.
 * What a finished program has left in the background runs on; its output is read and dropped.
 */
export async function runProgram(program: string, args: string[], options: RunOptions = {}): Promise<RunResult> {
  const { cwd, env, timeoutMs = Number.POSITIVE_INFINITY, signal, maxBytes = MAX_BYTES, onOut, onErr } = options;
  if (signal?.aborted) return { code: null, signal: 'SIGTERM', timedOut: false, out: '', err: '', cut: false };
  // Whoever reads an input finds it at its end: nobody is there to type.
  const stdio: StdioOptions = ['ignore', 'pipe', 'pipe'];
  const tree = startTree(program, args, { cwd, env, stdio, windowsVerbatimArguments: options.verbatim });
  const out = new Output(tree.process.stdout!, maxBytes, onOut);
  const err = new Output(tree.process.stderr!, maxBytes, onErr);

  let timedOut = false;
  const cancel = (): void => void tree.end();
  const timer = setTimeout(() => {
    timedOut = true;
    cancel();
  }, timerMs(timeoutMs));
  tree.process.once('exit', () => clearTimeout(timer));
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const exit = await tree.ended;
    const left = options.onLeft && tree.leftBehind();
    if (left) options.onLeft?.(left);
    return { ...exit, timedOut, out: out.end(), err: err.end(), cut: out.cut || err.cut };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  }
}

/** One of a program's two outputs. */
class Output {
  private readonly decoder = new StringDecoder('utf8');
  private text = '';
  private bytes = 0;
  private ended = false;
  cut = false;

  constructor(
    stream: Readable,
    private readonly maxBytes: number,
    private readonly listener?: (text: string) => void,
  ) {
    stream.on('data', (chunk: Buffer) => this.take(chunk));
  }

  private take(chunk: Buffer): void {
    if (this.ended) return;
    const room = this.maxBytes - this.bytes;
    this.bytes += chunk.length;
    if (chunk.length > room) this.cut = true;
    if (room > 0) this.add(this.decoder.write(chunk.subarray(0, room)));
  }

  private add(text: string): void {
    if (!text) return;
    if (this.listener) this.listener(text);
    else this.text += text;
  }

  /** What was collected; nothing that comes later counts. */
  end(): string {
    // Half a character at a cut is no damage of the program's.
    if (!this.ended && !this.cut) this.add(this.decoder.end());
    this.ended = true;
    return this.text;
  }
}
