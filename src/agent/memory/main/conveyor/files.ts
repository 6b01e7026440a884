import { createHash } from 'node:crypto';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { KeyedQueue } from '../../../../base/data/shared/keyed-queue';
import { cutText } from '../../../../base/data/shared/text';
import { readTextFile } from '../../../../base/files/main/text-file';
import type { UtilityConfig } from '../../../../chat/models/main/utility-model';
import { withoutThoughts } from '../../../../chat/models/shared/thought-filter';

const DAILY_FILE_RE = /^(\d{4}-\d{2}-\d{2})\.md$/;

/** What the memory's work with a model needs. */
export interface MemoryCall {
  /** The memory folder of the user-data folder. */
  memoryDir: string;
  apiConfig: UtilityConfig;
  fetch: typeof fetch;
  signal?: AbortSignal;
}

/** What a day or the long-term text is made of waits for a model: one piece of work after the other for each folder. */
export const memoryQueue = new KeyedQueue();

export const getPaths = (memoryDir: string) => ({
  daily: join(memoryDir, 'daily'),
  longterm: join(memoryDir, 'longterm.md'),
  pinned: join(memoryDir, 'pinned.md'),
  memory: join(memoryDir, 'memory.md'),
});

export interface DailyEntry {
  date: string;
  filePath: string;
}

/** The days that have a summary, oldest first. */
export function listDailyEntries(memoryDir: string): DailyEntry[] {
  const { daily } = getPaths(memoryDir);
  let names: string[] = [];
  try {
    names = readdirSync(daily);
  } catch {
    // Nothing is kept yet.
  }
  return names
    .filter((name) => DAILY_FILE_RE.test(name))
    .sort()
    .map((name) => ({ date: name.slice(0, -'.md'.length), filePath: join(daily, name) }));
}

/** A day's summary without the day above it. */
export function readDailyBody(path: string, read = readTextFile): string {
  return read(path)
    .replace(/^## \d{4}-\d{2}-\d{2}[^\S\n]*[\r\n]*/, '')
    .trim();
}

/** What a model wrote, without its thoughts and a title that nobody asked for. */
export function normalizeLLMBody(text: string, maxChars: number): string {
  const said = withoutThoughts(text).trimStart();
  return cutText(said.replace(/^#{1,6}[^\n]*[\r\n]*/, '').trim(), maxChars);
}

/** Whoever remembers a project has to find it again. */
export const placeOf = (workDir: string | null | undefined): string =>
  workDir ? `（当时的文件夹：${workDir}）\n` : '';

export const computeFingerprint = (text: string): string => createHash('md5').update(text).digest('hex');
