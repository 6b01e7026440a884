/*
 * Fetches the weather of a location from Open-Meteo and brings it into the WeatherRecord form.
 * fetchOpenMeteoWeather() makes one request for the present, the hours and the days, then
 * openMeteoRecord() checks the answer's outline and has the two builders turn its parallel lists
 * into entries. A failed request or an answer without its main parts throws, while what Open-Meteo
 * isn't asked for is marked '--' or left empty.
 */
import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import type { ForecastDay, Ms, WeatherRecord } from '../../../shell/store/shared/records';
import { getWeatherDesc } from './codes';
import type { Location } from './locations';
import { comingHours, type HourReading, reading, whole } from './readings';
import { type Fetch, SERVICES, within } from './services';

const LIMIT_MS = 15_000;
/**
 * Fifteen days are today and the fourteen that buildForecast() keeps. With timezone 'auto' times
 * are local to the place, which is why the offset is needed later.
 */
const QUERY = {
  current:
    'temperature_2m,relative_humidity_2m,wind_speed_10m,weather_code,apparent_temperature,wind_direction_10m,cloud_cover,pressure_msl',
  hourly: 'temperature_2m,weather_code,visibility,uv_index,dew_point_2m,precipitation_probability',
  daily: 'sunset,sunrise,weather_code,temperature_2m_max,temperature_2m_min,uv_index_max',
  timezone: 'auto',
  forecast_days: '15',
};

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const textOr = (value: unknown, other: string): string => (typeof value === 'string' && value ? value : other);

export async function fetchOpenMeteoWeather(fetch: Fetch, location: Location, now: () => Ms): Promise<WeatherRecord> {
  const { latitude, longitude, city } = location;
  const query = new URLSearchParams({ latitude: String(latitude), longitude: String(longitude), ...QUERY });
  // The body is read inside the limit too, so an answer that stalls halfway also counts against
  // the 15 seconds.
  const answer = await within(LIMIT_MS, async (signal) => {
    const response = await fetch(`${SERVICES.forecast}?${query}`, { signal });
    if (!response.ok) throw new Error('Open-Meteo 服务不可用');
    return recordOf(await response.json());
  });
  // The clock is read after the answer has come, so a slow request doesn't leave hours that passed
  // meanwhile. The city replaces the empty one in the record.
  return { ...openMeteoRecord(answer, now()), city };
}

function openMeteoRecord(answer: JsonRecord, now: Ms): WeatherRecord {
  const { current, daily } = answer;
  // daily.sunset is read by index without listOf() below, so it must be a list here.
  if (!isRecord(current) || !isRecord(daily) || !Array.isArray(daily.sunset))
    throw new Error('Open-Meteo 的回答读不懂');
  return {
    source: 'open-meteo',
    code: reading(current.weather_code),
    ...getWeatherDesc(current.weather_code),
    temp: whole(current.temperature_2m),
    humidity: reading(current.relative_humidity_2m),
    wind: reading(current.wind_speed_10m),
    apparent_temp: whole(current.apparent_temperature),
    wind_direction: reading(current.wind_direction_10m),
    wind_dir: '',
    cloud_cover: reading(current.cloud_cover),
    pressure: whole(current.pressure_msl),
    vis: '--',
    precip: '--',
    sunrise: textOr(listOf(daily.sunrise)[0], '--'),
    sunset: textOr(daily.sunset[0], '--'),
    city: '',
    forecast: buildForecast(daily),
    hourly: buildHourlyForecast(answer, now),
  };
}

/** From tomorrow on. */
function buildForecast(daily: JsonRecord): ForecastDay[] {
  // Each quantity has its own list, and one index means the same day in all of them. A missing
  // list gives undefined instead of an error.
  const at = (name: string, index: number): unknown => listOf(daily[name])[index];
  return listOf(daily.time).flatMap((date, index) =>
    index === 0 || typeof date !== 'string'
      ? []
      : {
          date,
          ...getWeatherDesc(at('weather_code', index)),
          max: whole(at('temperature_2m_max', index)),
          min: whole(at('temperature_2m_min', index)),
          uv_index: reading(at('uv_index_max', index)),
        },
  );
}

function buildHourlyForecast(answer: JsonRecord, now: Ms) {
  const hourly = recordOf(answer.hourly);
  // With an offset of 28800 seconds, 08:00 is first read as 08:00 UTC, then moved back eight hours
  // to 00:00 UTC. Without an offset the time is taken in the zone of the running machine.
  const offset = reading(answer.utc_offset_seconds);
  const hours = listOf(hourly.time).flatMap((local, index): HourReading[] => {
    // Times come without their offset.
    const at = offset === '--' ? Date.parse(String(local)) : Date.parse(`${local}Z`) - offset * 1000;
    // Dropping an hour doesn't shift the others: the index still counts in the original list.
    if (typeof local !== 'string' || Number.isNaN(at)) return [];
    const value = (name: string): unknown => listOf(hourly[name])[index];
    const probability = whole(value('precipitation_probability'));
    return [
      {
        at,
        local,
        temp: whole(value('temperature_2m')),
        ...getWeatherDesc(value('weather_code')),
        visibility: reading(value('visibility'), (metres) => Math.round(metres / 1000)),
        uv_index: reading(value('uv_index')),
        dew_point: whole(value('dew_point_2m')),
        precipitation_probability: probability === '--' ? 0 : probability,
      },
    ];
  });
  return comingHours(hours, now);
}
