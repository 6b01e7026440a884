import { execFile, spawn, spawnSync } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import type { Dispose } from '../../data/shared/disposers';

const isWindows = process.platform === 'win32';
const PATIENCE_MS = 3000;
const QUIT_PATIENCE_MS = 1000;
const LOOK_AGAIN_MS = 50;
const LOOK_FOR_LEFT_MS = 1000;
const SEARCH_MS = 10_000;

/** Windows knows only the forced way for programs without a window. */
function killOnWindows(pid: number): void {
  const taskkill = spawn('taskkill', ['/pid', String(pid), '/T', '/F'], { stdio: 'ignore', windowsHide: true });
  taskkill.once('error', () => signal(pid, 'SIGKILL'));
}

/** The groups of all that a leader has begun: a shell that somebody types into gives each line one of its own. */
function groupsOf(leader: number): number[] {
  if (isWindows) return [leader];
  const columns = ['pid=', 'ppid=', 'pgid='].flatMap((name) => ['-o', name]);
  // At once: whoever is to end must not go on meanwhile.
  const { stdout } = spawnSync('ps', ['-A', ...columns], { encoding: 'utf8', timeout: PATIENCE_MS });
  const all = (stdout ?? '')
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number) as [number, number, number]);
  const groups = new Set([leader]);
  // Goes on with those that are added.
  for (const group of groups) {
    const members = new Set(all.flatMap(([pid, , own]) => (own === group ? [pid] : [])));
    for (const [, parent, own] of all) if (members.has(parent)) groups.add(own);
  }
  return [...groups];
}

/** Whether there was anybody to hear the signal. */
function signal(pid: number, name: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(pid, name);
  } catch {
    return false;
  }
}

/** What has to be gone before the application is. What a finished program left in the background runs on. */
const running = new Set<ProcessGroup>();

/** What a finished program has left in the background. */
export interface LeftBehind {
  isRunning(): boolean;
  end(): void;
}

/**
 * Windows has no groups, but each process knows the number of who has started it. That one may have had other owners: only
 * what began after the leader did counts.
 */
function leftOnWindows(leader: number, since: Date): LeftBehind {
  let left: number[] = [];
  let isUnwanted = false;
  const isThere = (pid: number): boolean => signal(pid, 0);
  const endAll = (): void => left.filter(isThere).forEach(killOnWindows);
  const script = `Get-CimInstance Win32_Process -Filter 'ParentProcessId=${leader}' | Where-Object { $_.CreationDate -ge [DateTime]::Parse('${since.toISOString()}') } | ForEach-Object { $_.ProcessId }`;
  const options = { windowsHide: true, timeout: SEARCH_MS };
  execFile('powershell', ['-NoProfile', '-NonInteractive', '-Command', script], options, (_error, out) => {
    left = out.split(/\s+/).map(Number).filter(Boolean);
    if (isUnwanted) return endAll();
    const look = setInterval(() => {
      left = left.filter(isThere);
      if (left.length === 0) clearInterval(look);
    }, LOOK_FOR_LEFT_MS).unref();
  });
  return {
    isRunning: () => !isUnwanted && left.length > 0,
    end() {
      isUnwanted = true;
      endAll();
    },
  };
}

/** A program that leads a group of its own, with all that it has started. */
export class ProcessGroup {
  private readonly began = new Date();

  constructor(
    private readonly pid: number | undefined,
    private readonly hasExited: () => boolean,
    /** Asks the leader to end in a way of its own, besides the usual one. */
    private readonly hangUp?: () => void,
  ) {}

  /** Ends it with the application. The stopper is for one that has ended by itself: what it left behind runs on. */
  endAtQuit(): Dispose {
    running.add(this);
    return () => running.delete(this);
  }

  /** Of a leader that has ended; null for nothing. Once all of it has ended by itself, its number may belong to others. */
  leftBehind(): LeftBehind | null {
    const { pid } = this;
    if (isWindows && pid) return leftOnWindows(pid, this.began);
    let isThere = pid !== undefined && signal(-pid, 0);
    if (!isThere) return null;
    const look = setInterval(() => {
      isThere = signal(-pid!, 0);
      if (!isThere) clearInterval(look);
    }, LOOK_FOR_LEFT_MS).unref();
    return {
      isRunning: () => isThere,
      end: () => {
        clearInterval(look);
        if (isThere) void this.end();
        isThere = false;
      },
    };
  }

  /** Asks the whole tree to end, and forces what is still there after a while. */
  async end(patienceMs = PATIENCE_MS): Promise<void> {
    const { pid } = this;
    const isAlive = (group: number): boolean => (isWindows ? !this.hasExited() : signal(-group, 0));
    if (!pid) return;
    // Once a parent has gone, nobody knows its children.
    let groups = isAlive(pid) ? groupsOf(pid) : [];
    // Also one that has begun just now and leads no group yet.
    this.hangUp?.();
    if (groups.length === 0) return;
    running.add(this);
    const kill = (name: NodeJS.Signals): void => {
      if (isWindows) killOnWindows(pid);
      else for (const group of groups) signal(-group, name);
    };
    kill('SIGTERM');
    for (let waited = 0; waited < patienceMs && groups.length > 0; waited += LOOK_AGAIN_MS) {
      await pause(LOOK_AGAIN_MS);
      groups = groups.filter(isAlive);
    }
    if (groups.length > 0) kill('SIGKILL');
    running.delete(this);
  }
}

/** At quitting: ends all programs that still run. */
export async function endAllTrees(): Promise<void> {
  await Promise.all([...running].map((tree) => tree.end(QUIT_PATIENCE_MS)));
}
