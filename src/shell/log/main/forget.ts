import { readFileSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { eachWithBreaks } from '../../../base/process/main/breaks';

/** Before the stamp of an entry. */
const BREAK = /(?<=\n)(?=\[\d{4}-\d\d-\d\d )/;
/** Whose entry it is stands at its beginning. */
const HEAD = 200; // characters

/** Takes out of the logs what was written of these tasks, with all lines of each entry. */
export async function forgetInLogs(userData: string, taskIds: readonly string[]): Promise<void> {
  const folder = join(userData, 'logs');
  const gone = new Set(taskIds);
  for (const name of await readdir(folder).catch(() => [])) await forgetIn(join(folder, name), gone);
}

async function forgetIn(path: string, gone: ReadonlySet<string>): Promise<void> {
  // Each byte as a character: nothing else changes, and it is read soon.
  const text = await readFile(path, 'latin1');
  const entries = text.split(BREAK);
  const kept: string[] = [];
  await eachWithBreaks(entries, (entry) => {
    const names = entry.slice(0, HEAD).matchAll(/\[([\w-]+)\]/g);
    if (![...names].some(([, name]) => gone.has(name!))) kept.push(entry);
  });
  if (kept.length === entries.length) return;
  // Others have written on meanwhile.
  const now = readFileSync(path, 'latin1');
  if (now.startsWith(text)) replaceFileSync(path, Buffer.from(kept.join('') + now.slice(text.length), 'latin1'));
}
