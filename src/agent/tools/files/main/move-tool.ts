/*
 * Moves or renames one entry without overwriting. `placeFor` first settles the final path, so that
 * the targets that are named and the move itself agree on it. `plannedMove` then does all the
 * refusing without changing the disk; it serves as the check and runs again before the
 * implementation creates folders and moves.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { kindOf } from '../../../../base/files/main/entry-kind';
import { isThere } from '../../../../base/files/main/is-there';
import { isOtherSpelling, isTaken, renamedTo } from '../../../../base/files/main/letter-case';
import { moveEntry } from '../../../../base/files/main/move-entry';
import { isPathInside, meantPath } from '../../../../base/files/main/paths';
import type { ToolContext } from '../../main/context';
import { guardedEntry, guardedPlace } from '../../main/guarded-path';
import { namedTargets } from '../../main/target-paths';
import { toolClass } from '../../main/tool';
import { namesFolder } from './path-utils';

export const MoveTool = toolClass({
  name: 'file_move',
  description:
    'Move or rename a file/directory. If the destination is an existing directory, the source goes into it under its own name. Never overwrites anything.',
  inputSchema: {
    type: 'object',
    properties: {
      source: { type: 'string', description: 'Source file/directory path (relative to workspace)' },
      destination: { type: 'string', description: 'Destination path (relative to workspace)' },
      create_dirs: {
        type: 'boolean',
        description: 'Auto-create destination directory if it does not exist (default true)',
      },
    },
    required: ['source', 'destination'],
  },
  async targets({ source, destination }, { workDir }) {
    // With either argument missing there is nothing to resolve, so the destination is passed on as
    // it is.
    const place = source && destination ? await placeFor(String(source), String(destination), workDir) : destination;
    return namedTargets('file_move', { source, destination: place }, workDir);
  },
  check: plannedMove,
  async implementation(args, context) {
    const { source } = args;
    const { from, to, destination } = await plannedMove(args, context);
    const folder = dirname(to);
    // `plannedMove` has already refused a missing folder when `create_dirs` is false, so this
    // creates folders only where that is allowed.
    await mkdir(folder, { recursive: true });
    await moveEntry(from, to);
    // Staying in the same folder is a rename: `a/x` to `a/y` is one, `a/x` to `b/x` is a move.
    const operation = dirname(from) === folder ? '重命名' : '移动';
    const message = `已${operation}: ${source} → ${destination}`;
    return { success: true, operation, from: source, to: destination, message };
  },
});

async function plannedMove(
  { source, create_dirs, ...args }: { source: string; destination: string; create_dirs?: boolean | null },
  context: ToolContext,
): Promise<{ from: string; to: string; destination: string }> {
  const destination = await placeFor(source, args.destination, context.workDir);
  const from = guardedEntry(context, source);
  const to = renamedTo(destination, guardedPlace(context, destination, 'write'), from);
  if (!(await isThere(from))) throw new Error(`源路径不存在: ${source}`);
  if (await isTaken(to, from))
    throw new Error(`${destination} 已经有了，没有覆盖。请换一个名字，或者先问用户要留哪一个`);
  if (isPathInside(to, from)) throw new Error(`不能把 ${source} 移到它自己里面: ${destination}`);
  // Null and a missing value count as permission to create the folder.
  if (create_dirs === false && !existsSync(dirname(to)))
    throw new Error(`目标目录不存在: ${dirname(destination)}（设置 create_dirs: true 可自动创建）`);
  return { from, to, destination };
}

/** What is moved into a folder keeps its name. A folder itself can become one that isn't there yet, or get other letters. */
async function placeFor(source: string, destination: string, workDir: string): Promise<string> {
  const [from, to] = [meantPath(workDir, source), meantPath(workDir, destination)];
  // Where letter case is ignored, renaming `Docs` to `docs` finds the source itself as an existing
  // folder. Without the second condition it would be planned as `docs/Docs`, inside itself.
  const isFolder = kindOf(to) === 'folder' && !(await isOtherSpelling(to, from));
  const isInto = isFolder || (namesFolder(destination) && kindOf(from) !== 'folder');
  // With an existing folder `b`, moving `a/x.txt` to `b` gives `b/x.txt`; if `b` isn't there, the
  // file becomes `b`.
  return isInto ? join(destination, basename(from)) : destination;
}
