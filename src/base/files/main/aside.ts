import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Of each unfinished file a note, named like it, says in which folder it lies. */
let notes = '';
const unfinished = new Set<string>();
const asideIn = (folder: string, id: string): string => join(folder, `.tmp-${id}`);

/** Keeps notes in a folder from now on, and removes what a killed application has left beside the user's files. */
export async function removeLeftOvers(folder: string): Promise<void> {
  notes = folder;
  await mkdir(folder, { recursive: true });
  for (const id of await readdir(folder)) {
    if (unfinished.has(id)) continue;
    const note = join(folder, id);
    try {
      await rm(asideIn(await readFile(note, 'utf8'), id), { force: true });
      await rm(note);
    } catch {
      // Who holds it now may have let go at the next start.
    }
  }
}

/** Gives `work` a path beside a file, for what it puts in its place. Nothing stays there, also after a crash. */
export async function withAside(path: string, work: (aside: string) => Promise<void>): Promise<void> {
  const [folder, id] = [dirname(path), randomUUID()];
  const [aside, note] = [asideIn(folder, id), notes && join(notes, id)];
  unfinished.add(id);
  try {
    // On a full disk there may be no room for it.
    if (note) await writeFile(note, Buffer.from(folder)).catch(() => {});
    await work(aside);
  } catch (error) {
    await rm(aside, { force: true, maxRetries: 3 });
    throw Object.assign(error as Error, { message: (error as Error).message.replaceAll(aside, path) });
  } finally {
    // One that somebody holds just now goes at the next start.
    if (note) await rm(note, { force: true }).catch(() => {});
    unfinished.delete(id);
  }
}
