import { HOUR_MS, localDateStr } from '../../../base/data/shared/dates';
import { timeName } from '../../../base/data/shared/day-names';
import type { Ms, WeatherCache, WeatherRecord } from '../../../shell/store/shared/records';

/** How long a record is the present weather, and the next one isn't asked for. */
export const USABLE_MS = 1_800_000;
const FEWEST_HOURS = 20;

/** A clock that was set back doesn't make a record young for ever. */
export const isYoung = (ts: Ms, now: Ms): boolean => Math.abs(now - ts) < USABLE_MS;

/** Whether an entry spares a request. */
export function isWeatherCacheUsable(entry: WeatherCache | undefined, now: Ms): boolean {
  const { data, ts } = entry ?? {};
  return Boolean(data && ts && isYoung(ts, now) && data.hourly.length >= FEWEST_HOURS);
}

export interface PresentWeather {
  /** Without the hours and days that have passed. */
  record: WeatherRecord;
  /** "更新于 昨天 21:40" for a record that is no longer the present weather, else "". */
  updated: string;
}

/** What can be said of the weather now. */
export function presentWeather(entry: WeatherCache | undefined, now: Ms): PresentWeather | null {
  const { data, ts } = entry ?? {};
  if (!data || !ts) return null;
  const passed = Math.max(0, Math.floor(now / HOUR_MS) - Math.floor(ts / HOUR_MS));
  // Midnight has passed, too, when its hour comes first.
  const [first, ...later] = data.hourly.slice(passed);
  const today = localDateStr(new Date(now));
  return {
    record: {
      ...data,
      hourly: first ? [{ ...first, date_label: '' }, ...later] : [],
      forecast: data.forecast.filter(({ date }) => date >= today),
    },
    updated: isYoung(ts, now) ? '' : `更新于 ${timeName(ts, new Date(now))}`,
  };
}
