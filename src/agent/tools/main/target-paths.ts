import { lstat } from 'node:fs/promises';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { entriesBelow } from '../../../base/files/main/folder-entries';
import { renamedTo } from '../../../base/files/main/letter-case';
import { isPathInside, meantPath } from '../../../base/files/main/paths';
import { resolveRealPath } from '../../../base/files/main/real-path';
import { eachWithBreaks } from '../../../base/process/main/breaks';
import { guardFromContext } from '../../security/main/path-guard';
import { realTarget, type TargetPath } from '../../security/main/target-path';
import type { FileOperation } from '../../security/shared/path-denials';
import { getToolMeta } from '../../security/shared/tool-meta';
import type { ToolContext } from './context';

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
