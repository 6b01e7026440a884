import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day } from '../../../shell/store/shared/records';
import { localAlmanac, withAlmanac } from '../shared/almanac';

export const storeAlmanac = (days: readonly Day[], wantedYear?: number): Promise<boolean> => {
  const records = Object.fromEntries(days.map((day) => [day, localAlmanac(day)]));
  return keep({ huangliCache: withAlmanac(Store.load('huangliCache'), records, Date.now(), wantedYear) });
};

/** Other devices and the agent read it from there. */
export function storeMissing(days: readonly Day[]): void {
  const stored = Store.load('huangliCache')?.dates ?? {};
  const missing = days.filter((day) => !stored[day]);
  // The first days of months once held what a model had made up.
  const isGuessed = (day: Day): boolean => {
    const { yi, ji } = localAlmanac(day);
    return stored[day]?.yi !== yi || stored[day]?.ji !== ji;
  };
  const guessed = Object.keys(stored).filter((day) => /^\d{4}-\d{2}-01$/.test(day) && isGuessed(day));
  const wanted = [...missing, ...guessed];
  if (wanted.length > 0) void storeAlmanac(wanted);
}
