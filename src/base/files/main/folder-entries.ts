import { type Dirent, readdirSync } from 'node:fs';

/** What a folder holds; nothing for one that can't be listed. */
export function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
}
