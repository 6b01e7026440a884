/*
 * Keeps a small text file for each job, one dated line per entry, oldest first. Appending rewrites
 * the whole file and drops lines from its front once it is too big; reading takes whole lines from
 * its end, up to a smaller limit. Both count UTF-8 bytes, and both refuse a job id that isn't fit
 * for a file name.
 */
import { join } from 'node:path';
import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { readTextFile } from '../../../base/files/main/text-file';

const MAX_ENTRY_BYTES = 2048;
const MAX_FILE_BYTES = 32_768;
const MAX_READ_BYTES = 6144;

/**
 * The id becomes a file name, so dots and slashes are out: "../x" would lead out of the folder.
 */
export const isSafeJobId = (jobId: unknown): jobId is string =>
  typeof jobId === 'string' && /^[\w-]{1,64}$/.test(jobId);

export const jobMemoryFile = (userData: string, jobId: string): string =>
  join(userData, 'cron-job-memory', `${jobId}.md`);

type JobMemoryResult = { ok: true; totalBytes: number } | { ok: false; error: string };

/** Keeps what a job has produced, so that its later runs don't produce it again. The oldest lines make room. */
export function appendJobMemory(
  userData: string,
  jobId: unknown,
  text: unknown,
  today = localDateStr(),
): JobMemoryResult {
  if (!isSafeJobId(jobId)) return { ok: false, error: '非法的任务 ID' };
  // Line breaks become spaces, because a line break is what separates entries.
  const line = typeof text === 'string' ? text.trim().replace(/\s+/g, ' ') : '';
  if (!line) return { ok: false, error: '记忆内容不能为空' };
  if (Buffer.byteLength(line) > MAX_ENTRY_BYTES)
    return { ok: false, error: `单条记忆过长（上限 ${MAX_ENTRY_BYTES} 字节），请只记录本次产出的关键摘要` };
  try {
    const path = jobMemoryFile(userData, jobId);
    const before = readTextFile(path).trimEnd();
    const lines = [...(before ? before.split('\n') : []), `- ${today} ${line}`].map((entry) => `${entry}\n`);
    let totalBytes = lines.reduce((sum, entry) => sum + Buffer.byteLength(entry), 0);
    // The new line is last and is kept even if it were the only one left.
    while (totalBytes > MAX_FILE_BYTES && lines.length > 1) totalBytes -= Buffer.byteLength(lines.shift()!);
    replaceFileSync(path, lines.join(''));
    return { ok: true, totalBytes };
  } catch (error) {
    return { ok: false, error: `记忆文件写入失败：${errorMessage(error)}` };
  }
}

/** The newest whole lines, for the prompt of the next run. "" before the first run. */
export function readJobMemory(userData: string, jobId: unknown): string {
  if (!isSafeJobId(jobId)) return '';
  const lines = readTextFile(jobMemoryFile(userData, jobId)).trimEnd().split('\n');
  let bytes = 0;
  let first = lines.length;
  while (first > 0) {
    // The 1 is for the line break that split took away.
    bytes += Buffer.byteLength(lines[first - 1]!) + 1;
    if (bytes > MAX_READ_BYTES) break;
    first--;
  }
  return lines.slice(first).join('\n');
}
