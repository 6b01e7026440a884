import { readFileSync } from 'node:fs';
import { kindOf } from './entry-kind';

const BUSY = new Set(['EBUSY', 'EACCES', 'EPERM', 'EMFILE', 'ENFILE', 'EAGAIN']);
const TRIES = 8;
const PAUSE_MS = 20;

/** Uses a file that another program, such as a virus scanner, may hold for a moment. Gives up after half a second. */
export function whenFree<T>(use: () => T): T {
  for (let tries = 1; ; tries++) {
    try {
      return use();
    } catch (error) {
      if (tries === TRIES || !BUSY.has((error as NodeJS.ErrnoException).code ?? '')) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, tries * PAUSE_MS);
    }
  }
}

/** Throws for a pipe or device, too. */
export function readBusyFile(path: string): Buffer {
  if (kindOf(path) === 'other') throw new Error(`Not a file: ${path}`);
  return whenFree(() => readFileSync(path));
}
