import { setImmediate } from 'node:timers/promises';

/** So many paths are taken in one go; a deleted folder may hold tens of thousands. */
const PORTION = 2000;

interface Waiter {
  holder: string;
  /** false: the wait was given up. */
  answer(isHeld: boolean): void;
}

interface Entry {
  holder: string;
  /** How often the holder has taken the path and not yet given it back. */
  count: number;
  queue: Waiter[];
}

const distinct = (paths: readonly string[]): string[] => [...new Set(paths)].filter(Boolean);

/** Lets only one run write a file at a time; who comes later waits its turn. A path that is free has no entry. */
export class FileWriteLock {
  private readonly entries = new Map<string, Entry>();

  /**
   * Takes all paths or none; false when the signal ended the wait. Everybody takes them in the same order, so nobody
   * waits in a circle.
   */
  async acquire(paths: readonly string[], holder: string, signal?: AbortSignal): Promise<boolean> {
    const wanted = distinct(paths).sort();
    if (wanted.length > 0 && signal?.aborted) return false;
    for (const [i, path] of wanted.entries()) {
      if (i % PORTION === PORTION - 1) await setImmediate();
      const taken = this.take(path, holder, signal);
      if (taken === true || (await taken)) continue;
      this.release(wanted.slice(0, i), holder);
      return false;
    }
    return true;
  }

  private take(path: string, holder: string, signal?: AbortSignal): true | Promise<boolean> {
    const entry = this.entries.get(path);
    if (!entry) this.entries.set(path, { holder, count: 1, queue: [] });
    else if (entry.holder === holder) entry.count += 1;
    else return this.waitFor(entry, holder, signal);
    return true;
  }

  private waitFor(entry: Entry, holder: string, signal?: AbortSignal): Promise<boolean> {
    return new Promise((resolve) => {
      const giveUp = (): void => {
        const place = entry.queue.indexOf(waiter);
        if (place >= 0) entry.queue.splice(place, 1);
        waiter.answer(false);
      };
      const waiter: Waiter = {
        holder,
        answer(isHeld) {
          signal?.removeEventListener('abort', giveUp);
          resolve(isHeld);
        },
      };
      signal?.addEventListener('abort', giveUp);
      entry.queue.push(waiter);
    });
  }

  /** Gives each path back once. */
  release(paths: readonly string[], holder: string): void {
    for (const path of distinct(paths)) {
      const entry = this.entries.get(path);
      if (entry?.holder === holder && --entry.count === 0) this.handOn(path, entry);
    }
  }

  /** Whatever a run still holds or waits for. */
  releaseAll(holder: string): void {
    for (const [path, entry] of [...this.entries]) {
      const given = entry.queue.filter((waiter) => waiter.holder === holder);
      entry.queue = entry.queue.filter((waiter) => waiter.holder !== holder);
      for (const waiter of given) waiter.answer(false);
      if (entry.holder === holder) this.handOn(path, entry);
    }
  }

  private handOn(path: string, entry: Entry): void {
    const next = entry.queue.shift();
    if (!next) {
      this.entries.delete(path);
      return;
    }
    entry.holder = next.holder;
    entry.count = 1;
    next.answer(true);
  }

  /** For diagnostics. */
  snapshot(): { path: string; holder: string; count: number; queued: number }[] {
    return [...this.entries].map(([path, { holder, count, queue }]) => ({ path, holder, count, queued: queue.length }));
  }
}

/** Shared by all runs of the application. */
export const fileWriteLock = new FileWriteLock();
