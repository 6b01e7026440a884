import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isDay } from '../../../../base/data/shared/dates';
import { msId } from '../../../../base/data/shared/ids';
import { parseJson, recordOf } from '../../../../base/data/shared/objects';
import { removeFileSync, replaceFileSync } from '../../../../base/files/main/atomic';
import { safeRead } from '../../../../base/files/main/text-file';
import { type SummaryResult, summarizeToDaily } from './daily-summary';
import type { MemoryCall } from './files';

/** What was said on a day, and no summary holds yet. */
interface Fragment {
  transcript: string;
  dateStr: string;
  /** The conversation in which it was said. */
  sessionId?: string | null;
  /** Where the agent was at work. */
  workDir?: string;
  /** How often a model's answer was of no use. */
  tries?: number;
}

const MAX_TRIES = 3;

const folderOf = (memoryDir: string): string => join(memoryDir, 'untold');

/** Those that somebody works into a summary now. */
const underWay = new Set<string>();

/** A free place for a fragment; their names stand in the order of time. */
export function fragmentPath(memoryDir: string, now: Date): string {
  const pathOf = (name: string): string => join(folderOf(memoryDir), `${name}.json`);
  return pathOf(msId('', now.getTime(), (name) => existsSync(pathOf(name))));
}

/** It stays until a summary holds it, also when the application ends. */
export function keepFragment(path: string, fragment: Fragment): void {
  mkdirSync(join(path, '..'), { recursive: true });
  replaceFileSync(path, JSON.stringify(fragment));
}

const readFragment = (path: string): Fragment => ({
  transcript: '',
  dateStr: '',
  ...(recordOf(parseJson(safeRead(path))) as Partial<Fragment>),
});

/** Of a conversation that is deleted, no summary is written any more. */
export function forgetFragments(memoryDir: string, sessionId: string): void {
  for (const path of keptFragments(memoryDir)) if (readFragment(path).sessionId === sessionId) removeFileSync(path);
}

export function keptFragments(memoryDir: string): string[] {
  const folder = folderOf(memoryDir);
  try {
    const names = readdirSync(folder).filter((name) => name.endsWith('.json'));
    return names.sort().map((name) => join(folder, name));
  } catch {
    return []; // Nothing was ever kept.
  }
}

/** Works all that is kept into the summaries of its days, the oldest first. `onResult` hears of each. */
export async function summarizeKept(
  call: MemoryCall,
  onResult: (result: SummaryResult) => void = () => {},
): Promise<void> {
  for (const path of keptFragments(call.memoryDir)) {
    if (call.signal?.aborted) return;
    if (underWay.has(path)) continue;
    underWay.add(path);
    try {
      const fragment = readFragment(path);
      const { transcript, dateStr, workDir, tries = 0 } = fragment;
      const isWanted = (): boolean => existsSync(path);
      // A day that was over long ago becomes part of the long-term text with the next others.
      const result = isDay(dateStr)
        ? await summarizeToDaily({ ...call, transcript, dateStr, workDir, isApart: tries > 0, isWanted })
        : { ok: false, skipped: true };
      const isUnanswered = !result.ok && result.status !== undefined;
      if (result.ok || result.skipped || (!isUnanswered && tries + 1 >= MAX_TRIES)) removeFileSync(path);
      // Its conversation may have been deleted meanwhile.
      else if (!isUnanswered && existsSync(path)) keepFragment(path, { ...fragment, tries: tries + 1 });
      onResult(result);
      // Nobody is there who would answer for the others.
      if (result.status === null || Number(result.status) >= 500) return;
    } finally {
      underWay.delete(path);
    }
  }
}
