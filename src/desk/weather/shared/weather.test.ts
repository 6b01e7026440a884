/*
 * Runs the weather code from the requests down to what a page shows, with a fake clock and a
 * `fetch` that answers from a table instead of the network. A test changes `answers` before it
 * calls `ask`, which lets a minute pass and gives back the cache entry; `asked` then tells which
 * addresses were requested, in their order. Both are set anew before each test, so no test depends
 * on another. The last tests call the gauge, the curve and the advice directly, without the
 * service.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WeatherCache, WeatherRecord } from '../../../shell/store/shared/records';
import { getWeatherAdvice } from './advice';
import { getWeatherDesc } from './codes';
import { arcPath, curveOf, fractionOf, rangeOf, ticks } from './gauge';
import { isWeatherCacheUsable, presentWeather } from './present';
import { type WantedWeather, WeatherService } from './weather-service';

/** 21:40 in China, where the tests run. */
const NOW = new Date(2026, 2, 4, 21, 40);
const HOUR = 3_600_000;

/**
 * An object is sent as JSON with status 200, a number is the status of a reply with an error body,
 * and 'nonsense' becomes a piece of HTML that can't be parsed as JSON.
 */
type Answer = object | number | string | null;
/** Services by a part of their address; null: silence. */
let answers: Record<string, Answer | ((url: URL) => Answer)>;
let asked: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  asked = [];
  answers = {
    'geocoding-api': { results: [] },
    freeipapi: { cityName: '上海', latitude: 31.2, longitude: 121.5 },
    'ip.sb': 503,
    'v1/forecast': openMeteo(),
  };
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * A new service has an empty memory of places. Its clock is read at each call, so it follows the
 * fake timers.
 */
const service = () =>
  new WeatherService(
    (url, { signal }) => {
      asked.push(url);
      // The first entry whose part occurs in the address wins, in the order of insertion. An
      // address that fits no entry makes the destructuring throw, so a request to an unexpected
      // service can't pass unnoticed.
      const [, answer] = Object.entries(answers).find(([part]) => url.includes(part))!;
      const said = typeof answer === 'function' ? answer(new URL(url)) : answer;
      // This promise settles only when the caller's time limit aborts the signal, and then with
      // the reason of the abort, such as the error that `within` passes.
      if (said === null)
        return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
      const status = typeof said === 'number' ? said : 200;
      const body = typeof said === 'object' ? JSON.stringify(said) : '{"error":{"title":"Invalid Key"}}';
      return Promise.resolve(new Response(said === 'nonsense' ? '<html>' : body, { status }));
    },
    () => Date.now(),
  );

/**
 * Without `from` a new service is made for the call. Tests about what is remembered between calls
 * have to pass the same one.
 */
async function ask(wanted: Partial<WantedWeather> = {}, from = service()): Promise<WeatherCache> {
  const answer = from.fetchWeather({
    source: 'open-meteo',
    key: 'k',
    host: 'q.example',
    city: '',
    province: '',
    ...wanted,
  });
  // The rejection may come while the timers are being advanced, before anyone awaits the answer.
  // Without this handler it would count as unhandled and fail the run; the `await` below still
  // throws it.
  answer.catch(() => {});
  // A minute must outlast the time limits of a call together, or the `await` below would hang on
  // the fake clock.
  await vi.advanceTimersByTimeAsync(60_000);
  // null, for no known place, becomes an empty entry, so that tests can read `data?.city` as
  // undefined.
  return (await answer) ?? {};
}

/**
 * The hours run from 20 before the current one to 39 after it, and each temperature is its index:
 * the running hour has 20. With an offset of 8, 13:40 in Greenwich gives "2026-03-04T21:40", cut
 * to 21:00 at index 20.
 */
function openMeteo(offsetHours = 8, current: object = {}) {
  // The offset is added to the instant and the result is printed as if it were UTC, which gives
  // the wall clock of the place whatever the zone of the test machine.
  const local = (hour: number): string => new Date(NOW.getTime() + (offsetHours + hour) * HOUR).toISOString();
  const time = Array.from({ length: 60 }, (_, index) => `${local(index - 20).slice(0, 13)}:00`);
  const zeros = time.map(() => 0);
  return {
    utc_offset_seconds: offsetHours * 3600,
    current: { temperature_2m: 0.4, apparent_temperature: null, weather_code: 75, cloud_cover: 0, ...current },
    hourly: {
      time,
      temperature_2m: time.map((_, index) => index),
      visibility: zeros,
      dew_point_2m: zeros,
      uv_index: zeros,
    },
    daily: {
      time: ['2026-03-04', '2026-03-05', null, '2026-03-07'],
      sunset: ['2026-03-04T18:04'],
      uv_index_max: [0, 0, 0, 0],
    },
  };
}

// 0.4 degrees is rounded to 0 and must be shown as 0, while null and absent fields become '--'.
test('a reading of 0 is one, a missing one is none', async () => {
  const { data, ts, source } = await ask();
  expect([source, ts]).toEqual(['open-meteo', expect.any(Number)]);
  expect(data).toMatchObject({
    desc: '大雪',
    icon: '❄️',
    temp: 0,
    apparent_temp: '--',
    cloud_cover: 0,
    humidity: '--',
    sunrise: '--',
    city: '上海',
    sunset: '2026-03-04T18:04',
  });
  // Today, the 4th, is left out of the forecast, and the day whose date is null is dropped without
  // shifting the values of the 7th.
  expect(data!.forecast).toEqual([
    { date: '2026-03-05', icon: '🌡', desc: '未知', max: '--', min: '--', uv_index: 0 },
    expect.objectContaining({ date: '2026-03-07' }),
  ]);
  // The answer has no chance of rain at all, and the hour still tells 0 for it.
  expect(data!.hourly[0]).toMatchObject({ visibility: 0, dew_point: 0, uv_index: 0, precipitation_probability: 0 });
});

// The third column is the index of the hour that gets the label. At 21:00 midnight is 3 hours on,
// at 08:00 it is 16.
test.each([
  [8, '21:00', 3],
  // New York and Adelaide: their own clocks, and their own midnight.
  [-5, '08:00', 16],
  [10.5, '00:00', 0],
])('the hours of a place %d hours from Greenwich', async (offset, first, midnight) => {
  answers['v1/forecast'] = openMeteo(offset);
  const { hourly } = (await ask()).data!;
  expect([hourly.length, hourly[0]!.time, hourly[0]!.temp]).toEqual([24, first, 20]);
  const labelled = hourly.flatMap(({ date_label }, index) => (date_label ? [index] : []));
  // With 10.5 the place has 00:10 already, so its first hour belongs to today. The next midnight
  // would be at index 24, just behind the 24 hours shown, and no label is expected.
  expect(labelled).toEqual([midnight || 24].filter((index) => index < 24));
});

// Readings without days are as useless as days without readings: either half missing must reject
// instead of giving a record full of '--'.
test.each<[what: string, answer: Answer]>([
  ['an error', 500],
  ['nonsense', 'nonsense'],
  ['no readings', { daily: { sunset: [] } }],
  ['no days', { current: {} }],
  ['silence', null],
])('no weather from %s', async (_what, answer) => {
  answers['v1/forecast'] = answer;
  await expect(ask()).rejects.toThrow();
});

// 辽宁省 has to match a result that says only 辽宁, while 北京市 is written alike on both sides.
test('places share names: the province tells them apart', async () => {
  const 朝阳 = [
    { name: '朝阳', latitude: 39.9, longitude: 116.5, admin1: '北京市' },
    { name: '朝阳', latitude: 41.6, longitude: 120.4, admin1: '辽宁' },
  ];
  answers['geocoding-api'] = { results: 朝阳 };
  const from = service();
  await ask({ city: '朝阳', province: '辽宁省' }, from);
  await ask({ city: '朝阳', province: '北京市' }, from);
  await ask({ city: '朝阳', province: '辽宁省' }, from);
  const places = asked
    .filter((url) => url.includes('forecast'))
    .map((url) => new URL(url).searchParams.get('latitude'));
  expect(places).toEqual(['41.6', '39.9', '41.6']);
  // Three questions but two searches: the third is answered from what the service remembers, and
  // the province must be part of that memory, or Beijing's place would come back.
  expect(asked.filter((url) => url.includes('geocoding'))).toHaveLength(2);
});

// The search knows 和平 in 广东 only. The province 天津市 doesn't fit it, so the city itself is searched,
// by the name 天津 without its suffix.
test('a district that is known elsewhere only has the weather of its own city', async () => {
  answers['geocoding-api'] = (url) =>
    url.searchParams.get('name') === '天津'
      ? { results: [{ name: '天津', latitude: 39.1, longitude: 117.2, admin1: '天津市' }] }
      : { results: [{ name: '和平', latitude: 24.4, longitude: 114.9, admin1: '广东' }] };
  expect((await ask({ city: '和平', province: '天津市' })).data!.city).toBe('天津');
  expect(asked.find((url) => url.includes('forecast'))).toContain('latitude=39.1');
});

// 海南 is wanted inside 青海省, but the search offers only places of that name elsewhere. Both must be
// turned down in favour of the province, however exactly the name fits.
test.each([
  ['in another province', { name: '海南', latitude: 19.2, longitude: 109.7, admin1: '海南省', country_code: 'CN' }],
  ['abroad', { name: '海南', latitude: 34.2, longitude: 135.2, admin1: '和歌山县', country_code: 'JP' }],
])('nobody has the weather of a place of the same name %s', async (_, far) => {
  const home = { name: '青海', latitude: 36.6, longitude: 101.8, admin1: '青海', country_code: 'CN' };
  answers['geocoding-api'] = (url) => ({ results: [url.searchParams.get('name') === '青海' ? home : far] });
  expect((await ask({ city: '海南', province: '青海省' })).data?.city).toBe('青海');
});

test('a place that isn’t known by its short name has the weather of its province', async () => {
  answers['geocoding-api'] = (url) =>
    url.searchParams.get('name') === '贵州' ? { results: [{ name: '贵州', latitude: 26.6, longitude: 106.7 }] } : {};
  const from = service();
  expect((await ask({ city: '黔西南', province: '贵州省' }, from)).data?.city).toBe('贵州');
  // Silence doesn't mean that.
  answers['geocoding-api'] = (url) => (url.searchParams.get('name') === '遵义' ? 503 : { results: [{ name: '贵州' }] });
  // A 503 leaves open whether 遵义 exists, so the province must not replace it; the place of the
  // address does.
  expect((await ask({ city: '遵义', province: '贵州省' }, from)).data?.city).toBe('上海');
});

// One service is kept through all the steps, so that a failed search or an unknown address must
// not be remembered as a final answer.
test('the place of the address stands in for a city that no service knows, under its own name and only then', async () => {
  answers['geocoding-api'] = null;
  answers.freeipapi = { success: false, latitude: 1, longitude: 1 };
  answers['ip.sb'] = { latitude: null, longitude: 3 };
  const from = service();
  const cityOf = async (city: string) => (await ask({ city }, from)).data?.city;
  // Nobody is shown the weather of another place.
  expect([await cityOf('杭州'), await cityOf('')]).toEqual([undefined, undefined]);
  // The same service may write `lat` and `lon` instead of the long names; both spellings have to
  // be understood.
  answers['ip.sb'] = { lat: 31.2, lon: 121.5 };
  expect(await cityOf('杭州')).toBe('当前位置');
  answers['geocoding-api'] = { results: [{ name: '杭州', latitude: 30.3, longitude: 120.2 }] };
  expect(await cityOf('杭州')).toBe('杭州');
  // Having found 杭州 for a wanted city must not change the answer when no city is wanted.
  expect(await cityOf('')).toBe('当前位置');
});

// The Latin name fits both cities, so the distance decides: 宿州 is 0.04 degrees of latitude from
// the address, 苏州 more than 2. Without a fitting Chinese name a neutral one is shown.
test.each<[what: string, geocoding: Answer, city: string]>([
  [
    'the near one of two places that are written alike',
    {
      results: [
        { name: '苏州', latitude: 31.3, longitude: 120.6 },
        { name: '宿州', latitude: 33.6, longitude: 117 },
      ],
    },
    '宿州',
  ],
  ['no Chinese name', { results: [{ name: 'Suzhou', latitude: 33.6, longitude: 117 }] }, '当前位置'],
  ['a web page', 'nonsense', '当前位置'],
])('a place by address has a Chinese name: %s', async (_what, geocoding, city) => {
  answers.freeipapi = { cityName: 'Suzhou', latitude: 33.64, longitude: 116.96 };
  answers['geocoding-api'] = geocoding;
  expect((await ask()).data!.city).toBe(city);
  // The search lends only its name. The coordinates stay those of the address, 33.64 and not the
  // 33.6 of the result.
  expect(asked.find((url) => url.includes('forecast'))).toContain('latitude=33.64');
});

/**
 * The last part of the path picks the answer: now, 24h or 7d. Numbers are texts here, one hour has
 * an unreadable time, and the first day has no date but a sunrise.
 */
const qweather = (url: URL): Answer =>
  ({
    now: {
      code: '200',
      now: {
        icon: '100',
        temp: '0',
        feelsLike: '-3',
        humidity: '40',
        windSpeed: '5',
        wind360: '90',
        windDir: '东风',
        precip: '0.0',
      },
    },
    '24h': {
      code: '200',
      hourly: ['2026-03-04T20:00+08:00', 'x', '2026-03-04T21:00+08:00', '2026-03-05T00:00+08:00'].map((fxTime) => ({
        fxTime,
        temp: '1',
        icon: '400',
        pop: '20',
      })),
    },
    '7d': {
      code: '200',
      daily: [{ sunrise: '06:31' }, { fxDate: '2026-03-05', iconDay: '305', tempMax: '9', tempMin: '2', uvIndex: '3' }],
    },
  })[url.pathname.split('/').at(-1)!]!;

test('QWeather tells the same in its own words', async () => {
  answers['q.example'] = qweather;
  answers.freeipapi = { cityName: '杭州', latitude: 30.29365, longitude: 120.16142 };
  const { data, standsIn } = await ask({ source: 'qweather' });
  // Longitude comes first, and both are cut to two decimals: 120.16142 and 30.29365 become 120.16
  // and 30.29.
  expect(asked.at(-1)).toContain('location=120.16%2C30.29');
  expect(standsIn).toBeUndefined();
  expect(data).toMatchObject({
    source: 'qweather',
    code: 100,
    desc: '晴',
    temp: 0,
    apparent_temp: -3,
    precip: 0,
    vis: '--',
    wind_dir: '东风',
    wind_direction: 90,
    sunrise: '06:31',
    sunset: '--',
    forecast: [{ date: '2026-03-05', icon: '🌦', desc: '小雨', max: 9, min: 2, uv_index: 3 }],
  });
  // The hour from 20:00 ended at 21:00 and is gone at 21:40, the unreadable one is dropped, and
  // the running one stays.
  expect(data!.hourly.map(({ time, date_label }) => time + date_label)).toEqual(['21:00', '00:00明天']);
});

// Refusals, which need a change of key or host, are marked with `standsIn`; overload, outage and
// silence are not, as they may pass by themselves. A refusal can also sit in the `code` of a reply
// with status 200. A host may carry a scheme, a port and a closing slash.
test.each<[what: string, answer: Answer, host: string, isRefused: boolean, message: string]>([
  ['a wrong key', 401, 'q.example', true, '[401]: Invalid Key'],
  ['a refusal inside a good answer', { code: '402' }, 'q.example', true, '[402]: 402'],
  ['a host that is none', 200, 'q.example@evil.example', true, '[400]'],
  ['a path behind the host', 200, 'q.example/evil', true, '[400]'],
  ['too many questions', 429, 'q.example', false, '[429]'],
  ['a bad day', 503, 'https://q.example:8443/', false, '[503]'],
  ['silence', null, 'q.example', false, '等不到'],
])('after %s the other service stands in', async (_what, answer, host, isRefused, message) => {
  answers['q.example'] = answer;
  const { source, standsIn } = await ask({ source: 'qweather', host });
  expect([source, standsIn]).toEqual(['open-meteo', isRefused ? 'qweather' : undefined]);
  expect(vi.mocked(console.warn).mock.calls.join()).toContain(message);
  // The odd hosts are turned down before a request is made, so the key is never sent there.
  expect(asked.filter((url) => url.includes('evil'))).toEqual([]);
});

// The age is silent after 24 minutes and shown after 36. Three hours later it is 00:40, and 21:40
// was yesterday.
test('an old record says its age, without the hours and days that have passed', async () => {
  const entry = await ask();
  const ts = entry.ts!;
  const after = (hours: number) => presentWeather(entry, ts + hours * HOUR)!;
  expect([after(0.4).updated, after(0.6).updated, after(3).updated]).toEqual(['', '更新于 21:40', '更新于 昨天 21:40']);
  // The first hour of the next day isn't tomorrow any more.
  expect(after(3).record.hourly[0]).toMatchObject({ time: '00:00', date_label: '' });
  // The 24 hours end at 21:00 on the 5th, and 30 hours later it is 03:40 on the 6th. After 60
  // hours it is the 7th, which still counts as a day to show.
  expect(after(30).record.hourly).toEqual([]);
  expect(after(60).record.forecast.map(({ date }) => date)).toEqual(['2026-03-07']);
  expect(presentWeather({}, ts)).toBeNull();

  const isUsable = (change: WeatherCache, minutes: number) =>
    isWeatherCacheUsable({ ...entry, ...change }, ts + minutes * 60_000);
  // An entry from the future, as after the clock was set back, is as unusable as one older than
  // half an hour.
  expect([isUsable({}, 29), isUsable({}, 31), isUsable({}, -600)]).toEqual([true, false, false]);
  // Youth alone isn't enough: without its first five hours the record is refused after one minute.
  expect(isUsable({ data: { ...entry.data!, hourly: entry.data!.hourly.slice(5) } }, 1)).toBe(false);
});

// The scale goes from -10 to 45, so 18 lies at 28 / 55 = 0.509, and values beyond the ends stay at
// the ends. A range from 0 to 10 begins at 10 / 55 and is as wide, 18.2% both times.
test('gauge, ranges and curve', () => {
  expect([-20, -10, 18, 45, 60, '--' as const].map((temp) => Number(fractionOf(temp).toFixed(3)))).toEqual([
    0, 0, 0.509, 1, 1, 0,
  ]);
  expect(ticks(fractionOf(18)).filter(({ isLit }) => isLit)).toHaveLength(6);
  expect(arcPath(1)).toBe('M20.00 86.00A64 64 0 0 1 148.00 86.00');
  expect(rangeOf(0, 10)).toEqual({ left: '18.2%', width: '18.2%' });
  const hours = (...temps: (number | '--')[]) => temps.map((temp) => ({ temp })) as WeatherRecord['hourly'];
  // Hours are 48 apart. The gap keeps its place, so the third hour is at 24 + 2 * 48 = 120, and
  // the line runs straight over it.
  expect(curveOf(hours(1, '--', 3))?.line).toBe('M24 53.5L120 24.5');
  // A single temperature has no span to scale by and lies in the middle, halfway between 24.5 and
  // 53.5.
  expect(curveOf(hours(5))?.dots).toEqual([{ x: 24, y: 39 }]);
  expect(curveOf(hours('--'))).toBeNull();
});

// The tips are joined by a semicolon and closed by one full stop; without a tip the text is empty,
// with no stop. Neither '--' nor null may count as a number: a null temperature read as 0 would
// bring advice against the cold.
test.each([
  [{ code: 61, temp: 5, wind: 25, humidity: 95 }, '阵雨频繁，建议随身带伞；气温偏低，建议穿厚外套。'],
  [{ code: 0, temp: 22, wind: 5, humidity: 50 }, '天气晴朗，适合户外活动。'],
  [{ code: 4, temp: 20, wind: 10, humidity: 50 }, ''],
  [{ code: 4, temp: 31, wind: 10, humidity: 50 }, '天气较热，注意补水和防晒。'],
  [
    { code: 313, temp: 20, wind: 32, humidity: 50 },
    '有冻雨，路面会结冰，走路开车都要当心打滑；风力较大，注意高空坠物。',
  ],
  [{ code: 999, temp: '--', wind: '--', humidity: '--' }, ''],
  [{ code: 0, temp: null, wind: null, humidity: null }, '天气晴朗，适合户外活动。'],
] as const)('advice for %o', (readings, advice) => {
  expect(getWeatherAdvice(readings as unknown as WeatherRecord)).toBe(advice);
});

test('each of Open-Meteo’s codes has its words and a tip', () => {
  const codes = '0 1 2 3 45 48 51 53 55 56 57 61 63 65 66 67 71 73 75 77 80 81 82 85 86 95 96 99'
    .split(' ')
    .map(Number);
  const tipOf = (code: number) => getWeatherAdvice({ code } as WeatherRecord);
  // Comparing the failing codes with an empty list, rather than counting them, makes a failure
  // name the codes that lack words or a tip.
  expect(codes.filter((code) => getWeatherDesc(code).desc === '未知' || !tipOf(code))).toEqual([]);
  expect([66, 85].map((code) => getWeatherDesc(code).desc + tipOf(code))).toEqual([
    '冻雨有冻雨，路面会结冰，走路开车都要当心打滑。',
    '阵雪有雪，路面湿滑注意防滑。',
  ]);
});
