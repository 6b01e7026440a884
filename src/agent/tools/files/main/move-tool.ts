import { existsSync } from 'node:fs';
import { cp, mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isThere } from '../../../../base/files/main/is-there';
import { guardedEntry, guardedPath } from '../../main/guarded-path';
import { toolClass } from '../../main/tool';

export const MoveTool = toolClass({
  name: 'file_move',
  description:
    'Move or rename a file/directory. Supports cross-directory moves. Fails if destination exists (prevents accidental overwrites).',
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
  async implementation({ source, destination, create_dirs }, context) {
    const from = guardedEntry(context, source);
    const to = guardedPath(context, destination, 'write');
    if (!(await isThere(from))) throw new Error(`源路径不存在: ${source}`);
    if (await isThere(to)) throw new Error(`目标路径已存在: ${destination}（拒绝覆盖，请先删除或换一个目标路径）`);
    const folder = dirname(to);
    if (create_dirs !== false) await mkdir(folder, { recursive: true });
    else if (!existsSync(folder))
      throw new Error(`目标目录不存在: ${dirname(destination)}（设置 create_dirs: true 可自动创建）`);
    await move(from, to);
    const operation = dirname(from) === folder ? '重命名' : '移动';
    const message = `已${operation}: ${source} → ${destination}`;
    return { success: true, operation, from: source, to: destination, message };
  },
});

async function move(from: string, to: string): Promise<void> {
  try {
    await rename(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    // To another disk. Links stay what they are.
    await cp(from, to, { recursive: true, verbatimSymlinks: true, errorOnExist: true, force: false });
    await rm(from, { recursive: true });
  }
}
