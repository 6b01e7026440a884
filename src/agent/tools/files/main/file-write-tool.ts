/*
 * Writes a whole file, new or in place of an old one. One function examines the arguments and gets
 * the bytes for a file that exists; it serves as the tool's check and runs again at the start of
 * the write, so the write goes by the file as it is then. After that come the question about core
 * files, the folders, the backup, the write itself and the record of what was written, in this
 * order.
 */
import { mkdir, stat } from 'node:fs/promises';
import { dirname, relative } from 'node:path';
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { writeUserFile } from '../../../../base/files/main/user-file';
import { CRITICAL_PATTERNS } from '../../../security/shared/core-files';
import type { Admitted, ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { seenFiles } from '../../main/seen-files';
import { toolClass } from '../../main/tool';
import { refusalOfFormat } from '../shared/document-formats';
import { backUp } from './back-up';
import { newText, noteOnMark } from './new-text';
import { refuseFolderName } from './path-utils';
import { slashed } from './walk';

const MB = 1024 * 1024; // characters
const MAX_MB = 5;

export const FileWriteTool = toolClass({
  name: 'file_write',
  description:
    'Write or create a file in the workspace. Automatically creates parent directories if needed. Overwrites if file exists.',
  inputSchema: {
    type: 'object',
    properties: {
      file_path: { type: 'string', description: 'File path relative to the workspace root, e.g. src/main.js' },
      content: { type: 'string', description: 'Full file content to write' },
    },
    required: [],
  },
  check: writingOf,
  implementation: writeWhole,
});

interface Writing {
  file_path: string;
  path: string;
  content: string;
  /** What a file that is there will hold; null for a new one. */
  bytes: Uint8Array | null;
}

async function writingOf(args: JsonRecord, context: ToolContext): Promise<Writing> {
  const file_path = String(args.file_path ?? '');
  const given = JSON.stringify(Object.keys(args));
  if (!file_path) throw new Error(`缺少文件路径参数。收到的参数: ${given}`);
  // Missing and null are refused alike, while an empty string passes and makes an empty file.
  if ((args.content ?? null) === null) throw new Error(`缺少文件内容参数。收到的参数: ${given}`);
  const content = String(args.content);
  // Length counts UTF-16 units, so Chinese text at the limit takes about three times as many bytes
  // in UTF-8.
  if (content.length > MAX_MB * MB)
    throw new Error(
      `Content too large: ${Math.round(content.length / MB)}MB exceeds ${MAX_MB}MB limit. Consider splitting into smaller files.`,
    );
  refuseFolderName(file_path);
  const path = guardedPath(context, file_path, 'write');
  const refusal = refusalOfFormat(path, content);
  if (refusal) throw new Error(refusal);
  // Null stands for a new file, and the write takes its course from that: no backup, bytes made
  // from the text, created instead of overwritten.
  const bytes = await readBeside<Uint8Array | null>('file-rewrite', { path, file: file_path, content }, context);
  const news = bytes && (await seenFiles(context).refusalToReplace(path, file_path));
  if (news) throw new Error(news);
  return { file_path, path, content, bytes };
}

async function writeWhole(args: JsonRecord, context: ToolContext, { forceWrite }: Admitted): Promise<object> {
  const { file_path, path, content, bytes } = await writingOf(args, context);
  if (content.length > MB)
    console.warn(`[FileWriteTool] 警告：内容较大 (${Math.round(content.length / 1024)}KB)，可能影响性能`);
  // Measured from a link to the work folder, a resolved path would begin with .. and not name its
  // place in the project.
  const place = slashed(relative(resolveRealPath(context.workDir) ?? context.workDir, path));
  if (CRITICAL_PATTERNS.test(place) && !forceWrite)
    throw new Error(`正在覆写项目关键文件（${place}），这是高风险操作，要用户先确认。`);
  await mkdir(dirname(path), { recursive: true });
  // Must come before the write, or the backup would hold the new text.
  if (bytes) backUp(path, context);
  const written = bytes ?? Buffer.from(newText(path, content));
  await writeUserFile(path, written);
  seenFiles(context).wrote(path, content);
  // Taken from the disk, since a mark, CR LF or another encoding makes the file differ in size
  // from the text.
  const { size } = await stat(path);
  const action = bytes ? 'overwritten' : 'created';
  return {
    file_path,
    size,
    action,
    message: `Successfully ${action} ${file_path} (${size} bytes)${noteOnMark(path, written)}`,
  };
}
