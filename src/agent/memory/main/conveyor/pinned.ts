import { replaceFileSync } from '../../../../base/files/main/atomic';
import { readTextFile } from '../../../../base/files/main/text-file';
import { getPaths } from './files';

const MAX_PIN_CHARS = 200;
export const MAX_PINNED_LINES = 50;
const MAX_CANDIDATES = 20;

export const normalizePinText = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** Texts that differ only in blanks tell the same. */
const pinDedupKey = (text: string): string => normalizePinText(text).replace(/\s/g, '');

export function readPinnedLines(memoryDir: string): string[] {
  return readTextFile(getPaths(memoryDir).pinned)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line.startsWith('- '))
    .map((line) => line.slice(2).trim())
    .filter(Boolean);
}

function writePinnedLines(memoryDir: string, lines: readonly string[]): void {
  replaceFileSync(getPaths(memoryDir).pinned, lines.map((line) => `- ${line}\n`).join(''));
}

type PinResult =
  { ok: true; total: number } | { ok: false; total?: number; duplicate?: true; full?: true; error?: string };

/** Keeps a fact for good. */
export function addPinned(memoryDir: string, content: string): PinResult {
  const text = normalizePinText(content);
  if (!text) return { ok: false, error: '内容为空' };
  if (text.length > MAX_PIN_CHARS) {
    const error = `这条有 ${text.length} 字，没有记下：一条永久记忆最多 ${MAX_PIN_CHARS} 字，请写短一些，或者分成几条`;
    return { ok: false, error };
  }
  const lines = readPinnedLines(memoryDir);
  const total = lines.length;
  if (lines.some((line) => pinDedupKey(line) === pinDedupKey(text))) return { ok: false, duplicate: true, total };
  if (total >= MAX_PINNED_LINES) return { ok: false, full: true, total };
  writePinnedLines(memoryDir, [...lines, text]);
  return { ok: true, total: total + 1 };
}

/** Forgets every fact that holds the words, or that the words hold. */
export function removePinned(
  memoryDir: string,
  query: string,
): { removed: number; remaining: number; candidates?: string[] } {
  const wanted = normalizePinText(query);
  const lines = readPinnedLines(memoryDir);
  const rest = lines.filter((line) => {
    const text = normalizePinText(line);
    return !wanted || !(text.includes(wanted) || wanted.includes(text));
  });
  const removed = lines.length - rest.length;
  if (removed === 0) return { removed, remaining: lines.length, candidates: lines.slice(0, MAX_CANDIDATES) };
  writePinnedLines(memoryDir, rest);
  return { removed, remaining: rest.length };
}
