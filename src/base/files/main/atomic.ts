import {
  appendFileSync,
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { whenFree } from './busy';
import { requireEpoch } from './epoch';

/**
 * Replaces a file in one step: the whole content reaches the disk beside the target before it takes the target's
 * place, so a crash or a power cut leaves either the old or the new content. Nothing of it stays when it fails.
 * `aside` is the path of the file beside it; the caller decides whether a left-over one is recovered at the next start.
 */
export function replaceFileSync(
  path: string,
  content: string | Uint8Array,
  aside = `${path}.tmp-${Date.now()}`,
  mode = 0o666,
): void {
  requireEpoch();
  mkdirSync(dirname(path), { recursive: true });
  writeWholeSync(aside, content, mode);
  try {
    moveFileSync(aside, path);
  } catch (error) {
    removeFileSync(aside);
    throw error;
  }
}

/** The whole content is on the disk afterwards, or nothing of it. */
export function writeWholeSync(path: string, content: string | Uint8Array, mode = 0o666): void {
  requireEpoch();
  try {
    const file = openSync(path, 'w', mode);
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
  } catch (error) {
    // On a full disk half a file would keep the last free space.
    removeFileSync(path);
    throw error;
  }
}

/** The same for a long content, in one piece or several, while the process goes on. */
export async function replaceFile(path: string, content: Uint8Array | readonly Uint8Array[]): Promise<void> {
  const aside = await writeBeside(path, content);
  try {
    moveFileSync(aside, path);
  } catch (error) {
    removeFileSync(aside);
    throw error;
  }
}

/** Its first step alone: the whole content is on the disk, under the path that it gives. Nothing of it stays when it fails. */
export async function writeBeside(path: string, content: Uint8Array | readonly Uint8Array[]): Promise<string> {
  requireEpoch();
  const aside = `${path}.tmp-${Date.now()}`;
  await mkdir(dirname(path), { recursive: true });
  try {
    await writeFile(aside, content, { flush: true });
    return aside;
  } catch (error) {
    removeFileSync(aside);
    throw error;
  }
}

/** Removes what stands unfinished beside the files of a folder, while nobody writes there. */
export function removeUnfinished(folder: string): void {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) if (/\.tmp-\d{13}$/.test(name)) removeFileSync(join(folder, name));
}

/** Adds a line to a journal, whose folder is made if need be. Nobody waits for the disk. */
export function appendLineSync(path: string, line: string): void {
  requireEpoch();
  mkdirSync(dirname(path), { recursive: true });
  appendFileSync(path, `${line}\n`);
}

/** Gives a file another name, and takes the place of one that has it. */
export function moveFileSync(from: string, to: string): void {
  requireEpoch();
  whenFree(() => renameSync(from, to));
}

/** Removes a file; a missing one is fine. */
export function removeFileSync(path: string): void {
  whenFree(() => rmSync(path, { force: true }));
}
