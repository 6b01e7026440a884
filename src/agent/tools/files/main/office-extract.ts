import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { errorMessage } from '../../../../base/data/shared/objects';
import { JobEnded, runJob } from '../../../../base/process/main/jobs';
import type { TextPart } from '../shared/text-part';

export const SUPPORTED_EXTS: ReadonlySet<string> = new Set(['.docx', '.xlsx', '.pdf']);
/** A document unfolds in a process of its own: a small file can hold any amount. */
const LIMITS = { timeoutMs: 30_000, maxMemoryMb: 512 };

interface ExtractedText extends TextPart {
  /** There is more behind this part. */
  truncated: boolean;
  /** Of the file. */
  bytes: number;
  format: string;
}

/** Nothing is wrong with it but its size. */
export class TooLargeDocument extends Error {
  constructor(reason: string) {
    super(`[OfficeExtract] 文件太大: ${reason}`);
  }
}

export const isSupported = (extension = ''): boolean => SUPPORTED_EXTS.has(extension.toLowerCase());

/** The text of an office document, one part of a long one. The extension may come from the name of a link to it. */
export async function extract(
  filePath: string,
  extension = extname(filePath),
  signal?: AbortSignal,
  part = 1,
): Promise<ExtractedText> {
  const fail = (reason: string): never => {
    throw new Error(`[OfficeExtract] ${reason}`);
  };
  const kind = extension.toLowerCase();
  if (!isSupported(kind)) fail(`不支持的格式: ${kind}`);
  const stats = await stat(filePath).catch(() => fail(`文件不存在: ${filePath}`));
  if (!stats.isFile()) fail(`不是文件: ${filePath}`);
  if (stats.size === 0) fail(`文件为空: ${filePath}`);
  const format = kind.slice(1);
  const text = await runJob('office-text', { path: filePath, format, part }, { ...LIMITS, signal }).catch((error) => {
    if (error instanceof JobEnded && error.reason !== 'crash') throw new TooLargeDocument(error.message);
    return fail(`解析失败: ${errorMessage(error)}`);
  });
  if (text === null) throw new TooLargeDocument('解压后超过 200MB，没有打开');
  const found = text as TextPart;
  return { ...found, truncated: found.part < found.parts, bytes: stats.size, format };
}
