/*
 * Finds the place first, then asks for its weather and wraps the record with its source and the
 * time of the answer. Open-Meteo serves as the source of its own and as the substitute when
 * QWeather fails, for the same resolved place, so the place is not looked up twice in one call.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import type { Ms, WeatherCache, WeatherRecord } from '../../../shell/store/shared/records';
import { type ChosenPlace, Locations } from './locations';
import { fetchOpenMeteoWeather } from './open-meteo';
import { fetchQWeatherWeather, QWeatherError } from './qweather';
import type { Fetch } from './services';

export interface WantedWeather extends ChosenPlace {
  source: WeatherRecord['source'];
  /** Of QWeather. */
  key: string;
  host: string;
}

export class WeatherService {
  private readonly locations: Locations;

  constructor(
    private readonly fetch: Fetch,
    private readonly now: () => Ms,
  ) {
    this.locations = new Locations(fetch);
  }

  /** null when no place is known; rejects when no service tells the weather. */
  async fetchWeather(wanted: WantedWeather): Promise<WeatherCache | null> {
    const location = await this.locations.resolveGeo(wanted);
    if (!location) return null;
    const entry = (data: WeatherRecord): WeatherCache => ({ source: data.source, data, ts: this.now() });
    // Only a function, so that no request goes to Open-Meteo before QWeather has failed or wasn't
    // wanted.
    const openMeteo = async () => entry(await fetchOpenMeteoWeather(this.fetch, location, this.now));
    if (wanted.source !== 'qweather') return openMeteo();
    try {
      return entry(await fetchQWeatherWeather(this.fetch, location, wanted, this.now));
    } catch (error) {
      console.warn('QWeather 获取失败，回退到 Open-Meteo:', errorMessage(error));
      const isRefused = error instanceof QWeatherError && error.isRefusal;
      // `source` stays 'open-meteo' here; `standsIn` is added for a refusal alone. A failure of
      // Open-Meteo rejects the whole call.
      return { ...(await openMeteo()), ...(isRefused && { standsIn: 'qweather' }) };
    }
  }
}
