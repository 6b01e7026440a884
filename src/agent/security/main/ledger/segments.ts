import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord, parseJson } from '../../../../base/data/shared/objects';
import { compareText } from '../../../../base/data/shared/text';
import { readTextFile } from '../../../../base/files/main/text-file';
import type { AuditEntry } from '../../../../shell/bridge/shared/types';
import { type ChainEnd, sha256hex } from './chain';

/** What is kept of a closed segment, one line of the manifest. */
export interface SegmentRecord {
  segment: string;
  entryCount: number;
  firstSequence: number;
  lastSequence: number;
  firstHash: string;
  lastHash: string;
  fileSha256: string;
  /** Local date and time; missing after a rebuild. */
  closedAt?: string;
}

const SEGMENT_RE = /^audit-(\d{4}-\d{2}-\d{2})(?:-(\d+))?\.jsonl$/;

export const isSegmentName = (name: unknown): name is string => typeof name === 'string' && SEGMENT_RE.test(name);

export const segmentDay = (name: string): string => SEGMENT_RE.exec(name)?.[1] ?? '';

const segmentCount = (name: string): number => Number(SEGMENT_RE.exec(name)?.[2] ?? 1);

/** By day, then by number: "-10" follows "-9". */
export function compareSegments(one: string, other: string): number {
  return compareText(segmentDay(one), segmentDay(other)) || segmentCount(one) - segmentCount(other);
}

/** The name that follows those of a day. */
export function nextSegment(day: string, names: readonly string[]): string {
  const counts = names.filter((name) => segmentDay(name) === day).map(segmentCount);
  return counts.length === 0 ? `audit-${day}.jsonl` : `audit-${day}-${Math.max(...counts) + 1}.jsonl`;
}

export function listSegments(folder: string): string[] {
  return readdirSync(folder).filter(isSegmentName).sort(compareSegments);
}

export const linesOf = (text: string): string[] => text.split('\n').filter((line) => line.trim() !== '');

/** null in the place of a damaged line. */
export function entriesOf(text: string): (AuditEntry | null)[] {
  return linesOf(text).map((line) => {
    const entry = parseJson(line);
    return isRecord(entry) ? (entry as unknown as AuditEntry) : null;
  });
}

export const readEntries = (folder: string, segment: string): (AuditEntry | null)[] =>
  entriesOf(readTextFile(join(folder, segment)));

export function lastEntry(path: string): AuditEntry | null {
  const text = readTextFile(path).trimEnd();
  return entriesOf(text.slice(text.lastIndexOf('\n') + 1))[0] ?? null;
}

export function recordOfSegment(segment: string, text: string): SegmentRecord | null {
  const entries = entriesOf(text);
  const [first, last] = [entries.find(Boolean), entries.findLast(Boolean)];
  if (!first || !last) return null;
  return {
    segment,
    entryCount: entries.length,
    firstSequence: first.sequence,
    lastSequence: last.sequence,
    firstHash: first.hash,
    lastHash: last.hash,
    fileSha256: sha256hex(text),
  };
}

export const endOfSegment = ({ lastSequence, lastHash }: SegmentRecord): ChainEnd => ({
  sequence: lastSequence,
  lastHash,
});
