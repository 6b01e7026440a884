import { rest } from '../../../base/process/main/rest';
import { apply, type Change } from '../shared/changes';
import { keyInfo, partsOfKey } from '../shared/keys';
import type { PageSave, StoreUpdate } from '../shared/updates';
import type { DiskValues } from './disk-values';
import type { StoredValue } from './stored-value';

/** Saves within this time become one write. */
const COALESCE_MS = 150;
/** Whoever saves without a pause must not keep a batch from being written. */
const MOST_AHEAD = 5;

interface Waiting {
  save: PageSave;
  resolve(answer: { ok: true }): void;
  reject(error: unknown): void;
}

/** Saves that reach the disk together, or not at all. */
interface Batch {
  /** In the order in which they are written. */
  keys: readonly string[];
  saves: Waiting[];
  /** Each key's value on the disk when the first of them came, and with all of them. */
  values: Map<string, { before: StoredValue; after: StoredValue }>;
  timer: NodeJS.Timeout;
}

type UpdatedValues = StoreUpdate['values'];

/** What pages have saved and the disk doesn't have yet. */
export class PageSaves {
  private readonly batches = new Map<string, Batch>();
  /** Of each page and key the last save that failed, with the reason. */
  private readonly failures = new Map<string, { save: number; error: unknown }>();

  constructor(
    private readonly disk: DiskValues,
    private readonly onWritten: (values: UpdatedValues) => void,
  ) {}

  /** The newest value of a key, with the saves that still wait. */
  newest(key: string): StoredValue {
    return this.batches.get(key)?.values.get(key)?.after ?? this.disk.get(key);
  }

  /** Settles once the save is on the disk. */
  add(save: PageSave): Promise<{ ok: true }> {
    return new Promise((resolve, reject) => {
      try {
        const batch = this.join(save);
        batch.saves.push({ save, resolve, reject });
      } catch (error) {
        this.rememberFailure(save, error);
        reject(error);
      }
    });
  }

  /** Writes what waits under a key, and what was saved together with it. */
  settle(key: string): void {
    const batch = this.batches.get(key);
    if (batch) this.write(batch);
  }

  settleAll(): void {
    for (const batch of new Set(this.batches.values())) this.write(batch);
  }

  private join(save: PageSave): Batch {
    const keys = save.changes.map(({ key }) => key);
    const open = this.batchFor(keys);
    for (const { key, knownFailure } of save.changes) {
      if (keyInfo(key).writer === 'locked') throw new Error('该数据由应用主进程管理');
      const failure = this.failures.get(`${save.page} ${key}`);
      if (failure && failure.save > knownFailure) throw failure.error;
    }
    const values = save.changes.map(({ key, change }) => {
      const before = open?.values.get(key)?.before ?? this.disk.get(key);
      const after = withChange(this.newest(key), change);
      return [key, { before, after }] as const;
    });
    const batch = open ?? this.open(keys);
    for (const [key, value] of values) batch.values.set(key, value);
    return batch;
  }

  /** The batch that takes a save of these keys, if one is open. Others that hold any of them are written first. */
  private batchFor(keys: readonly string[]): Batch | undefined {
    const open = new Set(keys.map((key) => this.batches.get(key)));
    const [batch] = open;
    if (open.size === 1 && (!batch || isInOrderOf(batch.keys, keys))) return batch;
    for (const other of open) if (other) this.write(other);
    return undefined;
  }

  private open(keys: readonly string[]): Batch {
    const batch: Batch = {
      keys,
      saves: [],
      values: new Map(),
      timer: setTimeout(() => void this.writeInTime(batch), COALESCE_MS),
    };
    for (const key of keys) this.batches.set(key, batch);
    return batch;
  }

  /** Brings long values to the disk first, so that the process need not stand still while the batch is written. */
  private async writeInTime(batch: Batch): Promise<void> {
    const ahead: StoredValue[] = [];
    const nextLong = (): StoredValue | undefined =>
      [...batch.values.values()]
        .flatMap(({ before, after }) => (after === before ? [] : after))
        .find((value) => value.wasLong || (value.isLong && !this.disk.isAhead(value)));
    try {
      // Saves that join meanwhile change the values again.
      for (let value = nextLong(); value && ahead.length < MOST_AHEAD; value = nextLong()) {
        for (const _ of value.prepare()) await rest();
        ahead.push(value);
        await this.disk.writeAhead(value);
      }
    } catch {
      // It fails again below, where the pages hear of it.
    }
    // Else somebody needed it at once.
    if (this.batches.get(batch.keys[0]!) === batch) this.write(batch);
    for (const value of ahead) this.disk.dropAhead(value);
  }

  private write(batch: Batch): void {
    clearTimeout(batch.timer);
    for (const key of batch.keys) this.batches.delete(key);
    const written: StoredValue[] = [];
    const told: UpdatedValues = [];
    try {
      for (const key of batch.keys) {
        const before = this.disk.get(key);
        const after = this.afterSaves(batch, key, before);
        const steps = stepsOf(batch, key);
        // What a page has sent, but must not see, it has to be told.
        const isCut = after.seen !== after.whole && steps.some(({ change }) => isFromElsewhere(before, change));
        told.push({ key, steps: isCut ? [...steps, {}] : steps });
        if (after === before) continue;
        this.disk.put(key, after);
        written.push(before);
      }
    } catch (error) {
      this.fail(batch, written.reverse(), error);
      return;
    }
    this.onWritten(told);
    for (const { resolve } of batch.saves) resolve({ ok: true });
  }

  private afterSaves(batch: Batch, key: string, before: StoredValue): StoredValue {
    const known = batch.values.get(key)!;
    if (known.before === before) return known.after;
    // Another program has changed the file in the meantime.
    return stepsOf(batch, key).reduce((value, { change }) => withChange(value, change), before);
  }

  /** Takes everything back. What can't be taken back any more, the pages learn like any other change. */
  private fail(batch: Batch, written: readonly StoredValue[], error: unknown): void {
    const stuck = written.filter((before) => {
      try {
        this.disk.put(before.key, before);
        return false;
      } catch {
        return true;
      }
    });
    if (stuck.length > 0) this.onWritten(stuck.map(({ key }) => ({ key, steps: [{}] })));
    for (const { save, reject } of batch.saves) {
      this.rememberFailure(save, error);
      reject(error);
    }
  }

  private rememberFailure({ page, save, changes }: PageSave, error: unknown): void {
    for (const { key } of changes) this.failures.set(`${page} ${key}`, { save, error });
  }
}

function withChange(value: StoredValue, change: Change): StoredValue {
  const content = apply(value.seen, change, partsOfKey(value.key));
  if (content === value.seen) return value;
  return isFromElsewhere(value, change) ? value.withEntering(content) : value.with(content);
}

/** A value that is new as a whole may come from anywhere, such as an earlier edition. */
const isFromElsewhere = ({ seen }: StoredValue, change: Change): boolean => seen === undefined || 'to' in change;

const stepsOf = ({ saves }: Batch, key: string) =>
  saves.flatMap(({ save: { page, save, changes } }) =>
    changes.filter((entry) => entry.key === key).map(({ change }) => ({ page, save, change })),
  );

/** Whether the keys follow one another in a list in this order, perhaps with others in between. */
function isInOrderOf(list: readonly string[], keys: readonly string[]): boolean {
  let place = -1;
  return keys.every((key) => {
    const next = list.indexOf(key);
    const follows = next > place;
    place = next;
    return follows;
  });
}
