import { clamp, roundTo } from './numbers';
import { escapeRegex } from './text';
import { numberIn, plainDigits, plainSigns } from './written-numbers';

/** What a typed text means, or a word to the user on what to write. */
export type Reading<T = number> = { value: T; problem?: undefined } | { value?: undefined; problem: string };

/** What is asked for. */
export interface Expected {
  /** The value counts it: "kg", "元", "秒", "万字", "页". What is typed in another unit of its kind is converted. */
  unit?: string;
  min?: number;
  max?: number;
  /** The decimals that the value has at most; more of them are a mistake. */
  decimals?: number;
  /** Measured, not counted: what was converted is rounded to this many decimals. */
  rounded?: number;
  /** What one may write, in the user's words. */
  example?: string;
}

/** What fields hold whose form doesn't say more, by the names that `data-holds` knows. */
export const QUANTITIES = {
  number: {},
  whole: { decimals: 0 },
  money: { unit: '元', min: 0, max: 1e10, decimals: 2, example: '35、12块5 或 3万' },
  weight: { unit: 'kg', min: 20, max: 500, rounded: 2, example: '60.5 或 121斤' },
  muscle: { unit: 'kg', min: 5, max: 200, rounded: 2, example: '42.5 或 85斤' },
  height: { unit: 'cm', min: 50, max: 280, rounded: 1, example: '175 或 1米75' },
  waist: { unit: 'cm', min: 30, max: 300, rounded: 1, example: '78 或 2尺3' },
  bodyFat: { unit: '%', min: 2, max: 80, rounded: 2, example: '22.5' },
  energy: { unit: 'kcal', min: 300, max: 20_000, decimals: 0, example: '1800' },
} satisfies Readonly<Record<string, Expected>>;

/** Units of one kind, and how much each is. */
type Units = Readonly<Record<string, number>>;

const YUAN: Units = {
  元: 1,
  元整: 1,
  '¥': 1,
  块钱: 1,
  块: 1,
  圆: 1,
  rmb: 1,
  毛钱: 0.1,
  毛: 0.1,
  角: 0.1,
  分钱: 0.01,
  分: 0.01,
};
const SECONDS: Units = {
  ...{ 天: 86_400, 小时: 3600, 钟头: 3600, hours: 3600, hour: 3600, hr: 3600, h: 3600, 刻钟: 900 },
  ...{ 分钟: 60, 分: 60, minutes: 60, minute: 60, mins: 60, min: 60, m: 60 },
  ...{ 秒钟: 1, 秒: 1, seconds: 1, second: 1, secs: 1, sec: 1, s: 1, 毫秒: 0.001, ms: 0.001 },
};
const KINDS: readonly Units[] = [
  YUAN,
  { kg: 1000, 公斤: 1000, 千克: 1000, 斤: 500, 两: 50, 克: 1, g: 1, 磅: 453.59237, lbs: 453.59237, lb: 453.59237 },
  {
    ...{ km: 1000, 公里: 1000, 千米: 1000, 里: 500, 米: 1, m: 1, 尺: 1 / 3, 寸: 1 / 30 },
    ...{ cm: 0.01, 厘米: 0.01, 公分: 0.01, mm: 0.001, 毫米: 0.001 },
  },
  SECONDS,
  { '%': 1, 成: 10 },
  { kcal: 1, 大卡: 1, 千卡: 1, 卡路里: 1, 卡: 1 },
  { 日: 1, 号: 1 },
  { 月: 1, 月份: 1 },
];

const SCALES: Readonly<Record<string, number>> = { 千: 1000, 万: 10_000, 亿: 1e8 };
/** Their amounts are also given in the smaller unit that they hold a thousand of or more: "5k" of a goal in km. */
const SCALED = /^(?:k[mg]|公[里斤]|[千万亿].*)$/;
export const isScaled = (unit: string): boolean => SCALED.test(plainSigns(unit));
const HOLDS_SCALE = /[千万亿kw]/;

/** The units that may stand behind a number, and how much the expected one is. */
function unitsFor(name: string): { units: Units; size: number } {
  const units = KINDS.find((kind) => Object.hasOwn(kind, name));
  if (units) return { units, size: units[name]! };
  const size = SCALES[name.charAt(0)] ?? 1;
  const single = size > 1 ? name.slice(1) : '';
  return { units: { ...(name && { [name]: size }), ...(single && { [single]: 1 }) }, size };
}

/** "3", "一个", "半", "一个半". */
function timesIn(text: string): number | null {
  const whole = text.replace(/个$/, '');
  if (!whole.endsWith('半')) return numberIn(whole);
  const before = whole.slice(0, -1).replace(/个$/, '');
  const number = before ? numberIn(before) : 0;
  return number !== null && Number.isInteger(number) ? number + 0.5 : null;
}

/** A part of a sum, such as "1小时" or "3斤半". */
function partOf(units: Units): RegExp {
  const names = Object.keys(units)
    .sort((a, b) => b.length - a.length)
    // In "两斤" it is a number.
    .map((name) => (name === '两' ? '两(?=半?$)' : escapeRegex(name)));
  return new RegExp(`^(.+?)\\s*(${names.join('|')})(半?)\\s*`);
}

/** A bare number at the end counts the next smaller unit of time ("1小时20"), and decimals of all others ("12块5", "1米75"). */
function restOf(rest: string, units: Units, last: number): number | null {
  const digits = plainDigits(rest);
  if (!/^\d{1,2}$/.test(digits)) return null;
  if (units !== SECONDS) return Number(`0.${digits}`) * last;
  const isClock = (last === 3600 || last === 60) && Number(digits) < 60;
  return isClock ? (Number(digits) * last) / 60 : null;
}

/** "12块5", "一个半小时", "1小时20分": the parts from the largest. null: none, or something else is there, too. */
function sumIn(text: string, units: Units): number | null {
  const part = partOf(units);
  let sum = 0;
  let last = Number.POSITIVE_INFINITY;
  let rest = text;
  for (let found = part.exec(rest); found; found = part.exec(rest)) {
    const [all, amount, name, half] = found as unknown as [string, string, string, string];
    const [times, size] = [timesIn(amount), units[name]!];
    if (times === null || size >= last || (half && !Number.isInteger(times))) return null;
    sum += (times + (half ? 0.5 : 0)) * size;
    // "1.5小时20" and "一斤半3" say nothing.
    last = Number.isInteger(times) && !half ? size : 0;
    rest = rest.slice(all.length);
  }
  if (last === Number.POSITIVE_INFINITY) return null;
  if (!rest) return sum;
  const more = restOf(rest, units, last);
  return last && more !== null ? sum + more : null;
}

function amountIn(text: string, unit: string, min: number): number | null {
  const { units, size } = unitsFor(unit);
  const bare = numberIn(text);
  // Nobody is 1.75 cm tall, but one may grow by it.
  if (bare !== null && unit === 'cm' && bare < Math.min(min, 3) && !Number.isInteger(bare)) return bare * 100;
  if (bare !== null) return SCALED.test(unit) && HOLDS_SCALE.test(text) ? bare / size : bare;
  const sum = Object.keys(units).length > 0 ? sumIn(text, units) : null;
  return sum === null ? null : sum / size;
}

/**
 * Reads an amount as people write it, in a field, in the chat or in a model's answer. Ranges, sums and half of an amount
 * aren't guessed at.
 */
export function readQuantity(typed: unknown, expected: Expected = {}): Reading {
  const { unit = '', min = 0, max = Number.MAX_SAFE_INTEGER, decimals, rounded, example } = expected;
  const name = plainSigns(unit);
  const text = plainSigns(String(typed ?? ''))
    .replace(/^百分之(.+)$/, '$1%')
    .replace(name === '元' ? /^(?:¥|rmb|人民币)\s*/ : '', '');
  const amount = amountIn(text, name, min);
  if (amount === null) return { problem: `没看懂，写成 ${example ?? `${clamp(30, min, max)}${unit}`} 这样就好` };
  // Binary remainders, such as those of a third.
  const value = rounded === undefined ? Number(amount.toPrecision(15)) : roundTo(amount, rounded);
  if (decimals !== undefined && roundTo(value, decimals) !== value)
    return { problem: decimals ? `最多写 ${decimals} 位小数` : '这里要写整数' };
  if (value >= min && value <= max) return { value };
  const limit = value < min ? `这里最少 ${min}${unit}` : `这里最多 ${max}${unit}`;
  return { problem: `${value}${unit} 好像不对，${example ? `写成 ${example} 这样就好` : limit}` };
}

/** A number that is stored, or comes out of a file or from a service: it may be a text, and below zero. */
export function readNumber(value: unknown): number | null {
  if (typeof value !== 'string') return typeof value === 'number' && Number.isFinite(value) ? value : null;
  const [, sign, amount = ''] = /^([+-]?)(.*?)%?$/s.exec(plainSigns(value)) ?? [];
  const number = readQuantity(amount, { unit: '元' }).value;
  return number === undefined ? null : sign === '-' ? -number : number;
}
