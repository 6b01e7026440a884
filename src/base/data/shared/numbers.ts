const MONEY = ['块钱', '元', '块', '圆', '%'];
const MULTIPLES: Readonly<Record<string, number>> = { k: 1000, 千: 1000, w: 10_000, 万: 10_000 };
const NUMBER = /^([+-]?)¥? ?(\d{1,3}(?:[, ]\d{3})+|\d*)(\.\d*)? ?([k千w万]?)$/;

/**
 * Reads a number as people write it: "1,200.50", "３万", "1.5k", "¥20", "12元". null for what can't be read whole, such as
 * "12块5": half of an amount is worse than none. `units` are the words that may stand behind it.
 */
export function readNumber(value: unknown, units: readonly string[] = MONEY): number | null {
  if (typeof value !== 'string') return typeof value === 'number' && Number.isFinite(value) ? value : null;
  const text = value.normalize('NFKC').replaceAll('。', '.').trim().toLowerCase();
  const unit = units.find((word) => word && text.endsWith(word.toLowerCase())) ?? '';
  const parts = NUMBER.exec(text.slice(0, text.length - unit.length).trimEnd());
  if (!parts || !/\d/.test(text)) return null;
  const [, sign, whole = '', decimals = '', multiple = ''] = parts;
  const number = Number(whole.replace(/[, ]/g, '') + decimals) * (MULTIPLES[multiple] ?? 1);
  // 1.1 times 10,000 would be 11000.000000000002.
  return Number.isFinite(number) ? Number(number.toPrecision(15)) * (sign === '-' ? -1 : 1) : null;
}

/** Rounded to `digits` decimals, halves away from zero, free of binary remainders such as 1.005. */
export function roundTo(value: number, digits: number): number {
  const factor = 10 ** digits;
  return (Math.sign(value) * Math.round(Math.abs(value) * factor + 1e-9)) / factor;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** "07", as in dates and times. */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

const SIZE_UNITS = ['B', 'KB', 'MB', 'GB'];

/** "12 B", "1.5 KB", "2.0 MB"; `isShort`: "2 MB". */
export function sizeText(bytes: number, isShort = false): string {
  const power = bytes < 1 ? 0 : Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), SIZE_UNITS.length - 1);
  const size = (bytes / 1024 ** power).toFixed(power === 0 ? 0 : 1);
  return `${isShort ? Number(size) : size} ${SIZE_UNITS[power]}`;
}
