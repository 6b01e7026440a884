/*
 * Stands in for the weather and location services by answering requests that Playwright
 * intercepts. Each request is sorted by its host name into one of four parts, recorded, and then
 * answered by that part's function, which a test may replace. The forecast is computed from the
 * clock given to the constructor, so its days follow the time a test sets.
 */
import type { Route } from 'playwright-core';

export type Part = 'forecast' | 'geocoding' | 'address' | 'qweather';
/** A status, a body, or silence until the page gives up. */
type Answer = number | object | string | 'silence';

const HOUR = 3_600_000;
const pad = (number: number): string => String(number).padStart(2, '0');

/** What Open-Meteo says at a time in China: the hours of two weeks from the last midnight on, each a degree warmer. */
export function openMeteo(now: number, current: object = {}) {
  // Shifts the time by eight hours and prints it as UTC, so the digits are Chinese local time
  // although the text ends in Z. For 17:00 UTC on 1 January it starts with 2 January, 01:00.
  const local = (ms: number): string => new Date(ms + 8 * HOUR).toISOString();
  const days = Array.from({ length: 15 }, (_, index) => local(now + index * 24 * HOUR).slice(0, 10));
  // 15 days of 24 hours give 360 entries, starting at midnight of the current local day. The
  // hourly lists below share these indexes: hours 3, 10, 17 and so on have code 61 and probability
  // 60, the others code 1 and null.
  const hours = days.flatMap((day) => Array.from({ length: 24 }, (_, hour) => `${day}T${pad(hour)}:00`));
  return {
    utc_offset_seconds: 28_800,
    current: {
      temperature_2m: 18.4,
      relative_humidity_2m: 55,
      wind_speed_10m: 7.2,
      weather_code: 2,
      apparent_temperature: 17.6,
      wind_direction_10m: 120,
      cloud_cover: 0,
      pressure_msl: 1013.2,
      ...current,
    },
    hourly: {
      time: hours,
      temperature_2m: hours.map((_, index) => 12 + 6 * Math.sin((index - 8) / 3.8)),
      weather_code: hours.map((_, index) => (index % 7 === 3 ? 61 : 1)),
      visibility: hours.map(() => 0),
      uv_index: hours.map(() => 0),
      dew_point_2m: hours.map(() => 0),
      precipitation_probability: hours.map((_, index) => (index % 7 === 3 ? 60 : null)),
    },
    daily: {
      time: days,
      sunrise: days.map((day) => `${day}T06:31`),
      sunset: days.map((day) => `${day}T18:04`),
      weather_code: days.map((_, index) => [0, 2, 61, 3][index % 4]),
      temperature_2m_max: days.map((_, index) => 18 + (index % 5)),
      temperature_2m_min: days.map((_, index) => 6 + (index % 4)),
      uv_index_max: days.map(() => 4),
    },
  };
}

/** The services of the weather, for pages whose requests are led here. */
export class WeatherServices {
  /** What was asked so far. */
  readonly asked: { part: Part; url: URL; key: string | undefined }[] = [];
  readonly answers: Record<Part, (url: URL) => Answer>;

  /**
   * The clock is a function because it is read anew for each forecast.
   */
  constructor(now: () => number) {
    this.answers = {
      forecast: () => openMeteo(now()),
      geocoding: (url) => ({ results: [{ name: url.searchParams.get('name'), latitude: 30.3, longitude: 120.2 }] }),
      address: () => ({ success: true, latitude: 31.2, longitude: 121.5, city: '上海' }),
      qweather: () => 401,
    };
  }

  count(part: Part): number {
    return this.asked.filter((request) => request.part === part).length;
  }

  /**
   * An arrow function keeps its `this` when it is handed over as a bare route handler.
   */
  readonly answer = async (route: Route): Promise<void> => {
    const request = route.request();
    const url = new URL(request.url());
    const part = partOf(url);
    // Recorded before answering, so silent requests count, too. Playwright gives header names in
    // lower case.
    this.asked.push({ part, url, key: request.headers()['x-qw-api-key'] });
    const answer = this.answers[part](url);
    // The page asks other origins: without these headers the browser would withhold the answers,
    // or refuse to send the key header.
    const headers = { 'Access-Control-Allow-Origin': '*', 'Access-Control-Allow-Headers': 'X-QW-Api-Key' };
    // The route is neither fulfilled nor aborted, which leaves the request pending.
    if (answer === 'silence') return;
    if (typeof answer === 'number') await route.fulfill({ status: answer, headers, json: { error: { title: 'No' } } });
    else await route.fulfill({ headers, body: typeof answer === 'string' ? answer : JSON.stringify(answer) });
  };
}

function partOf({ hostname }: URL): Part {
  // Must come before the next check, which would also match a geocoding host under open-meteo.com.
  if (hostname.startsWith('geocoding')) return 'geocoding';
  if (hostname.endsWith('open-meteo.com')) return 'forecast';
  return hostname.includes('qweather') ? 'qweather' : 'address';
}
