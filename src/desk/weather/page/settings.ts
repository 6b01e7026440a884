/*
 * Turns the stored settings into a request for weather: place, source, key and host.
 * wantedWeather() joins the user's city and its province to a source that falls back to Open-Meteo
 * while QWeather lacks its key or host. followWeatherSettings() compares such requests as text
 * and, when they differ, drops the cached weather before it asks for a new one.
 */
import { trimmed } from '../../../base/data/shared/text';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import { placeOfUser } from '../shared/cities';
import type { WantedWeather } from '../shared/weather-service';

type SourceConfig = Pick<WantedWeather, 'source' | 'key' | 'host'>;

/** As stored. */
export const loadWeatherConfig = (): SourceConfig => ({
  source: Store.load('weatherSource', 'open-meteo'),
  key: trimmed(Store.load('qweatherApiKey')),
  host: trimmed(Store.load('qweatherApiHost')),
});

/** QWeather needs key and host. */
function getWeatherSourceConfig(): SourceConfig {
  const config = loadWeatherConfig();
  const isComplete = config.source === 'qweather' && config.key && config.host;
  return { ...config, source: isComplete ? 'qweather' : 'open-meteo' };
}

export function wantedWeather(): WantedWeather {
  const user = storedUser();
  const city = trimmed(user.city);
  return { ...getWeatherSourceConfig(), city, province: placeOfUser({ ...user, city })?.province ?? '' };
}

/** The weather of another place or source is none: whoever changes them, it is asked for anew. */
export function followWeatherSettings(): void {
  let known = JSON.stringify(wantedWeather());
  const look = (): void => {
    const wanted = JSON.stringify(wantedWeather());
    // A store event need not change the request: choosing QWeather while the key is empty still
    // gives 'open-meteo', so the cached weather stays.
    if (wanted === known) return;
    known = wanted;
    void Store.invalidate('weatherCache');
    void modules.refreshWeather?.();
  };
  for (const key of ['userData', 'weatherSource', 'qweatherApiHost', 'qweatherApiKey'] as const) Store.on(key, look);
}
