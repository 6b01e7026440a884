import { closeSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { whenFree } from './busy';

/**
 * Replaces a file in one step: the whole content reaches the disk beside the target before it takes the target's
 * place, so a crash or a power cut leaves either the old or the new content.
 * `aside` is the path of the file beside it; the caller decides whether a left-over one is recovered at the next start.
 */
export function replaceFileSync(
  path: string,
  content: string | Uint8Array,
  aside = `${path}.tmp-${Date.now()}`,
  mode = 0o666,
): void {
  mkdirSync(dirname(path), { recursive: true });
  const file = openSync(aside, 'w', mode);
  try {
    writeFileSync(file, content);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  moveFileSync(aside, path);
}

/** Gives a file another name, and takes the place of one that has it. */
export function moveFileSync(from: string, to: string): void {
  whenFree(() => renameSync(from, to));
}

/** Removes a file; a missing one is fine. */
export function removeFileSync(path: string): void {
  whenFree(() => rmSync(path, { force: true }));
}
