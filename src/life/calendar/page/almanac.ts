import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AlmanacRecord, Day } from '../../../shell/store/shared/records';
import { localAlmanac, withAlmanac } from '../shared/almanac';

type Almanac = Record<Day, AlmanacRecord>;

/** A stored record may have activities that a model has found. */
export const almanacOf = (day: Day): AlmanacRecord => Store.load('huangliCache')?.dates?.[day] ?? localAlmanac(day);

export const cacheAlmanac = (records: Almanac, wantedYear?: number): Promise<boolean> =>
  keep({ huangliCache: withAlmanac(Store.load('huangliCache'), records, Date.now(), wantedYear) });

/** Other devices and the agent read it from there. */
export function storeMissing(days: readonly Day[]): void {
  const stored = Store.load('huangliCache')?.dates;
  const missing = days.filter((day) => !stored?.[day]);
  if (missing.length > 0) void cacheAlmanac(Object.fromEntries(missing.map((day) => [day, localAlmanac(day)])));
}
