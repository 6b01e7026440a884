import { localDateStr } from '../../../base/data/shared/dates';
import { monthOf } from '../../../base/data/shared/days';
import { recordOf } from '../../../base/data/shared/objects';
import type { StoreKey, StoreValue } from '../../../shell/store/shared/keys';
import type { DataArea, Day, TransactionRecord, UserData } from '../../../shell/store/shared/records';

/** Reads the user's data; absent keys give undefined. Nothing it hands out may be changed. */
export type ReadStore = <K extends StoreKey>(key: K) => StoreValue<K> | undefined;

type ListKey = { [K in StoreKey]: StoreValue<K> extends readonly object[] ? K : never }[StoreKey];

/** What the model is told about the user's records comes from here. */
export class UserRecords {
  readonly today: Day;

  constructor(
    readonly read: ReadStore,
    readonly now: Date,
    private readonly permissions: readonly DataArea[],
  ) {
    this.today = localDateStr(now);
  }

  /** Whether the user lets the AI read that tool. */
  allows(area: DataArea): boolean {
    return this.permissions.includes(area);
  }

  /** The same day for somebody who has written nothing yet. */
  get none(): UserRecords {
    return new UserRecords(() => undefined, this.now, this.permissions);
  }

  /** In stored order. */
  list<K extends ListKey>(key: K): StoreValue<K> {
    return this.read(key) ?? ([] as StoreValue<K>);
  }

  get user(): UserData {
    return recordOf(this.read('userData'));
  }

  get billsOfMonth(): TransactionRecord[] {
    const month = monthOf(this.today);
    return this.list('transactions').filter(({ date }) => String(date).startsWith(month));
  }

  /** Days on which the user checked in. */
  get checkIns(): Readonly<Record<Day, unknown>> {
    return this.read('checkInData') ?? {};
  }
}
