import { existsSync } from 'node:fs';
import { basename, dirname, resolve } from 'node:path';
import { kindOf, statsAt } from '../../../base/files/main/entry-kind';
import { checkNewName, isPathInside, meantPath } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { guardFromContext } from '../../security/main/path-guard';
import type { FileOperation } from '../../security/shared/path-denials';
import type { ToolContext } from './context';

/** Throws when the folder of a task is gone: whoever wrote into it would make it anew. */
export function checkWorkspace(workDir: string): void {
  if (!existsSync(workDir))
    throw new Error(`工作区文件夹「${workDir}」不在了，可能被改名、移走或删除了。不要新建它，先告诉用户`);
}

/** The real path that an argument names, whatever lies there. Throws what the model reads when it is out of bounds. */
export function guardedPlace(context: ToolContext, path: string, operation: FileOperation): string {
  const { workDir } = context;
  const named = meantPath(workDir, path);
  if (isPathInside(named, workDir)) checkWorkspace(workDir);
  const place = guardFromContext(context).assert(named, operation);
  if (operation === 'write')
    for (let at = place; !existsSync(at) && at !== dirname(at); at = dirname(at)) checkNewName(basename(at));
  return place;
}

/** The same for a file or folder that may be opened, or isn't there yet. */
export function guardedPath(context: ToolContext, path: string, operation: FileOperation): string {
  const place = guardedPlace(context, path, operation);
  if (kindOf(place) === 'other') throw new Error(`Not a file: ${path}`);
  return place;
}

/** What is to be deleted or moved: a link itself, not what it names. Never the workspace as a whole. */
export function guardedEntry(context: ToolContext, path: string): string {
  const { workDir } = context;
  const named = meantPath(workDir, path);
  const entry = guardFromContext(context).assertEntry(named, 'delete');
  const isLink = statsAt(named)?.isSymbolicLink() && named !== resolve(workDir);
  if (!isLink && resolveRealPath(named) === resolveRealPath(workDir))
    throw new Error('不能删除或移动整个工作区，请指定其中的文件或文件夹');
  return entry;
}
