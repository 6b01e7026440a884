import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { writeUserFile } from '../../../../base/files/main/user-file';
import type { ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import { backUp } from './back-up';
import type { Edit, EditRequest } from './edit';
import { refuseFolderName } from './path-utils';

export const FileEditTool = toolClass({
  name: 'file_edit',
  description:
    'Precise file editing via search-and-replace. Supports exact matching, replace-all, and quote normalization. Use for single-file precise edits, use search_replace for cross-file bulk edits.',
  inputSchema: {
    type: 'object',
    properties: {
      file_path: { type: 'string', description: 'File path (relative to workspace)' },
      old_string: {
        type: 'string',
        description:
          'Original text to replace (exact match, including indentation and line breaks). Must be unique in the file unless replace_all=true',
      },
      new_string: { type: 'string', description: 'New text to replace with' },
      replace_all: {
        type: 'boolean',
        description:
          'Replace all matches or just the first one. Default false (replaces first match only, requires unique match)',
      },
    },
    required: ['file_path', 'old_string', 'new_string'],
  },
  implementation: ({ file_path, old_string, new_string, replace_all }, context) =>
    editFile(file_path, { oldString: old_string, newString: new_string, replaceAll: replace_all === true }, context),
});

const MAX_BLANK_BYTES = 100_000;

/** Whether a file holds nothing but blanks. A large one certainly does more. */
const isBlank = async (path: string): Promise<boolean> =>
  (await stat(path)).size <= MAX_BLANK_BYTES && (await readFile(path, 'utf8')).trim() === '';

async function editFile(filePath: string, request: Omit<EditRequest, 'path'>, context: ToolContext): Promise<object> {
  const { oldString, newString, replaceAll } = request;
  refuseFolderName(filePath);
  const path = guardedPath(context, filePath, 'write');
  const exists = existsSync(path);
  if (exists) backUp(path, context);
  if (oldString === '') {
    if (exists && !(await isBlank(path))) throw new Error('无法创建新文件：文件已存在且非空');
    await writeUserFile(path, newString);
    return { filePath, oldString, newString, replaceAll: false, message: '已创建新文件' };
  }
  if (!exists) throw new Error(`文件不存在: ${filePath}`);
  const { bytes, ...edit } = await readBeside<Edit>('file-edit', { ...request, path }, context);
  await writeUserFile(path, bytes);
  const tolerance = edit.matchStrategy === 'exact' ? '' : `（经 ${edit.matchStrategy} 容错匹配）`;
  return { filePath, replaceAll, ...edit, message: `已替换 ${edit.replacements} 处${tolerance}` };
}
