import { lstat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { entriesBelow } from '../../../base/files/main/folder-entries';
import { renamedTo } from '../../../base/files/main/letter-case';
import { isPathInside, meantPath } from '../../../base/files/main/paths';
import { NODE_FILES, resolveRealPath } from '../../../base/files/main/real-path';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import { guardFromContext, type PathGuard } from '../../security/main/path-guard';
import type { FileOperation } from '../../security/shared/path-denials';
import { getToolMeta } from '../shared/tool-meta';
import type { ToolContext } from './context';

/** A file or folder that a call touches. */
export interface TargetPath {
  /** Absolute, behind all links. Of what is deleted or moved only its folder is: a link goes, not what it names. */
  path: string;
  operation: FileOperation;
  /** Of what is moved, where it goes. */
  movedTo?: string;
  /** Lies in a folder that is deleted or moved as a whole: locked and kept like any other, but judged with its folder. */
  withFolder?: true;
}

const PATH_NAMES = ['path', 'file_path', 'filePath', 'dir_path', 'directory'];

/**
 * The files that a call touches, for rules, card, lock and snapshot. Tools tell it themselves where the usual names of
 * arguments don't.
 */
export async function targetPaths(tool: string, args: JsonRecord, context: ToolContext): Promise<TargetPath[]> {
  const known = context.toolRegistry.get(tool);
  const given = known?.coerceArgs(args) ?? args;
  const named = known?.targets ? await known.targets(given, context) : namedTargets(tool, given, context.workDir);
  const guard = guardFromContext(context);
  const real: TargetPath[] = [];
  await eachWithBreaks(named, (target) => real.push(realTarget(target, guard)));
  const gone = real.find((target) => target.operation === 'delete' && !target.withFolder);
  // What lies elsewhere, or is the workspace itself, is refused by its own path: nobody counts the files of a whole disk.
  const workDir = resolveRealPath(context.workDir) ?? context.workDir;
  if (!gone || gone.path === workDir || !isPathInside(gone.path, workDir)) return real;
  const goal = real.find((target) => target.operation === 'write');
  if (goal) goal.path = renamedTo(named[real.indexOf(goal)]!.path, goal.path, gone.path);
  const destination = goal?.path;
  // A link goes without what lies behind it.
  const isFolder = (await lstat(gone.path).catch(() => null))?.isDirectory();
  const paths = isFolder ? (await entriesBelow(gone.path)).map(({ path }) => path) : [];
  const placeOf = (path: string): string => destination + path.slice(gone.path.length);
  return [
    ...real.map((target) => (target === gone && destination ? { ...target, movedTo: destination } : target)),
    ...paths.map((path): TargetPath => {
      const movedTo = destination && { movedTo: placeOf(path) };
      return { path, operation: 'delete', ...movedTo, withFolder: true };
    }),
    ...(destination ? paths : []).map((path): TargetPath => {
      return { path: placeOf(path), operation: 'write', withFolder: true };
    }),
  ];
}

/** What the arguments name, without a look at the disk. */
export function namedTargets(tool: string, args: JsonRecord, workDir: string): TargetPath[] {
  const target = (name: string, operation: FileOperation): TargetPath[] => {
    const path = args[name];
    return typeof path === 'string' && path ? [{ path: meantPath(workDir, path), operation }] : [];
  };
  const category = getToolMeta(tool)?.category ?? '';
  if (!['read', 'write', 'delete'].includes(category)) return [];
  return [
    ...PATH_NAMES.flatMap((name) => target(name, category as FileOperation)),
    ...target('source', 'delete'),
    ...target('destination', 'write'),
  ];
}

/** `guard` knows which paths may be looked up at all; others stay as they are, to be refused. */
export function realTarget({ path, ...target }: TargetPath, guard: PathGuard): TargetPath {
  const realPath = (place: string): string | null => guard.getAccessLevel(place).canonicalPath;
  if (target.operation !== 'delete') return { ...target, path: realPath(path) ?? path };
  const folder = realPath(dirname(path));
  if (folder === null) return { ...target, path };
  const entry = join(folder, basename(path));
  // What is no link gets the letters that it has on the disk, whatever case was written.
  return { ...target, path: NODE_FILES.isLink(entry) ? entry : (realPath(entry) ?? entry) };
}
