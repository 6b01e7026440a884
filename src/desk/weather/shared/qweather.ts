/*
 * Fetches the weather of a location from QWeather and brings it into the WeatherRecord form.
 * fetchQWeatherWeather() checks the host, asks for the present, the hours and the days at once,
 * and throws a QWeatherError if one of the answers carries another code than '200'. bodyOf() gives
 * HTTP failures that same form, so a single check covers both kinds.
 */
import { type JsonRecord, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';
import type { Ms, WeatherRecord } from '../../../shell/store/shared/records';
import { getQWeatherDesc } from './codes';
import type { Location } from './locations';
import { comingHours, type HourReading, reading, whole } from './readings';
import { type Fetch, within } from './services';

const LIMIT_MS = 15_000;
/**
 * Names parted by dots, with an optional port. An empty text, a path, a blank or an '@' doesn't
 * match.
 */
const HOST = /^[a-z0-9-]+(\.[a-z0-9-]+)*(:\d{1,5})?$/i;

/** An answer that is none. */
export class QWeatherError extends Error {
  constructor(
    private readonly code: string,
    message = code,
  ) {
    // The default message applies to undefined only, so callers turn an empty text into undefined
    // first.
    super(`QWeather 接口错误 [${code}]: ${message}`);
  }

  /** The service won't have this key or address: asked again and again, it may suspend the account. 429 is none: only too much at once. */
  get isRefusal(): boolean {
    // '401' and '403' are refusals, '429' and '500' aren't. The '400' that baseOf() throws for a
    // bad host counts as one too.
    return /^4(?!29)\d\d$/.test(this.code);
  }
}

/** The service takes two decimals at most: a kilometre. */
const degrees = (value: number): number => Math.round(value * 100) / 100;
const integer = (value: unknown) => reading(value, Math.trunc);
const sign = (code: unknown) => getQWeatherDesc(integer(code));

/** The key goes to this host alone, so it must be nothing but one. */
function baseOf(host: string): string {
  const name = host.replace(/^https?:\/\//i, '').replace(/\/$/, '');
  if (!HOST.test(name)) throw new QWeatherError('400', 'API Host 不是一个主机名');
  return `https://${name}/v7/weather`;
}

export async function fetchQWeatherWeather(
  fetch: Fetch,
  { latitude, longitude, city }: Location,
  { key, host }: { key: string; host: string },
  now: () => Ms,
): Promise<WeatherRecord> {
  // Stands before the requests, so a malformed host throws before the key is sent.
  const base = baseOf(host);
  // Longitude comes first: latitude 39.9042 and longitude 116.4074 are sent as '116.41,39.9'.
  const query = `location=${encodeURIComponent(`${degrees(longitude)},${degrees(latitude)}`)}`;
  // The three requests share one limit and one signal. Promise.all keeps the order of the parts,
  // on which the destructuring below relies.
  const bodies = await within(LIMIT_MS, (signal) =>
    Promise.all(
      ['now', '24h', '7d'].map(async (part) =>
        bodyOf(await fetch(`${base}/${part}?${query}`, { signal, headers: { 'X-QW-Api-Key': key } })),
      ),
    ),
  );
  for (const { code, message } of bodies)
    if (code !== '200') throw new QWeatherError(String(code), trimmed(message) || undefined);
  const [current, hours, days] = bodies as [JsonRecord, JsonRecord, JsonRecord];
  // qweatherRecord() takes the days before the hours, the reverse of the order above. Both have
  // the same type, so the compiler wouldn't notice a swap.
  return { ...qweatherRecord(recordOf(current.now), days, hours, now()), city };
}

/** Refusals in the form of the service's other answers. */
async function bodyOf(response: Response): Promise<JsonRecord> {
  if (response.ok) return recordOf(await response.json());
  // An error page that isn't JSON still yields its HTTP status as the code.
  const { error } = recordOf(await response.json().catch(() => null));
  const { title, type } = recordOf(error);
  return { code: String(response.status), message: title || type || response.statusText };
}

function qweatherRecord(now: JsonRecord, days: JsonRecord, hours: JsonRecord, time: Ms): WeatherRecord {
  // The first day gives sunrise and sunset only; the forecast starts with the second.
  const [today, ...coming] = recordsOf<JsonRecord>(days.daily);
  return {
    source: 'qweather',
    code: integer(now.icon),
    ...sign(now.icon),
    temp: whole(now.temp),
    humidity: integer(now.humidity),
    wind: reading(now.windSpeed),
    apparent_temp: whole(now.feelsLike),
    wind_direction: integer(now.wind360),
    wind_dir: trimmed(now.windDir),
    cloud_cover: integer(now.cloud),
    pressure: whole(now.pressure),
    vis: whole(now.vis),
    precip: reading(now.precip),
    sunrise: trimmed(today?.sunrise) || '--',
    sunset: trimmed(today?.sunset) || '--',
    city: '',
    forecast: coming.map((day) => ({
      date: trimmed(day.fxDate),
      ...sign(day.iconDay),
      max: whole(day.tempMax),
      min: whole(day.tempMin),
      uv_index: reading(day.uvIndex),
    })),
    hourly: buildQWeatherHourlyForecast(hours.hourly, time),
  };
}

function buildQWeatherHourlyForecast(list: unknown, now: Ms) {
  const hours = recordsOf<JsonRecord>(list).flatMap((hour): HourReading[] => {
    // The first 16 characters end with the minutes, dropping the offset. The moment itself is
    // parsed from the full text, where the offset counts.
    const local = trimmed(hour.fxTime).slice(0, 16);
    const at = Date.parse(trimmed(hour.fxTime));
    if (Number.isNaN(at)) return [];
    const probability = integer(hour.pop);
    return [
      {
        at,
        local,
        temp: whole(hour.temp),
        ...sign(hour.icon),
        visibility: whole(hour.vis),
        uv_index: '--',
        dew_point: '--',
        precipitation_probability: probability === '--' ? 0 : probability,
      },
    ];
  });
  return comingHours(hours, now);
}
