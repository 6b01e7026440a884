import { readdir } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { isThere } from './is-there';

/** The same for names that the system's disks mostly take for one, whatever letters they have. */
export const sameName = (path: string): string =>
  process.platform === 'linux' ? path.normalize() : path.normalize().toLowerCase();

const folded = (path: string): string => path.normalize().toLowerCase();

/**
 * Whether a path is only another spelling of a known one: on most disks of Windows and macOS both name the same, and the
 * disk has other letters.
 */
export async function isOtherSpelling(path: string, known: string): Promise<boolean> {
  if (path === known || folded(path) !== folded(known)) return false;
  const [names, others] = [path.split(sep), known.split(sep)];
  const at = names.findIndex((name, i) => name !== others[i]);
  const inFolder = await readdir(names.slice(0, at).join(sep) + sep).catch((): string[] => []);
  return !inFolder.includes(names[at]!);
}

/** Whether something else stands where a file or folder is to go. */
export const isTaken = async (place: string, from: string): Promise<boolean> =>
  (await isThere(place)) && !(await isOtherSpelling(place, from));

/** Where a renaming leads. `place`: where its new name was found, which may be the old one, with the letters of the disk. */
export const renamedTo = (name: string, place: string, from: string): string =>
  folded(place) === folded(from) ? join(dirname(from), basename(name)) : place;
