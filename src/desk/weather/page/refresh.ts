import { errorMessage } from '../../../base/data/shared/objects';
import { Store } from '../../../shell/store/page/store';
import { isPageSeen } from '../../../shell/ui/page/pages';
import { isWeatherCacheUsable, USABLE_MS } from '../shared/present';
import { WeatherService } from '../shared/weather-service';
import { wantedWeather } from './settings';
import { renderWeather } from './widget';

const service = new WeatherService(
  (url, init) => fetch(url, init),
  () => Date.now(),
);
let running: Promise<void> | null = null;
let renewal: ReturnType<typeof setTimeout> | undefined;

/** Brings the weather up to date, one refresh at a time; never rejects. `isForced`: also a young record is replaced. */
export function refreshWeather(isForced = false): Promise<void> {
  running ??= doRefresh(isForced).finally(() => {
    running = null;
    renewLater();
  });
  return running;
}

async function doRefresh(isForced: boolean): Promise<void> {
  const wanted = wantedWeather();
  const entry = Store.load('weatherCache');
  const isFromThere = (entry?.standsIn ?? entry?.source) === wanted.source;
  if (!isForced && isFromThere && isWeatherCacheUsable(entry, Date.now())) return renderWeather();

  renderWeather('asking');
  const fresh = await service.fetchWeather(wanted).catch((error: unknown) => {
    console.warn('天气获取失败:', errorMessage(error));
    return null;
  });
  // The answer to an old question: another city, or a mended key.
  if (JSON.stringify(wantedWeather()) !== JSON.stringify(wanted)) return doRefresh(false);
  if (fresh) void Store.save('weatherCache', fresh);
  renderWeather(fresh ? undefined : 'failed');
}

/** Whoever only looks at the page shall see the present weather, too. */
function renewLater(): void {
  clearTimeout(renewal);
  const left = (Store.load('weatherCache')?.ts ?? 0) + USABLE_MS - Date.now();
  const renew = (): unknown => isPageSeen('welcome') && refreshWeather();
  renewal = setTimeout(renew, left > 0 && left < USABLE_MS ? left : USABLE_MS);
}
