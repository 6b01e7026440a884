import { lstat } from 'node:fs/promises';
import { relative } from 'node:path';
import { filesBelow } from '../../../base/files/main/folder-entries';
import type { FolderContent } from '../../../shell/bridge/shared/types';

const MAX_NAMES = 8;
const LIMIT_MS = 1000;

/** What goes with a folder; undefined for anything else, such as a link to one. */
export async function folderContent(path: string): Promise<FolderContent | undefined> {
  if (!(await lstat(path)).isDirectory()) return undefined;
  const files = await filesBelow(path, AbortSignal.timeout(LIMIT_MS)).catch(() => null);
  return { count: files?.length ?? null, names: (files ?? []).slice(0, MAX_NAMES).map((file) => relative(path, file)) };
}
