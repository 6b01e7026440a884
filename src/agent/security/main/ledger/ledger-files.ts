import { existsSync, mkdirSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { localStamp } from '../../../../base/data/shared/dates';
import { errorMessage, isRecord, parseJson, recordsOf } from '../../../../base/data/shared/objects';
import { appendLineSync, moveFileSync, removeFileSync, replaceFileSync } from '../../../../base/files/main/atomic';
import { readIfThere, readTextFile } from '../../../../base/files/main/text-file';
import type { AuditEntry } from '../../../../shell/bridge/shared/types';
import { type ChainEnd, continues, endOf, GENESIS, isSameEnd, SCHEMA_VERSION } from './chain';
import type { RebuildPlan } from './jobs';
import {
  compareSegments,
  endOfSegment,
  isSegmentName,
  linesOf,
  listSegments,
  nextSegment,
  readEntries,
  recordOfSegment,
  type SegmentRecord,
  segmentDay,
} from './segments';

/** How the stored state disagrees with the segment files. */
type StateFault = 'state-corrupt' | 'state-no-segment' | 'state-tail-mismatch';

/**
 * The files of the ledger: segments, their manifest and the state. They are changed in an order that leaves nothing
 * wrong behind when the process ends between two steps: at most one entry is ahead of the state, or a segment is
 * closed that the state still names, or files lie about that are older than the chain.
 */
export class LedgerFiles {
  /** Closed segments, oldest first. */
  records: SegmentRecord[] = [];
  current: string | null = null;
  head: ChainEnd = GENESIS;
  /** What a failed append has left behind and couldn't remove. */
  private leftOver: (() => void) | null = null;

  constructor(
    readonly folder: string,
    private readonly now: () => number,
    private readonly warn: (message: string) => void,
  ) {}

  path(segment: string): string {
    if (!isSegmentName(segment)) throw new Error(`[AuditLog] 非法段名: ${segment}`);
    return join(this.folder, segment);
  }

  sizeOf(segment: string): number {
    return statSync(this.path(segment), { throwIfNoEntry: false })?.size ?? 0;
  }

  /** null: all is well. "missing": there is no state yet. */
  load(): StateFault | 'missing' | null {
    mkdirSync(this.folder, { recursive: true });
    const text = readIfThere(join(this.folder, 'state.json'));
    if (text === null) return 'missing';
    const state = parseJson(text);
    if (!isRecord(state)) return 'state-corrupt';
    const { sequence, lastHash, currentSegment, closedSegments } = state;
    if (typeof sequence !== 'number' || typeof lastHash !== 'string' || !Array.isArray(closedSegments)) {
      return 'state-corrupt';
    }
    this.head = sequence === 0 ? GENESIS : { sequence, lastHash };
    // A clearing may have ended before it came to the manifest.
    if (sequence === 0) this.saveManifest([]);
    this.records = this.readManifest();
    const isListed = (name: unknown): boolean => this.records.some(({ segment }) => segment === name);
    if (sequence > 0 && !closedSegments.every(isListed)) return 'state-no-segment';
    const isOpen = isSegmentName(currentSegment) && !isListed(currentSegment);
    this.current = sequence > 0 && isOpen ? currentSegment : null;
    return this.current === null ? this.findOpened() : this.matchTail(this.current);
  }

  private readManifest(): SegmentRecord[] {
    const records = linesOf(readTextFile(join(this.folder, 'segments.jsonl'))).map(parseJson);
    return recordsOf<SegmentRecord>(records).filter(({ segment }) => isSegmentName(segment));
  }

  private get closedEnd(): ChainEnd {
    const last = this.records.at(-1);
    return last ? endOfSegment(last) : GENESIS;
  }

  /** The last entry is the one that the state names, or one that was written after it. */
  private matchTail(segment: string): StateFault | null {
    this.cutTornLine(segment);
    const entries = readEntries(this.folder, segment);
    const [before, last] = [entries.at(-2), entries.at(-1)];
    if (isSameEnd(last ? endOf(last) : this.closedEnd, this.head)) return null;
    const isNext = continues(last, this.head) && (!before || isSameEnd(endOf(before), this.head));
    if (!isNext) return 'state-tail-mismatch';
    this.head = endOf(last);
    this.saveState();
    return null;
  }

  /** No segment is open, but the last entry may have opened one that the state doesn't know yet. */
  private findOpened(): StateFault | null {
    const segments = listSegments(this.folder);
    const isKnown = isSameEnd(this.closedEnd, this.head) || (this.records.length === 0 && segments.length === 0);
    if (!isKnown) return 'state-no-segment';
    const newest = segments.at(-1);
    if (!newest || this.records.some(({ segment }) => segment === newest)) return null;
    this.cutTornLine(newest);
    const entries = readEntries(this.folder, newest);
    if (entries.length === 0) removeFileSync(this.path(newest));
    if (entries.length !== 1 || !continues(entries[0], this.head)) return null;
    this.current = newest;
    this.head = endOf(entries[0]);
    this.saveState();
    return null;
  }

  /** A line that was cut off while it was written goes; one that lacks nothing but its end gets it. */
  private cutTornLine(segment: string): void {
    const lines = readTextFile(this.path(segment)).split('\n');
    const last = lines.pop();
    if (last) this.keepLines(segment, linesOf(lines.join('\n')).length + (parseJson(last) === null ? 0 : 1));
  }

  /** Takes over what was found in the segment files, and gives the names that were set aside. */
  rebuild({ records, current, accepted, end, aside }: RebuildPlan): string[] {
    if (current) this.keepLines(current, accepted);
    Object.assign(this, { records, current, head: end });
    this.saveManifest(records);
    this.saveState();
    return this.setAside(aside);
  }

  /** Cuts a segment behind its first lines. */
  keepLines(segment: string, count: number): void {
    const text = readTextFile(this.path(segment));
    const kept = linesOf(text).slice(0, count);
    const content = kept.map((line) => `${line}\n`).join('');
    if (content !== text) replaceFileSync(this.path(segment), content);
  }

  /** Gives segments other names, so that they no longer count, and gives those that were there. */
  setAside(segments: readonly string[]): string[] {
    const there = segments.filter((segment) => existsSync(this.path(segment)));
    for (const segment of there) {
      let target = `${this.path(segment)}.tampered-${localStamp(new Date(this.now())).replace(/\D/g, '')}`;
      while (existsSync(target)) target += '0';
      try {
        moveFileSync(this.path(segment), target);
      } catch (error) {
        this.warn(`[AuditLog] 隔离失败 ${segment}: ${errorMessage(error)}`);
      }
    }
    return there;
  }

  /** Segment files that are neither closed nor open: older than the chain, they are left-overs of pruning or clearing. */
  strayFiles(): { leftOvers: string[]; orphans: string[] } {
    const known = [...this.records.map(({ segment }) => segment), ...(this.current ? [this.current] : [])];
    const strays = listSegments(this.folder).filter((segment) => !known.includes(segment));
    const isOlder = (segment: string): boolean => known[0] === undefined || compareSegments(segment, known[0]) < 0;
    return { leftOvers: strays.filter(isOlder), orphans: strays.filter((segment) => !isOlder(segment)) };
  }

  /** The segment for an entry of that day. Closes the open one when it is full or of an earlier day. */
  segmentFor(entryDay: string, maxBytes: number): string {
    const { current } = this;
    // The order of the names is that of the chain, also when the clock was set back or pruning has left numbers free.
    const day = [entryDay, segmentDay(current ?? this.records.at(-1)?.segment ?? '')].sort().at(-1)!;
    if (current && segmentDay(current) === day && this.sizeOf(current) < maxBytes) return current;
    this.close();
    return nextSegment(day, [...this.records.map(({ segment }) => segment), ...listSegments(this.folder)]);
  }

  private close(): void {
    if (!this.current) return;
    const record = recordOfSegment(this.current, readTextFile(this.path(this.current)));
    const records = record
      ? [...this.records, { ...record, closedAt: localStamp(new Date(this.now())) }]
      : this.records;
    this.saveManifest(records);
    if (!record) removeFileSync(this.path(this.current));
    this.records = records;
    this.current = null;
  }

  /** Writes an entry behind the others. When that fails, nothing of it stays. */
  append(segment: string, entry: AuditEntry): void {
    this.leftOver?.();
    const path = this.path(segment);
    const size = this.sizeOf(segment);
    const before = { current: this.current, head: this.head };
    try {
      appendLineSync(path, JSON.stringify(entry));
      Object.assign(this, { current: segment, head: endOf(entry) });
      this.saveState();
    } catch (error) {
      Object.assign(this, before);
      this.leftOver = () => {
        if (size > 0) truncateSync(path, size);
        else removeFileSync(path);
        this.leftOver = null;
      };
      this.leftOver();
      throw error;
    }
  }

  /** For fewer segments than before: the state never names one that the manifest lacks. What isn't written doesn't count. */
  save(next: Partial<Pick<LedgerFiles, 'records' | 'current' | 'head'>>): void {
    const { records, current, head } = this;
    Object.assign(this, next);
    try {
      this.saveState();
      this.saveManifest(this.records);
    } catch (error) {
      Object.assign(this, { records, current, head });
      throw error;
    }
  }

  private saveManifest(records: readonly SegmentRecord[]): void {
    replaceFileSync(
      join(this.folder, 'segments.jsonl'),
      records.map((record) => `${JSON.stringify(record)}\n`).join(''),
    );
  }

  /** Written with every entry, so it doesn't wait for the disk. */
  private saveState(): void {
    const state = {
      schemaVersion: SCHEMA_VERSION,
      sequence: this.head.sequence,
      lastHash: this.head.lastHash,
      currentSegment: this.current,
      closedSegments: this.records.map(({ segment }) => segment),
      updatedAt: localStamp(new Date(this.now())),
    };
    const path = join(this.folder, 'state.json');
    writeFileSync(`${path}.tmp`, JSON.stringify(state, null, 2));
    moveFileSync(`${path}.tmp`, path);
  }
}
