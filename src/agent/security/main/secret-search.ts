import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isSecretName } from '../shared/secret-files';

/** A search through more files than this isn't looked over in advance. */
const MAX_ENTRIES = 50_000;

/**
 * Whether a secret file lies anywhere below one of the folders, which may be relative to the workspace. Too many files
 * to tell count as yes.
 */
export async function hasSecretFileBelow(
  folders: readonly string[],
  workDir: string,
  homeDir: string,
): Promise<boolean> {
  const waiting = folders.map((folder) => resolve(workDir, folder.replace(/^~/, homeDir)));
  let count = 0;
  for (let folder = waiting.pop(); folder !== undefined; folder = waiting.pop()) {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    if (entries.some(({ name }) => isSecretName(name))) return true;
    count += entries.length;
    if (count > MAX_ENTRIES) return true;
    for (const entry of entries) if (entry.isDirectory()) waiting.push(join(folder, entry.name));
  }
  return false;
}
