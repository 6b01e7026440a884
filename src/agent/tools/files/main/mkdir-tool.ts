/*
 * Makes a folder and counts one that is already there as a success. `folderToMake` runs as the
 * check and again at the start of the implementation, which so works with a fresh look at the
 * disk. Refusals are thrown as errors that name the path as it was given.
 */
import { mkdir, stat } from 'node:fs/promises';
import { errorMessage } from '../../../../base/data/shared/objects';
import type { ToolContext } from '../../main/context';
import { guardedPlace } from '../../main/guarded-path';
import { toolClass } from '../../main/tool';

export const MkdirTool = toolClass({
  name: 'file_mkdir',
  description: 'Create a directory. Recursively creates parent directories by default (like mkdir -p).',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'Directory path to create (relative to workspace)' },
      recursive: { type: 'boolean', description: 'Recursively create parent directories (default true)' },
    },
    required: ['path'],
  },
  check: folderToMake,
  async implementation({ path, ...options }, context) {
    // Only an explicit false turns this off; a missing value or null still creates the parents.
    const recursive = options.recursive !== false;
    const { folder, isThere } = await folderToMake({ path }, context);
    if (isThere) return { success: true, path, already_exists: true, message: `目录已存在: ${path}` };
    await mkdir(folder, { recursive }).catch((error: NodeJS.ErrnoException) => {
      throw new Error(
        error.code === 'ENOENT' && !recursive
          ? `父目录不存在（设置 recursive: true 可自动创建）: ${path}`
          : `创建目录失败: ${errorMessage(error)}`,
      );
    });
    return { success: true, path, created: true, message: `已创建目录: ${path}` };
  },
});

async function folderToMake(
  { path }: { path: string },
  context: ToolContext,
): Promise<{ folder: string; isThere: boolean }> {
  const folder = guardedPlace(context, path, 'write');
  // Any failure of `stat` counts as "not there", so a cause such as missing rights surfaces only
  // in `mkdir`. A link to a folder passes as a folder, since `stat` follows links.
  const stats = await stat(folder).catch(() => null);
  if (stats && !stats.isDirectory()) throw new Error(`路径已存在且不是目录: ${path}`);
  return { folder, isThere: stats !== null };
}
