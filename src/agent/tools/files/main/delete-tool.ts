/*
 * Deletes one file or folder by moving it to the trash, and permanently where there is none.
 * `whatToDelete` serves as the tool's check and runs again at the start of the work, so both apply
 * the same rules. A dry run ends after listing; otherwise `remove` decides between trash and
 * permanent deletion, and the message tells which it was.
 */
import { lstat, rm } from 'node:fs/promises';
import { errorMessage } from '../../../../base/data/shared/objects';
import { filesBelow } from '../../../../base/files/main/folder-entries';
import { NoTrashError } from '../../../../shell/host/main/trash';
import type { ToolContext } from '../../main/context';
import { guardedEntry } from '../../main/guarded-path';
import { toolClass } from '../../main/tool';

export const DeleteTool = toolClass({
  name: 'file_delete',
  description:
    "Delete a file or directory. This is a dangerous operation that triggers the user's confirmation. Use dry_run to preview what would be deleted.",
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'File/directory path to delete (relative to workspace)' },
      recursive: { type: 'boolean', description: 'Recursively delete directories (default true)' },
      dry_run: {
        type: 'boolean',
        description: 'Preview mode: list files that would be deleted without actually deleting (default false)',
      },
      force: { type: 'boolean', description: 'Forced delete (default false, not recommended)' },
    },
    required: ['path'],
  },
  check: whatToDelete,
  async implementation(args, context) {
    const { path, dry_run } = args;
    // Looked up anew, because the entry may have vanished or changed its kind since the check.
    const { entry, isFolder } = await whatToDelete(args, context);
    const type = isFolder ? 'directory' : 'file';
    if (dry_run) {
      const files = isFolder ? await filesBelow(entry) : [entry];
      const total = files.length;
      return {
        success: true,
        dry_run: true,
        path,
        type,
        files,
        total,
        message: `预览：将删除 ${total} 个文件/目录`,
      };
    }
    const isInTrash = await remove(entry, context);
    const message = isInTrash
      ? `已移入回收站: ${path}（可从系统回收站恢复）`
      : `已删除（回收站不可用，永久删除）: ${path}`;
    return { success: true, path, type, message };
  },
});

async function whatToDelete(
  { path, recursive }: { path: string; recursive?: boolean | null },
  context: ToolContext,
): Promise<{ entry: string; isFolder: boolean }> {
  const entry = guardedEntry(context, path);
  // `lstat` looks at a link itself: one to a folder counts as a file, and a broken one can still
  // be deleted. Any failure here reads as a missing path.
  const stats = await lstat(entry).catch(() => null);
  if (!stats) throw new Error(`路径不存在: ${path}`);
  const isFolder = stats.isDirectory();
  // Only an explicit false refuses; null or a missing value counts as true.
  if (isFolder && recursive === false) throw new Error('删除目录需要设置 recursive: true');
  return { entry, isFolder };
}

/** For good only where the disk has no trash: what is merely busy stays. Gives whether it lies in the trash. */
async function remove(path: string, { trash }: ToolContext): Promise<boolean> {
  try {
    await trash(path);
    return true;
  } catch (error) {
    if (!(error instanceof NoTrashError)) throw new Error(`删除失败: ${errorMessage(error)}`);
    console.warn('[DeleteTool] 没有回收站，永久删除:', path);
  }
  try {
    // `recursive` is needed for folders. Without `force`, a path that has vanished meanwhile is
    // reported as a failure.
    await rm(path, { recursive: true });
    return false;
  } catch (error) {
    throw new Error(`删除失败: ${errorMessage(error)}`);
  }
}
