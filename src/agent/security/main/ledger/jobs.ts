import { closeSync, openSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { localStamp } from '../../../../base/data/shared/dates';
import { clamp } from '../../../../base/data/shared/numbers';
import { readIfThere, readTextFile } from '../../../../base/files/main/text-file';
import type { AuditBreak, AuditEntry, AuditSearchPage, AuditSearchQuery } from '../../../../shell/bridge/shared/types';
import { type ChainEnd, GENESIS, isSameEnd, SCHEMA_VERSION, sha256hex, walkEntries } from './chain';
import {
  endOfSegment,
  entriesOf,
  linesOf,
  listSegments,
  readEntries,
  recordOfSegment,
  type SegmentRecord,
} from './segments';

// A ledger can hold 200 MB. What reads much of it runs beside the main process, and changes nothing there.

interface SearchRequest {
  folder: string;
  /** Newest first. */
  segments: string[];
  query: AuditSearchQuery;
}

export function searchAudit({ folder, segments, query }: SearchRequest): AuditSearchPage {
  const limit = clamp(query.limit || 100, 1, 1000);
  const before = Number.parseInt(
    String(query.cursor ?? '')
      .split(':')
      .at(-1)!,
    10,
  );
  const keyword = String(query.keyword ?? '').toLowerCase();
  // Paths of Windows and quotes stand escaped there.
  const asStored = JSON.stringify(keyword).slice(1, -1);
  const matches = (entry: AuditEntry): boolean =>
    !(entry.sequence >= before) &&
    (!query.category || entry.category === query.category) &&
    (!query.decision || entry.decision === query.decision) &&
    (!query.eventType || entry.eventType === query.eventType) &&
    (!keyword || [keyword, asStored].some((text) => textOf(entry).includes(text)));
  const entries: AuditSearchPage['entries'] = [];
  for (const segment of segments) {
    for (const entry of readEntries(folder, segment).reverse()) {
      if (!entry || !matches(entry)) continue;
      entries.push({ ...entry, _segment: segment });
      if (entries.length === limit) return { entries, nextCursor: `${segment}:${entry.sequence}` };
    }
  }
  return { entries, nextCursor: null };
}

function textOf({ eventType, sessionId = '', detail = {}, id }: AuditEntry): string {
  return `${eventType} ${sessionId} ${JSON.stringify(detail)} ${id}`.toLowerCase();
}

/** Writes all entries into a new file, oldest first, and counts them. */
export function exportAudit({ folder, segments, path }: { folder: string; segments: string[]; path: string }): number {
  const readable = (segment: string): AuditEntry[] => readEntries(folder, segment).filter((entry) => entry !== null);
  const entryCount = segments.reduce((sum, segment) => sum + readable(segment).length, 0);
  const head = { schemaVersion: SCHEMA_VERSION, exportedAt: localStamp(), entryCount };
  const file = openSync(path, 'w');
  try {
    // All in one text could be longer than a text may be.
    writeSync(file, `${JSON.stringify(head, null, 2).slice(0, -2)},\n  "entries": [`);
    let separator = '\n';
    for (const entries of segments.map(readable)) {
      const texts = entries.map((entry) => JSON.stringify(entry, null, 2).replace(/^/gm, '    '));
      if (texts.length > 0) writeSync(file, separator + texts.join(',\n'));
      if (texts.length > 0) separator = ',\n';
    }
    writeSync(file, '\n  ]\n}\n');
  } finally {
    closeSync(file);
  }
  return entryCount;
}

export interface CheckRequest {
  folder: string;
  /** Closed segments, oldest first. */
  records: SegmentRecord[];
  current: string | null;
  /** Where the chain ends by what is kept of it. */
  head: ChainEnd;
  /** Reads closed segments only when their files are newer than their closing. */
  quick?: boolean;
}

export interface LedgerCheck {
  /** Entries that were found right. */
  checked: number;
  brokenAt: AuditBreak | null;
  /** How many closed segments are right, from the oldest on. */
  intact: number;
  /** How many lines of the current segment belong to the chain. */
  accepted: number;
  /** Where the right part of the chain ends. */
  end: ChainEnd;
}

export function checkAudit({ folder, records, current, head, quick = false }: CheckRequest): LedgerCheck {
  const result: LedgerCheck = { checked: 0, brokenAt: null, intact: 0, accepted: 0, end: GENESIS };
  for (const record of records) {
    result.brokenAt = quick && !isTouched(folder, record) ? null : checkSegment(folder, record, result.end);
    if (result.brokenAt) return result;
    result.end = endOfSegment(record);
    result.checked += record.entryCount;
    result.intact++;
  }
  return current === null ? result : checkCurrent({ folder, current, head }, result);
}

/** Whether a closed segment's file was changed after its closing, or is missing. */
export function isTouched(folder: string, { segment, closedAt = '' }: SegmentRecord): boolean {
  const changed = statSync(join(folder, segment), { throwIfNoEntry: false })?.mtimeMs;
  // The stamp leaves out the milliseconds.
  return changed === undefined || !(changed < Date.parse(closedAt) + 1000);
}

/** What is wrong with a closed segment, or null. */
function checkSegment(folder: string, record: SegmentRecord, start: ChainEnd): AuditBreak | null {
  const { segment, entryCount: expected } = record;
  const text = readIfThere(join(folder, segment));
  if (text === null) return { reason: 'segment-missing', segment };
  if (sha256hex(text) !== record.fileSha256) return { reason: 'file-hash-mismatch', segment };
  const entries = entriesOf(text);
  if (entries.length !== expected) {
    return { reason: 'entry-count-mismatch', segment, expected, actual: entries.length };
  }
  const { accepted } = walkEntries(entries, start);
  return accepted === expected ? null : chainBreak('chain-broken', segment, entries, accepted);
}

function checkCurrent(
  { folder, current, head }: { folder: string; current: string; head: ChainEnd },
  before: LedgerCheck,
): LedgerCheck {
  const entries = readEntries(folder, current);
  const { accepted, end } = walkEntries(entries, before.end);
  const result = { ...before, accepted, end, checked: before.checked + accepted };
  if (accepted < entries.length) {
    const reason = accepted === 0 ? 'chain-broken-at-head' : 'chain-broken';
    return { ...result, brokenAt: chainBreak(reason, current, entries, accepted) };
  }
  if (isSameEnd(end, head)) return result;
  const brokenAt: AuditBreak = {
    reason: 'tail-mismatch',
    segment: current,
    walkedSequence: end.sequence,
    stateSequence: head.sequence,
  };
  return { ...result, brokenAt };
}

function chainBreak(
  reason: AuditBreak['reason'],
  segment: string,
  entries: readonly (AuditEntry | null)[],
  accepted: number,
): AuditBreak {
  return { reason, segment, sequence: entries[accepted]?.sequence, line: accepted + 1 };
}

export interface RebuildPlan {
  /** Closed segments, oldest first. */
  records: SegmentRecord[];
  current: string | null;
  /** How many lines of the current segment belong to the chain. */
  accepted: number;
  end: ChainEnd;
  /** Segments that don't belong to the chain. */
  aside: string[];
}

/** Finds the chain in the segment files alone. */
export function planRebuild(folder: string): RebuildPlan {
  const segments = listSegments(folder);
  const plan: RebuildPlan = { records: [], current: null, accepted: 0, end: GENESIS, aside: [] };
  for (const [at, segment] of segments.entries()) {
    const text = readTextFile(join(folder, segment));
    const { accepted, end } = walkEntries(entriesOf(text), plan.end);
    if (accepted === 0) {
      plan.aside.push(segment);
      continue;
    }
    plan.end = end;
    if (accepted < linesOf(text).length) {
      return { ...plan, current: segment, accepted, aside: [...plan.aside, ...segments.slice(at + 1)] };
    }
    plan.records.push(recordOfSegment(segment, text)!);
  }
  // The last one stays open for what comes next.
  const last = plan.records.pop();
  return { ...plan, current: last?.segment ?? null, accepted: last?.entryCount ?? 0 };
}
