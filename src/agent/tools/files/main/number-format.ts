/** Days count from the end of 1899, in workbooks of old Macs from 1904 on. */
const [FIRST_DAY, FIRST_DAY_1904] = [Date.UTC(1899, 11, 30), Date.UTC(1904, 0, 1)];

/** Formats that every program knows by number. Those of dates may look otherwise in other countries. */
const BUILT_IN: Readonly<Record<number, string>> = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  9: '0%',
  10: '0.00%',
  18: 'h:mm',
  19: 'h:mm:ss',
  20: 'h:mm',
  21: 'h:mm:ss',
  22: 'yyyy-m-d h:mm',
  32: 'h:mm',
  33: 'h:mm:ss',
  37: '#,##0',
  38: '#,##0',
  39: '#,##0.00',
  40: '#,##0.00',
  45: 'mm:ss',
  46: '[h]:mm:ss',
  47: 'mm:ss',
  55: 'h:mm',
  56: 'h:mm:ss',
};
const isBuiltInDate = (id: number): boolean =>
  (id >= 14 && id <= 17) || (id >= 27 && id <= 36) || (id >= 50 && id <= 58);

export const builtInFormat = (id: number): string => BUILT_IN[id] ?? (isBuiltInDate(id) ? 'yyyy-m-d' : '');

/** Without texts, colours and countries: what is left are signs with a meaning. */
const bare = (code: string): string => code.replace(/"[^"]*"|\\.|[_*].|\[(?!(?:h+|m+|s+)\])[^\]]*\]/gi, '');

/** A number as a workbook shows it. Dates are written in one way, whatever the format's order. */
export function formattedNumber(number: number, written: string, is1904 = false): string {
  // Chinese programs also write "\." as "!.", as in `0!.0,"万"`.
  const code = written.replace(/("[^"]*")|!(?=\.)/g, (_, quoted?: string) => quoted ?? '\\');
  const signs = bare(code).split(';')[0]!;
  if (!code || /general|@/i.test(signs)) return plainNumber(number);
  if (/[dmyhs]|aaa/i.test(signs)) return moment(number, signs, is1904);
  return amount(number, code) ?? plainNumber(number);
}

/** No program shows more than 15 digits, so that 0.1 + 0.2 is 0.3. */
const plainNumber = (number: number): string => String(Number(number.toPrecision(15)));

const two = (value: number): string => String(value).padStart(2, '0');

function moment(days: number, signs: string, is1904: boolean): string {
  const seconds = Math.round(days * 24 * 60 * 60);
  const hasSeconds = /s/i.test(signs);
  const clock = (hours: string, rest: number): string =>
    `${hours}:${two(Math.floor(rest / 60) % 60)}${hasSeconds ? `:${two(rest % 60)}` : ''}`;
  if (/\[/.test(signs)) {
    const length = Math.abs(seconds);
    return (seconds < 0 ? '-' : '') + clock(String(Math.floor(length / 3600)), length);
  }
  const date = new Date((is1904 ? FIRST_DAY_1904 : FIRST_DAY) + seconds * 1000);
  if (Number.isNaN(date.getTime())) return '';
  const [day, time] = date.toISOString().split(/[T.]/) as [string, string];
  // Beside hours and seconds "m" means minutes.
  const isTime = /[hs]/i.test(signs);
  const isDate = /[yd]/i.test(signs) || !isTime;
  const shown = time.slice(0, hasSeconds ? 8 : 5);
  return [isDate && day, isTime && shown].filter(Boolean).join(' ');
}

/** null for formats such as fractions, which nobody misses. */
function amount(number: number, code: string): string | null {
  const sections = code.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/);
  const section = (number < 0 ? sections[1] : number === 0 ? sections[2] : undefined) ?? sections[0]!;
  const own = number < 0 && sections[1] !== undefined;
  const whole = section.replace(/\[\$([^\]-]*)[^\]]*\]/g, '"$1"').replace(/\[[^\]]*\]|[_*]./g, '');
  const signsOf = (text: string): string => text.replace(/"[^"]*"|\\./g, (quoted) => ' '.repeat(quoted.length));
  // Each comma behind all digits stands for a thousand, as in `0.0,"千"`.
  const { 0: commas = '', index = 0 } = /(?<=[#0?.]),+(?!.*[#0?])/.exec(signsOf(whole)) ?? {};
  const plain = whole.slice(0, index) + whole.slice(index + commas.length);
  const scaled = number / 1000 ** commas.length;
  const places = signsOf(plain);
  if (/^[^.,%/]*[#0?][^#0?.,%/]+[#0?][^/]*$/.test(places)) return filledIn(scaled, plain, places);
  const [digits] = /[#0?][#0?,]*(?:\.[#0?]*)?/.exec(places) ?? [];
  if (digits === undefined) return /[E/]/.test(bare(plain)) ? null : withoutQuotes(plain);
  if (/E[+-]|[#0?] *\/ *[#0?\d]/i.test(bare(plain))) return null;
  const [integer, decimals = ''] = digits.split('.') as [string, string?];
  const isShare = bare(plain).includes('%');
  const value = Math.abs(scaled) * (isShare ? 100 : 1);
  const least = (places: string): number => places.match(/0/g)?.length ?? 0;
  const [before, after = ''] = value.toFixed(Math.min(decimals.length, 20)).split('.') as [string, string?];
  const padded = before.replace(/^0$/, least(integer) > 0 ? '0' : '').padStart(least(integer), '0');
  const grouped = /,[#0?]/.test(integer) ? padded.replace(/\B(?=(?:\d{3})+$)/g, ',') : padded;
  const fraction = after.replace(new RegExp(`(?<=^.{${least(decimals)}}.*)0+$`), '');
  const isNegative = number < 0 && !own && /[1-9]/.test(before + after);
  const written = `${grouped || (fraction ? '' : '0')}${fraction && `.${fraction}`}`;
  const at = places.indexOf(digits);
  const sign = isNegative ? '-' : '';
  return sign + withoutQuotes(plain.slice(0, at)) + written + withoutQuotes(plain.slice(at + digits.length));
}

/** Digits between other signs, as in "000-0000-0000". */
function filledIn(number: number, plain: string, places: string): string {
  const digits = [...Math.abs(number).toFixed(0)];
  const first = places.search(/[#0?]/);
  let written = '';
  for (let at = plain.length - 1; at >= 0; at--) {
    const isPlace = /[#0?]/.test(places[at]!);
    written = (isPlace ? (digits.pop() ?? (places[at] === '0' ? '0' : '')) : plain[at]) + written;
    if (at === first) written = digits.splice(0).join('') + written;
  }
  return (number < 0 ? '-' : '') + withoutQuotes(written);
}

const withoutQuotes = (text: string): string => text.replace(/"([^"]*)"|\\(.)/g, '$1$2').trim();
