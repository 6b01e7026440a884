/*
 * Tells whether two paths that differ at most in letter case lead to one entry on the disk.
 */
import { lstat } from 'node:fs/promises';

const statusOf = (path: string) => lstat(path, { bigint: true }).catch(() => null);

/** Where letter case doesn't count, "A.txt" is "a.txt" itself. */
export async function isSameEntry(one: string, other: string): Promise<boolean> {
  if (one.toLowerCase() !== other.toLowerCase()) return false;
  const [first, second] = await Promise.all([statusOf(one), statusOf(other)]);
  // When `second` is missing, its `ino` is undefined and equals no bigint.
  return first !== null && first.ino === second?.ino && first.dev === second.dev;
}
