import { mkdir, readFile, stat } from 'node:fs/promises';
import { dirname, relative } from 'node:path';
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { shownText } from '../../../../base/files/main/lossless-text';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { writeUserFile } from '../../../../base/files/main/user-file';
import { decodeUserText, holdsText, rewritten, type UserText } from '../../../../base/files/main/user-text';
import type { ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { seenFiles } from '../../main/seen-files';
import { toolClass } from '../../main/tool';
import { CRITICAL_PATTERNS } from '../../shared/core-files';
import { refusalOfFormat } from '../shared/document-formats';
import { looksForeign, mixesEncodings } from '../shared/encoding';
import { backUp } from './back-up';
import { refuseFolderName } from './path-utils';
import { slashed } from './walk';

const MB = 1024 * 1024; // characters
const MAX_MB = 5;
const CHANGED = '在你上次读它之后被别人改过（可能是用户，也可能是另一个任务），没有覆盖';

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
  check: checked,
  implementation: writeWhole,
});

interface Writing {
  file_path: string;
  path: string;
  content: string;
  /** What the file holds now; null for a new one. */
  before: UserText | null;
}

async function checked(args: JsonRecord, context: ToolContext): Promise<Writing> {
  const file_path = String(args.file_path ?? '');
  const given = JSON.stringify(Object.keys(args));
  if (!file_path) throw new Error(`缺少文件路径参数。收到的参数: ${given}`);
  if ((args.content ?? null) === null) throw new Error(`缺少文件内容参数。收到的参数: ${given}`);
  const content = String(args.content);
  if (content.length > MAX_MB * MB)
    throw new Error(
      `Content too large: ${Math.round(content.length / MB)}MB exceeds ${MAX_MB}MB limit. Consider splitting into smaller files.`,
    );
  refuseFolderName(file_path);
  const path = guardedPath(context, file_path, 'write');
  const refusal = refusalOfFormat(path, content);
  if (refusal) throw new Error(refusal);
  const before = await textBefore(path, file_path);
  const news = before && (await seenFiles(context).newsIn(path));
  if (!news) return { file_path, path, content, before };
  const advice = news.isWhole ? '请把这些内容也合并进去，再写一次' : '改动较多，请先用 file_read 重新读一遍，再写';
  throw new Error(`${file_path} ${CHANGED}。${advice}。${news.text && `改动是：\n${news.text}`}`);
}

/** Throws for a file that a text would destroy. */
async function textBefore(path: string, file_path: string): Promise<UserText | null> {
  const bytes = await readFile(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
    return null;
  });
  if (!bytes) return null;
  const before = holdsText(bytes) ? decodeUserText(bytes) : null;
  if (!before)
    throw new Error(`${file_path} 不是文本文件，写进文字就打不开了，没有覆盖。请换一个文件名，或者用脚本来改它`);
  const shown = shownText(before);
  if (looksForeign(shown) || mixesEncodings(shown))
    throw new Error(`${file_path} 的文字编码认不出来，没有覆盖。请换一个文件名，或者先把它转换为 UTF-8`);
  return before;
}

async function writeWhole(args: JsonRecord, context: ToolContext): Promise<object> {
  const { file_path, path, content, before } = await checked(args, context);
  if (content.length > MB)
    console.warn(`[FileWriteTool] 警告：内容较大 (${Math.round(content.length / 1024)}KB)，可能影响性能`);
  const place = slashed(relative(resolveRealPath(context.workDir) ?? context.workDir, path));
  if (CRITICAL_PATTERNS.test(place) && !context.forceWrite)
    throw new Error(`正在覆写项目关键文件（${place}），这是高风险操作，要用户先确认。`);
  await mkdir(dirname(path), { recursive: true });
  if (before) backUp(path, context);
  await writeUserFile(path, before ? rewritten(before, content) : content);
  seenFiles(context).saw(path, content);
  const { size } = await stat(path);
  const action = before ? 'overwritten' : 'created';
  return { file_path, size, action, message: `Successfully ${action} ${file_path} (${size} bytes)` };
}
