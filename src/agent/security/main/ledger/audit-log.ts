/*
 * Writes security events as a chain of hashed entries into daily segments, and finds out whether
 * the files were changed. Public calls wait in one queue per folder; those that write first make
 * sure that the ledger was loaded, rebuilt if its state was unusable, and checked. `LedgerFiles`
 * holds the shared state: the head of the chain, the records of closed segments and the open
 * segment. An append takes sequence and previous hash from the head, while a check that finds a
 * break can cut the chain back to its intact part. Pruning, clearing, exporting and findings leave
 * entries of their own.
 */
import { randomUUID } from 'node:crypto';
import { basename, join } from 'node:path';
import { DAY_MS, tsToLocalDate } from '../../../../base/data/shared/dates';
import { KeyedQueue } from '../../../../base/data/shared/keyed-queue';
import { errorMessage } from '../../../../base/data/shared/objects';
import { moveFileSync, removeFileSync } from '../../../../base/files/main/atomic';
import { withAside } from '../../../../base/files/main/unfinished';
import { runJob } from '../../../../base/process/main/jobs';
import type {
  AuditBreak,
  AuditCategory,
  AuditDecision,
  AuditEntry,
  AuditSearchPage,
  AuditSearchQuery,
  AuditStats,
  AuditVerifyResult,
} from '../../../../shell/bridge/shared/types';
import { GENESIS, hashEntry, SCHEMA_VERSION } from './chain';
import { type CheckRequest, checkAudit, isTouched, type LedgerCheck, planRebuild, type RebuildPlan } from './jobs';
import { LedgerFiles } from './ledger-files';
import { lastEntry, listSegments, readEntries, segmentDay } from './segments';

/** What a writer tells about an event. */
export interface AuditFields {
  category: AuditCategory;
  /** Dotted lower-case words, such as "file.write". */
  eventType: string;
  /**
   * Left out of the stored entry when missing, so it doesn't enter the hash either.
   */
  decision?: AuditDecision;
  sessionId?: string;
  /**
   * Stored as its JSON form. A key that is given with the value undefined is stored as null;
   * without the key the entry has no detail.
   */
  detail?: unknown;
  /**
   * A random one by default. An id that is already known makes the append fail.
   */
  id?: string;
  /**
   * Its local date also chooses the segment, so it matters for more than display.
   */
  timestamp?: number;
}

export interface AuditLogOptions {
  /** The ledger lies in the folder `audit` below. */
  dir: string;
  logger?: { warn(message: string): void };
  now?: () => number;
  /**
   * Zero means the default here and for `maxTotalBytes`, whereas zero `retentionDays` is taken at
   * its word.
   */
  maxSegmentBytes?: number;
  retentionDays?: number;
  maxTotalBytes?: number;
  /** Takes secrets out of a detail before it is hashed. */
  clean?: (detail: unknown) => unknown;
  /** Runs what reads much of the ledger. */
  run?: (job: string, data: unknown) => Promise<unknown>;
}

export const DEFAULT_MAX_SEGMENT_BYTES = 2 ** 20;
export const DEFAULT_RETENTION_DAYS = 90;
export const DEFAULT_MAX_TOTAL_BYTES = 200 * 2 ** 20;
/** Characters. */
export const MAX_DETAIL_JSON_BYTES = 16_384;

/**
 * Holds for the default `run` only; a runner that is handed in sets its own limits.
 */
const JOB_MS = 5 * 60_000;

/**
 * A check of the chain gives the reasons of `AuditBreak`. The start adds one for a state that
 * didn't fit the files, with the fault from loading as `subReason`.
 */
interface Finding extends Omit<AuditBreak, 'reason'> {
  reason: AuditBreak['reason'] | 'state-mismatch';
  subReason?: string;
}

/** For all who write into one folder: whoever opens a ledger anew goes on behind what is still being written. */
const queue = new KeyedQueue();

/** The tamper-evident record of the security centre. Its operations run one after the other, in the order of the calls. */
export class AuditLog {
  private readonly files: LedgerFiles;
  /** Ids that entries of this run and of the open segment have. */
  private readonly seenIds = new Set<string>();
  /**
   * Stays false while loading or rebuilding fails, so the next writer tries again.
   */
  private initialised = false;
  /**
   * Set by `init` even if the start then fails. It tells a start that failed, which is tried
   * again, from one that nobody asked for, which is an error.
   */
  private isWanted = false;
  private readonly options: Required<AuditLogOptions>;

  constructor(options: AuditLogOptions) {
    if (typeof options.dir !== 'string') throw new Error('[AuditLog] dir 必填');
    this.options = {
      dir: options.dir,
      logger: options.logger ?? console,
      now: options.now ?? Date.now,
      maxSegmentBytes: options.maxSegmentBytes || DEFAULT_MAX_SEGMENT_BYTES,
      retentionDays: options.retentionDays ?? DEFAULT_RETENTION_DAYS,
      maxTotalBytes: options.maxTotalBytes || DEFAULT_MAX_TOTAL_BYTES,
      clean: options.clean ?? ((detail) => detail),
      run: options.run ?? ((job, data) => runJob(job, data, { timeoutMs: JOB_MS })),
    };
    const { dir, now, logger } = this.options;
    this.files = new LedgerFiles(join(dir, 'audit'), now, (message) => logger.warn(message));
  }

  private run(job: string, data: unknown): Promise<unknown> {
    return this.options.run(job, data);
  }

  /**
   * Work that already runs in the queue must not call a public method such as `append` and wait
   * for it: that call would stand behind the work that waits for it. Such work uses `appendNow`
   * and `check` instead.
   */
  private enqueue<T>(work: () => T | Promise<T>): Promise<T> {
    return queue.run(this.files.folder, work);
  }

  /** For what writes: a ledger whose files couldn't be read would take them all for left-overs. */
  private whenReady<T>(work: () => T | Promise<T>): Promise<T> {
    return this.enqueue(async () => {
      if (!this.isWanted) throw new Error('[AuditLog] 未初始化（先调用 init()）');
      // What couldn't be read at the start may be free by now.
      await this.begin();
      return work();
    });
  }

  /** Makes the ledger ready for entries; those handed in meanwhile wait. */
  init(): Promise<{ recovered: boolean; tampered: Finding | null }> {
    this.isWanted = true;
    return this.enqueue(() => this.begin());
  }

  private async begin(): Promise<{ recovered: boolean; tampered: Finding | null }> {
    // Every writer comes through here, so after the first success this has to be cheap and report
    // nothing again.
    if (this.initialised) return { recovered: false, tampered: null };
    const { files } = this;
    const fault = files.load();
    let tampered: Finding | null = null;
    if (fault) {
      // Read before the rebuild, which replaces the head that the finding is about.
      const stateSequence = files.head.sequence;
      // A single segment is planned right here; with more of them the reading goes to a job.
      const isLong = listSegments(files.folder).length > 1;
      files.rebuild(
        isLong ? ((await this.run('audit-rebuild', files.folder)) as RebuildPlan) : planRebuild(files.folder),
      );
      // A missing state is normal at the first start. It still counts as recovered, but not as
      // tampering.
      if (fault !== 'missing') tampered = { reason: 'state-mismatch', subReason: fault, sequence: stateSequence };
    }
    // Lines that can't be read come as empty places and have no id to remember.
    const open = files.current ? readEntries(files.folder, files.current) : [];
    for (const entry of open) if (entry) this.seenIds.add(entry.id);
    this.initialised = true;
    // The quick form reads closed segments again only if one looks touched, which keeps the start
    // short.
    const { brokenAt } = await this.check({ quick: true, quarantine: true });
    tampered ??= brokenAt;
    if (tampered) await this.recordTampering(tampered);
    return { recovered: fault !== null, tampered };
  }

  /** The stored entry. */
  append(fields: AuditFields): Promise<AuditEntry> {
    return this.whenReady(() => this.appendNow(fields));
  }

  /** As `append`, but a failure is only logged: it never reaches whoever reports an event. */
  async record(fields: AuditFields): Promise<AuditEntry | null> {
    try {
      return await this.append(fields);
    } catch (error) {
      this.options.logger.warn(`[AuditLog] 写入失败（fail-open）: ${errorMessage(error)}`);
      return null;
    }
  }

  /**
   * Must run within the queue: `clean` may take its time, and the head that was read before it
   * must still be the last one when the entry is written.
   */
  private async appendNow(fields: AuditFields): Promise<AuditEntry> {
    const { id = randomUUID(), timestamp = this.options.now(), category = 'security', eventType = 'unknown' } = fields;
    // Before anything is touched, so a refused entry leaves no trace.
    if (this.seenIds.has(id)) throw new Error(`[AuditLog] 重复 id 被拒: ${id}`);
    const { head } = this.files;
    const entry = {
      schemaVersion: SCHEMA_VERSION,
      id,
      timestamp,
      sequence: head.sequence + 1,
      prevHash: head.lastHash,
      category,
      eventType,
      ...(fields.decision && { decision: fields.decision }),
      ...(fields.sessionId && { sessionId: fields.sessionId }),
      ...('detail' in fields && { detail: storedDetail(await this.options.clean(fields.detail)) }),
    };
    // The hash covers all other fields, including the hash of the entry before, so a change in one
    // entry shows in the chain behind it.
    const stored: AuditEntry = { ...entry, hash: hashEntry(entry) };
    const segment = this.files.segmentFor(tsToLocalDate(timestamp), this.options.maxSegmentBytes);
    this.files.append(segment, stored);
    // Only after the write succeeded: an entry that failed can be handed in again with the same
    // id.
    this.seenIds.add(id);
    return stored;
  }

  private recordTampering({ reason, subReason, segment, sequence, quarantined }: Finding): Promise<AuditEntry> {
    // Null instead of undefined, which JSON would drop: every finding has the same keys.
    const detail = {
      reason,
      subReason: subReason ?? null,
      segment: segment ?? null,
      sequence: sequence ?? null,
      quarantined: quarantined ?? [],
    };
    return this.appendNow({ category: 'security', eventType: 'audit.tamper-detected', decision: 'error', detail });
  }

  /** Oldest first. */
  private get segments(): string[] {
    // Closed segments in the order of the chain, then the open one. The array is built anew at
    // each call.
    const { records, current } = this.files;
    return [...records.map(({ segment }) => segment), ...(current ? [current] : [])];
  }

  search(query: AuditSearchQuery = {}): Promise<AuditSearchPage> {
    // Reading skips `whenReady`, so it neither demands `init` nor repeats a failed start.
    return this.enqueue(async () => {
      // Newest first. Reversing in place is harmless, since the getter returns a fresh array.
      const request = { folder: this.files.folder, segments: this.segments.reverse(), query };
      return (await this.run('audit-search', request)) as AuditSearchPage;
    });
  }

  exportToFile(filePath: string): Promise<{ entryCount: number; filePath: string }> {
    return this.whenReady(async () => {
      // The job writes to a path aside, and the move puts the result in place only when it is
      // whole. A failed export therefore leaves an existing file as it was.
      const entryCount = await withAside(filePath, async (path) => {
        const request = { folder: this.files.folder, segments: this.segments, path };
        const count = (await this.run('audit-export', request)) as number;
        moveFileSync(path, filePath);
        return count;
      });
      const detail = { file: basename(filePath), entryCount };
      await this.appendNow({ category: 'security', eventType: 'audit.exported', decision: 'info', detail });
      return { entryCount, filePath };
    });
  }

  /** Reads the whole ledger. With `quarantine`, what is wrong is set aside, and the chain goes on before it. */
  verify({ quarantine = false } = {}): Promise<AuditVerifyResult> {
    return this.whenReady(() => this.check({ quarantine }));
  }

  private async check({ quick = false, quarantine = false }): Promise<AuditVerifyResult> {
    const { folder, records, current, head } = this.files;
    const request: CheckRequest = { folder, records, current, head, quick };
    // A full check always goes to a job. A quick one does so only when a closed segment looks
    // touched, and otherwise runs here.
    const isLong = !quick || records.some((record) => isTouched(folder, record));
    const found = isLong ? ((await this.run('audit-check', request)) as LedgerCheck) : checkAudit(request);
    // Left-overs are no finding and are just moved away; orphans count as a break even if the
    // chain itself is right.
    const { leftOvers, orphans } = this.files.strayFiles();
    if (quarantine) this.files.setAside(leftOvers);
    const { checked, brokenAt } = found;
    if (!brokenAt && orphans.length === 0) return { ok: true, checked, brokenAt: null };
    if (!quarantine) return { ok: false, checked, brokenAt, quarantined: [] };
    const quarantined = [...this.quarantine(found), ...this.files.setAside(orphans)];
    const broken: AuditBreak = { ...(brokenAt ?? { reason: 'orphan-segments' }), quarantined };
    // Comes after the cut, so the entry about the finding is chained to the last intact one.
    await this.recordTampering(broken);
    return { ok: false, checked, brokenAt: broken, quarantined };
  }

  /** Brings the ledger back to the right part of its chain. */
  private quarantine({ brokenAt, intact, accepted, end }: LedgerCheck): string[] {
    const { files } = this;
    if (!brokenAt) return [];
    // `intact` counts the right closed segments from the start. If that is all of them, the break
    // lies in the open one, which keeps its accepted part.
    if (intact === files.records.length && files.current) {
      files.keepLines(files.current, accepted);
      files.save({ head: end });
      return [];
    }
    // Taken before saving, because the getter reads what `save` replaces. With two closed
    // segments, an open one and `intact` 1, the second closed segment and the open one go.
    const aside = this.segments.slice(intact);
    files.save({ records: files.records.slice(0, intact), current: null, head: end });
    return files.setAside(aside);
  }

  /** Deletes closed segments that are too old, then the oldest ones while all together are too large. */
  prune({
    retentionDays = this.options.retentionDays,
    maxTotalBytes = this.options.maxTotalBytes,
    now = this.options.now(),
  } = {}): Promise<{ pruned: { segment: string; why: 'retention' | 'size-cap' }[]; freedBytes?: number }> {
    return this.whenReady(async () => {
      const { files } = this;
      // Whole days are compared, not hours: on 3 June with zero days, closed segments up to 2 June
      // go and those of 3 June stay.
      const firstDay = tsToLocalDate(now - retentionDays * DAY_MS);
      const sized = files.records.map((record) => ({ record, bytes: files.sizeOf(record.segment) }));
      const kept = sized.filter(({ record }) => segmentDay(record.segment) >= firstDay);
      let total = kept.reduce((sum, { bytes }) => sum + bytes, 0);
      // Takes from the front, where the oldest are. With 400, 300 and 200 bytes and a limit of
      // 550, the first goes and 500 remain. The open segment isn't in the sum.
      while (total > maxTotalBytes) total -= kept.shift()!.bytes;
      const gone = sized.filter((entry) => !kept.includes(entry));
      if (gone.length === 0) return { pruned: [] };

      // Saved before the files are deleted. An end in between leaves files that no record names;
      // the other way round, records would name segments that are gone.
      files.save({ records: kept.map(({ record }) => record) });
      for (const { record } of gone) removeFileSync(files.path(record.segment));
      const pruned = gone.map(({ record: { segment } }) => ({
        segment,
        why: segmentDay(segment) < firstDay ? ('retention' as const) : ('size-cap' as const),
      }));
      const freedBytes = gone.reduce((sum, { bytes }) => sum + bytes, 0);
      // One reason for the whole entry: age wins as soon as one segment was too old.
      const reason = pruned.some(({ why }) => why === 'retention') ? 'retention' : 'size-cap';
      const detail = { reason, retentionDays, segments: pruned.map(({ segment }) => segment), freedBytes };
      await this.appendNow({ category: 'security', eventType: 'audit.retention-pruned', decision: 'info', detail });
      return { pruned, freedBytes };
    });
  }

  /** Begins a new chain. The old segments stay under other names. */
  clear(): Promise<{ ok: true }> {
    return this.whenReady(async () => {
      const { files } = this;
      // From here no record names the old segments, so they turn up as left-overs below. If this
      // fails, nothing has been renamed yet.
      files.save({ records: [], current: null, head: GENESIS });
      files.setAside(files.strayFiles().leftOvers);
      const detail = { note: '用户在设置页清空了安全审计账本' };
      await this.appendNow({ category: 'security', eventType: 'audit.cleared', decision: 'info', detail });
      return { ok: true };
    });
  }

  getStats(): Promise<AuditStats> {
    return this.enqueue(() => {
      const { files, segments } = this;
      const last = files.current ? lastEntry(files.path(files.current)) : null;
      // The total is the last sequence, so it includes pruned entries: six entries, of which two
      // are pruned, plus the entry about it give 7, with 5 still in the files.
      return {
        totalEntries: files.head.sequence,
        segmentCount: segments.length,
        closedSegmentCount: files.records.length,
        totalBytes: segments.reduce((sum, segment) => sum + files.sizeOf(segment), 0),
        lastTimestamp: typeof last?.timestamp === 'number' ? last.timestamp : null,
      };
    });
  }
}

/**
 * Going through JSON gives the value that a later reading of the file gives, so both lead to the
 * same hash. What JSON can't express at all, such as undefined, becomes null.
 */
function storedDetail(detail: unknown): unknown {
  const text = JSON.stringify(detail) ?? 'null';
  // The limit itself still passes: 16,382 plain letters and their two quotation marks make exactly
  // 16,384. Beyond it only the length is kept.
  return text.length > MAX_DETAIL_JSON_BYTES
    ? { truncated: true, reason: 'detail-too-large', originalBytes: text.length }
    : JSON.parse(text);
}
