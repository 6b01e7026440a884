const DIGITS: Readonly<Record<string, string>> = Object.fromEntries(
  ['零〇', '一壹', '二两贰', '三叁', '四肆', '五伍', '六陆', '七柒', '八捌', '九玖'].flatMap((names, digit) =>
    [...names].map((name) => [name, String(digit)]),
  ),
);
const CHINESE_DIGITS = `[${Object.keys(DIGITS).join('')}]`;

/** From the largest: what stands before one is multiplied, what stands behind it is added. */
const MULTIPLES: readonly (readonly [names: RegExp, size: number])[] = [
  [/[亿億]/, 1e8],
  [/[万萬w]/, 1e4],
  [/[千仟k]/, 1e3],
  [/[百佰]/, 100],
  [/[十拾]/, 10],
];

const PLAIN = /^(?:\d{1,3}(?:[, ]\d{3})+|\d+)?(?:\.\d+)?$/;

/** "两三" and "七八" mean one or the other, and "三五百" is no sum. */
const ABOUT = new RegExp(
  `(?<![点.]|${CHINESE_DIGITS})(?![零〇])${CHINESE_DIGITS}(?![零〇])${CHINESE_DIGITS}(?!${CHINESE_DIGITS})`,
);

/** Full-width signs and the true minus as the plain ones, in lower case and without blanks around. */
export const plainSigns = (text: string): string =>
  text.normalize('NFKC').replaceAll('。', '.').replaceAll('−', '-').trim().toLowerCase();

/** Full-width signs as those that they stand for, each in its place. */
export const withPlainSigns = (text: string): string =>
  text.replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0)).replaceAll('　', ' ');

/** Chinese digits as the plain ones. */
export const plainDigits = (text: string): string =>
  text.replace(new RegExp(CHINESE_DIGITS, 'g'), (name) => DIGITS[name]!);

/**
 * A number as people write it: "1,200.50", "１．５万", "三千", "两百五", "3万5". null for what can't be read whole, such as
 * "30-40", "12+5" or "12.".
 */
export function numberIn(text: string): number | null {
  const written = plainSigns(text);
  if (ABOUT.test(written)) return null;
  const number = numberFrom(plainDigits(written.replace(/个(?=[万亿])/, '')).replace(/(?<=[\d十百千万])点(?=\d)/, '.'));
  // 1.1 times 10,000 would be 11000.000000000002.
  return number !== null && Number.isFinite(number) ? Number(number.toPrecision(15)) : null;
}

function numberFrom(text: string): number | null {
  if (PLAIN.test(text)) return text ? Number(text.replace(/[, ]/g, '')) : null;
  const found = MULTIPLES.find(([names]) => names.test(text));
  if (!found) return null;
  const [names, size] = found;
  const at = text.search(names);
  const head = text.slice(0, at).trimEnd();
  const times = head || size !== 10 ? numberFrom(head) : 1;
  const rest = restOf(text.slice(at + 1).trimStart(), size);
  if (times === null || rest === null || (rest > 0 && !Number.isInteger(times))) return null;
  return times * size + rest;
}

/** What stands behind a multiple: "3万5" is 35,000, "一万零五" 10,005. "3万50" may be half of "3万5000". */
function restOf(text: string, size: number): number | null {
  if (!text) return 0;
  if (/^[1-9]$/.test(text)) return (Number(text) * size) / 10;
  const isWhole = !/^\d+$/.test(text) || text.startsWith('0') || 10 ** text.length === size;
  const rest = isWhole ? numberFrom(text) : null;
  return rest !== null && rest < size ? rest : null;
}
