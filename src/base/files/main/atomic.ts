import {
  appendFileSync,
  chmodSync,
  closeSync,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { whenFree } from './busy';
import { requireEpoch } from './epoch';
import { dropAside, newAside } from './unfinished';

/**
 * Replaces a file in one step, and keeps its rights: the whole content reaches the disk before it takes the file's place, so
 * a crash or a power cut leaves either the old or the new content. Nothing of it stays when it fails. `mode`: the rights of
 * a new file. The caller who gives `aside` decides whether a left-over one is recovered at the next start.
 */
export function replaceFileSync(
  path: string,
  content: string | Uint8Array,
  mode = 0o666,
  aside = newAside(path),
): void {
  requireEpoch();
  mkdirSync(dirname(path), { recursive: true });
  try {
    const rights = statSync(path, { throwIfNoEntry: false })?.mode;
    writeWholeSync(aside, content, rights ?? mode);
    // What the system has taken from them for a new file.
    if (rights !== undefined && statSync(aside).mode !== rights) chmodSync(aside, rights);
    moveFileSync(aside, path);
  } finally {
    dropAside(aside);
  }
}

/** The whole content is on the disk afterwards. When it fails, the caller removes what is there: on a full disk it would keep the last free space. */
export function writeWholeSync(path: string, content: string | Uint8Array, mode = 0o666): void {
  requireEpoch();
  const file = openSync(path, 'w', mode);
  try {
    writeFileSync(file, content);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

/** The same for a long content, in one piece or several, while the process goes on. */
export async function replaceFile(path: string, content: Uint8Array | readonly Uint8Array[]): Promise<void> {
  const aside = await writeAside(path, content);
  try {
    moveFileSync(aside, path);
  } finally {
    dropAside(aside);
  }
}

/** Its first step alone: the whole content is on the disk, under the path that it gives. Nothing of it stays when it fails. */
export async function writeAside(path: string, content: Uint8Array | readonly Uint8Array[]): Promise<string> {
  requireEpoch();
  await mkdir(dirname(path), { recursive: true });
  const aside = newAside(path);
  try {
    await writeFile(aside, content, { flush: true });
    return aside;
  } catch (error) {
    dropAside(aside);
    throw error;
  }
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
