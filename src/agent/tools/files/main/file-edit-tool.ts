/*
 * Replaces a passage in one file, or fills a new or blank file when the old string is empty.
 * `editOf` turns the arguments into a guarded path and, for an existing text, an edit that the
 * `file-edit` job works out. It serves as the tool's check, and `editFile` calls it once more, so
 * what gets written comes from the file as it is at that moment. `editFile` then backs up what is
 * there and writes the bytes.
 */
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { writeUserFile } from '../../../../base/files/main/user-file';
import type { ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import { refusalOfFormat } from '../shared/document-formats';
import { backUp } from './back-up';
import type { Edit, EditRequest } from './edit';
import { newText, noteOnMark } from './new-text';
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
  check: editOf,
  implementation: editFile,
});

interface EditArguments {
  file_path: string;
  old_string: string;
  new_string: string;
  replace_all?: boolean | null;
}

/**
 * The size is compared first, so a larger file is not loaded just to be trimmed. A file of 100,001
 * spaces therefore counts as having content.
 */
const MAX_BLANK_BYTES = 100_000;

/** Whether a file holds nothing but blanks. A large one certainly does more. */
const isBlank = async (path: string): Promise<boolean> =>
  (await stat(path)).size <= MAX_BLANK_BYTES && (await readFile(path, 'utf8')).trim() === '';

/** The file and what becomes of it; no edit for a new one. */
async function editOf(args: EditArguments, context: ToolContext): Promise<{ path: string; edit: Edit | null }> {
  const { file_path, old_string, new_string, replace_all } = args;
  refuseFolderName(file_path);
  const path = guardedPath(context, file_path, 'write');
  const exists = existsSync(path);
  // An empty old string asks for creation. A file holding "\n\n" may be filled this way, but one
  // holding "a" is refused, so existing content is not replaced by accident.
  if (old_string === '') {
    if (exists && !(await isBlank(path))) throw new Error('无法创建新文件：文件已存在且非空');
    const refusal = refusalOfFormat(path, new_string);
    if (refusal) throw new Error(refusal);
    return { path, edit: null };
  }
  if (!exists) throw new Error(`文件不存在: ${file_path}`);
  // The argument may also be null or absent, and both mean a single replacement.
  const request: EditRequest = { path, oldString: old_string, newString: new_string, replaceAll: replace_all === true };
  return { path, edit: await readBeside<Edit>('file-edit', request, context) };
}

async function editFile(args: EditArguments, context: ToolContext): Promise<object> {
  const { file_path: filePath, new_string: newString, replace_all } = args;
  const { path, edit } = await editOf(args, context);
  // The backup has to come before both writes below, since each replaces the whole file. A blank
  // file that is about to be filled is backed up as well.
  if (existsSync(path)) backUp(path, context);
  if (!edit) {
    const written = Buffer.from(newText(path, newString));
    await writeUserFile(path, written);
    const message = `已创建新文件${noteOnMark(path, written)}`;
    return { filePath, oldString: '', newString, replaceAll: false, message };
  }
  // The bytes are taken out here so that the spread below does not put the whole file into the
  // tool's answer.
  const { bytes, ...found } = edit;
  await writeUserFile(path, bytes);
  const tolerance = found.matchStrategy === 'exact' ? '' : `（经 ${found.matchStrategy} 容错匹配）`;
  return {
    filePath,
    replaceAll: replace_all === true,
    ...found,
    message: `已替换 ${found.replacements} 处${tolerance}`,
  };
}
