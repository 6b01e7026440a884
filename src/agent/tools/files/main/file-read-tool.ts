/*
 * Reads one file for the model, whole or in parts. `readDocument` guards the path and checks kind
 * and size, then takes one of two ways: supported document formats go through `readOffice`, while
 * other files are decoded by `readFileText` as the `file-text` job. Texts are also recorded in
 * `seenFiles`, whole and by part.
 */
import { readFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';
import { shownText } from '../../../../base/files/main/lossless-text';
import { decodeUserText, holdsText } from '../../../../base/files/main/user-text';
import type { ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { MAX_RESULT } from '../../main/result-text';
import { seenFiles } from '../../main/seen-files';
import { toolClass } from '../../main/tool';
import { looksForeign, mixesEncodings } from '../shared/encoding';
import { partOf, type TextPart } from '../shared/text-part';
import { extract, isSupported, TooLargeDocument } from './office-extract';

const MB = 1024 * 1024;
const MAX_BYTES = 10 * MB;
const PROBE_BYTES = 512;
/**
 * The notes begin with a space because they are appended directly to the message.
 */
const KEPT = ' ⚠️ 此文件是非 UTF-8 编码，内容已正常读出；用文件工具修改时会保持原来的编码';
const NO_TEXT = ' ⚠️ 里面没有文字。它不一定是空的：扫描件和图片里的字读不出来';
const FOREIGN =
  ' ⚠️ 此文件可能是非 UTF-8 编码（如 GBK），内容为乱码，**编辑写回会永久破坏原始内容**，请建议用户先转换为 UTF-8';

export const FileReadTool = toolClass({
  name: 'file_read',
  description: 'Read the contents of a file in the workspace. Supports plain text files, .docx, .xlsx, and .pdf.',
  inputSchema: {
    type: 'object',
    properties: {
      file_path: {
        type: 'string',
        description: 'File path relative to the workspace root, e.g. src/index.html or report.pdf',
      },
      part: {
        type: 'integer',
        description: 'Long files come in parts: the number of the part to read, counted from 1 (the default)',
      },
    },
    required: ['file_path'],
  },
  implementation: ({ file_path, part }, context) => readDocument(file_path, part ?? null, context),
});

/**
 * A null `part` means that the model did not ask for one, which decides below whether a short text
 * comes back without part numbers.
 */
async function readDocument(file_path: string, part: number | null, context: ToolContext): Promise<object> {
  const path = guardedPath(context, file_path, 'read');
  // A missing file gets a message with the path as the model wrote it; other failures are passed
  // on unchanged.
  const stats = await stat(path).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ENOENT' ? new Error(`File not found: ${file_path}`) : error;
  });
  const { size } = stats;
  if (!stats.isFile()) throw new Error(`Not a file: ${file_path}`);
  // Exactly 10 MB is still read. One byte more is refused, though the rounded message then says
  // 10MB as well.
  if (size > MAX_BYTES)
    throw new Error(
      `File too large: ${Math.round(size / MB)}MB exceeds 10MB limit. Consider using file_search or grep to find specific content.`,
    );
  if (size > MB) console.warn(`[FileReadTool] 警告：文件较大 (${Math.round(size / 1024)}KB)，读取可能较慢`);
  // This has to come before the text job, which would refuse a document whose bytes do not pass
  // for text.
  if (isSupported(extname(file_path))) return readOffice(file_path, path, part ?? 1, context);

  const text = await readBeside<FileText | null>('file-text', path, context);
  if (!text) throw new Error(`二进制文件: ${file_path} 不能作为文本读取。请用 file_stat 查看文件元信息`);
  const { content, note } = text;
  // The whole text is recorded even if the answer below carries just one part of it; `sawPart`
  // then tells which part that was.
  seenFiles(context).saw(path, content, stats);
  const message = `Successfully read ${file_path} (${size} bytes)${note}`;
  // Asking for part 1 explicitly goes through `partOf` even when the text is short.
  if (part === null && !isTooLong(content)) return { file_path, content, size, message };
  const found = partOf(content, part ?? 1);
  seenFiles(context).sawPart(path, found.part, found.parts);
  return { file_path, ...found, size, message: message + moreParts(found) };
}

/** The model would read it without its middle. */
const isTooLong = (content: string): boolean =>
  content.length > MAX_RESULT || JSON.stringify(content).length > MAX_RESULT;

interface FileText {
  content: string;
  /** On its encoding, or "". */
  note: string;
}

/** A job. null for a binary file. */
export function readFileText(path: string): FileText | null {
  const bytes = readFileSync(path);
  if (!holdsText(bytes, PROBE_BYTES)) return null;
  const decoded = decodeUserText(bytes);
  // Bytes that cannot be decoded are read as UTF-8 all the same, with replacement characters where
  // they do not fit.
  const content = decoded ? shownText(decoded) : bytes.toString('utf8');
  // Here the encoding was recognised, so the content is readable and needs no warning about
  // garbled text.
  if (decoded && decoded.encoding !== 'utf-8') return { content, note: KEPT };
  return { content, note: looksForeign(content) || mixesEncodings(content) ? FOREIGN : '' };
}

/**
 * Part 1 of 3 tells the model to ask for part 2; the last part adds nothing.
 */
const moreParts = ({ part, parts }: TextPart): string =>
  part < parts ? ` ⚠️ 这是第 ${part} 部分，共 ${parts} 部分；用 part: ${part + 1} 接着读` : '';

async function readOffice(
  file_path: string,
  path: string,
  part: number,
  { abortSignal }: ToolContext,
): Promise<object> {
  const document = await extract(path, extname(file_path), abortSignal, part).catch((error) => {
    // A document that is too large can be split by the user, while other failures point to the
    // file itself.
    const advice =
      error instanceof TooLargeDocument ? '可以先把需要的部分另存成小一些的文件' : '文件可能已损坏或格式不受支持';
    throw new Error(`无法解析 ${file_path}：${errorMessage(error)}。${advice}`);
  });
  const { content, truncated, bytes, format, parts } = document;
  const note = content ? moreParts(document) : NO_TEXT;
  const message = `成功读取 ${file_path}（${format.toUpperCase()}，${bytes} 字节）${note}`;
  // A document in a single part leaves both fields out, since spreading false adds nothing.
  return { file_path, content, size: bytes, format, truncated, ...(parts > 1 && { part, parts }), message };
}
