import { errorMessage } from '../../../base/data/shared/objects';
import { Store } from '../../../shell/store/page/store';
import { isPageSeen } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { isWeatherCacheUsable, isYoung, USABLE_MS } from '../shared/present';
import { type WantedWeather, WeatherService } from '../shared/weather-service';
import { wantedWeather } from './settings';
import { renderWeather } from './widget';

const service = new WeatherService(
  (url, init) => fetch(url, init),
  () => Date.now(),
);
let running: Promise<void> | null = null;
/** What the services were asked last, whatever came of it. */
const lastTry = { question: '', at: 0, isPlaceless: false };
let renewal: ReturnType<typeof setTimeout> | undefined;

/**
 * Brings the weather up to date, one refresh at a time; never rejects. The same question is put once in half an hour,
 * answered or not. `isForced`: at once.
 */
export function refreshWeather(isForced = false): Promise<void> {
  running ??= doRefresh(isForced).finally(() => {
    running = null;
    renewLater();
  });
  return running;
}

async function doRefresh(isForced: boolean): Promise<void> {
  const wanted = wantedWeather();
  const question = JSON.stringify(wanted);
  if (!isForced && (isKnown(wanted) || isJustAsked(question))) return showAnswer();

  renderWeather('asking');
  Object.assign(lastTry, { question, at: Date.now() });
  const fresh = await service.fetchWeather(wanted).catch((error: unknown) => {
    console.warn('天气获取失败:', errorMessage(error));
    return undefined;
  });
  // The answer to an old question: another city, or a mended key.
  if (JSON.stringify(wantedWeather()) !== question) return doRefresh(false);
  lastTry.isPlaceless = fresh === null && !wanted.city;
  // Told once: the weather of another service looks as good.
  if (fresh?.standsIn && !Store.load('weatherCache')?.standsIn)
    showToast('和风天气不认现在的 Key 或 API Host，先换成 Open-Meteo 的天气，去设置里看看吧', 'warning');
  if (fresh) void Store.save('weatherCache', fresh);
  // Where no place was known, earlier versions showed Beijing's weather.
  else if (lastTry.isPlaceless && navigator.onLine && Store.load('weatherCache')?.data?.city === '北京')
    void Store.invalidate('weatherCache');
  showAnswer();
}

const showAnswer = (): void => renderWeather(lastTry.isPlaceless ? 'placeless' : 'asked');

function isKnown({ source }: WantedWeather): boolean {
  const entry = Store.load('weatherCache');
  return (entry?.standsIn ?? entry?.source) === source && isWeatherCacheUsable(entry, Date.now());
}

const isJustAsked = (question: string): boolean => question === lastTry.question && isYoung(lastTry.at, Date.now());

/** With the network back nobody waits for the next half hour, nor for a request that began without it. */
export async function refreshOnline(): Promise<void> {
  await running;
  lastTry.at = 0;
  await refreshWeather();
}

/** Whoever only looks at the page shall see the present weather, too. */
function renewLater(): void {
  clearTimeout(renewal);
  const left = Math.max(Store.load('weatherCache')?.ts ?? 0, lastTry.at) + USABLE_MS - Date.now();
  const renew = (): unknown => isPageSeen('welcome') && refreshWeather();
  renewal = setTimeout(renew, left > 0 && left < USABLE_MS ? left : USABLE_MS);
}
