/**
 * Translates the weather codes of both sources into an icon and a Chinese description. Each source
 * has a compact text that table() parses into a map when the module loads, and one lookup that
 * reads it. The sources number their weather differently, so a code must go to the lookup of its
 * own source.
 */
interface WeatherSign {
  icon: string;
  desc: string;
}

const UNKNOWN: WeatherSign = { icon: '🌡', desc: '未知' };

/** "0 ☀️ 晴, 1 🌤 少云" as a table. */
function table(text: string): ReadonlyMap<number, WeatherSign> {
  // A comma may be followed by a line break, so any white space after it is taken along.
  const entries = text.trim().split(/,\s*/);
  return new Map(
    entries.map((entry) => {
      // Single blanks part the fields: a blank inside a description would cut off its rest.
      const [code, icon, desc] = entry.split(' ') as [string, string, string];
      return [Number(code), { icon, desc }];
    }),
  );
}

/** Open-Meteo's codes, those of the WMO. */
const WMO_CODES = table(`
  0 ☀️ 晴, 1 🌤 少云, 2 ⛅ 多云, 3 ☁️ 阴, 45 🌫 雾, 48 🌫 霜雾, 51 🌦 小雨, 53 🌦 中雨, 55 🌧 大雨, 56 🌧 冻毛毛雨,
  57 🌧 冻毛毛雨, 61 🌧 阵雨, 63 🌧 中雨, 65 🌧 大雨, 66 🌧 冻雨, 67 🌧 强冻雨, 71 🌨 小雪, 73 🌨 中雪, 75 ❄️ 大雪, 77 🌨 米雪,
  80 🌦 阵雨, 81 🌧 中阵雨, 82 ⛈ 大阵雨, 85 🌨 阵雪, 86 ❄️ 大阵雪, 95 ⛈ 雷暴, 96 ⛈ 雷暴+冰雹, 99 ⛈ 强雷暴`);

const QWEATHER_CODES = table(`
  100 ☀️ 晴, 101 🌤 多云, 102 ⛅ 少云, 103 ⛅ 晴间多云, 104 ☁️ 阴,
  150 ☀️ 晴, 151 🌤 多云, 152 ⛅ 少云, 153 ⛅ 晴间多云, 154 ☁️ 阴,
  300 🌦 阵雨, 301 🌧 强阵雨, 302 ⛈ 雷阵雨, 303 ⛈ 强雷阵雨, 304 ⛈ 雷阵雨伴冰雹, 305 🌦 小雨, 306 🌧 中雨, 307 🌧 大雨,
  308 🌧 极端降雨, 309 🌦 毛毛雨, 310 🌧 暴雨, 311 🌧 大暴雨, 312 🌧 特大暴雨, 313 🌧 冻雨, 314 🌧 小到中雨,
  315 🌧 中到大雨, 316 🌧 大到暴雨, 317 🌧 暴雨到大暴雨, 318 🌧 大暴雨到特大暴雨, 350 🌦 阵雨, 351 🌧 强阵雨, 399 🌧 雨,
  400 🌨 小雪, 401 🌨 中雪, 402 ❄️ 大雪, 403 ❄️ 暴雪, 404 🌨 雨夹雪, 405 🌨 雨雪天气, 406 🌨 阵雨夹雪, 407 🌨 阵雪,
  408 🌨 小到中雪, 409 🌨 中到大雪, 410 ❄️ 大到暴雪, 456 🌨 阵雨夹雪, 457 🌨 阵雪, 499 🌨 雪,
  500 🌫 薄雾, 501 🌫 雾, 502 🌫 霾, 503 🌫 扬沙, 504 🌫 浮尘, 507 🌫 沙尘暴, 508 🌫 强沙尘暴, 509 🌫 浓雾, 510 🌫 强浓雾,
  511 🌫 中度霾, 512 🌫 重度霾, 513 🌫 严重霾, 514 🌫 大雾, 515 🌫 特强浓雾,
  800 🌙 新月, 801 🌒 蛾眉月, 802 🌓 上弦月, 803 🌔 盈凸月, 804 🌕 满月, 805 🌖 亏凸月, 806 🌗 下弦月, 807 🌘 残月,
  900 🌡 热, 901 ❄️ 冷, 999 🌡 未知`);

/**
 * The map doesn't convert: 0 finds 晴, the text '0' finds UNKNOWN.
 */
export const getWeatherDesc = (code: unknown): WeatherSign => WMO_CODES.get(code as number) ?? UNKNOWN;
export const getQWeatherDesc = (code: unknown): WeatherSign => QWEATHER_CODES.get(code as number) ?? UNKNOWN;
