import { errorMessage } from '../../../base/data/shared/objects';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { HolidaySet } from '../../../shell/store/shared/records';
import { holidaysOfYear, isHolidayCacheFresh, readHolidays } from '../shared/holidays';

const API_BASE = 'https://timor.tech';
const API_TIMEOUT = 5000;

/** At once, as far as they are known. */
export const holidaysOf = (year: number): HolidaySet => holidaysOfYear(Store.load('holidayCache'), year);

async function fetchHolidays(year: number): Promise<HolidaySet | null> {
  try {
    const signal = AbortSignal.timeout(API_TIMEOUT);
    const response = await fetch(`${API_BASE}/api/holiday/year/${year}`, { signal });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return readHolidays(year, await response.json());
  } catch (error) {
    console.warn(`拉取 ${year} 年节假日失败:`, errorMessage(error));
    return null;
  }
}

/** Asks the service for a year that wasn't stored lately. Whoever shows holidays follows the key. */
async function syncHolidays(year: number): Promise<void> {
  if (isHolidayCacheFresh(Store.load('holidayCache'), year, Date.now())) return;
  const set = await fetchHolidays(year);
  if (!set) return;
  const now = Date.now();
  const { years, syncedAt = now } = Store.load('holidayCache') ?? {};
  void keep({ holidayCache: { years: { ...years, [year]: { ...set, syncedAt: now } }, syncedAt } });
}

const asked = new Map<number, Promise<void>>();

/** Of a year and its neighbours, the year first, each once a run. */
export async function loadHolidaysAround(year: number): Promise<void> {
  for (const wanted of [year, year - 1, year + 1]) {
    const running = asked.get(wanted) ?? syncHolidays(wanted);
    asked.set(wanted, running);
    await running;
  }
}

/** For a new day, and for who asks in person. */
export const forgetAskedHolidays = (): void => asked.clear();
