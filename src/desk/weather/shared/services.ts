/** Where the weather comes from. Pages ask directly: each service must allow it. */
export const SERVICES = {
  forecast: 'https://api.open-meteo.com/v1/forecast',
  geocoding: 'https://geocoding-api.open-meteo.com/v1/search',
  /** Both tell the place of the asking network address, without a key and to pages, in Latin letters. */
  addressPlaces: ['https://free.freeipapi.com/api/v1/json', 'https://api.ip.sb/geoip'],
  qweatherHelp: 'https://dev.qweather.com/docs/start/get-a-key/',
} as const;

export type Fetch = (url: string, init: { signal: AbortSignal; headers?: Record<string, string> }) => Promise<Response>;

/** Requests that are given up together when the time is over, their bodies included. */
export async function within<T>(ms: number, ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(new Error('等不到回答')), ms);
  try {
    return await ask(limit.signal);
  } finally {
    clearTimeout(timer);
  }
}
