import { twoDigits } from './numbers';
import type { Reading } from './quantities';
import { numberIn, plainSigns, withPlainSigns } from './written-numbers';

const DIGIT = '[\\d零〇一二两三四五六七八九十]';
const NUMBER = `${DIGIT}{1,3}`;
const PART = '凌晨|清晨|早上|早晨|今早|上午|早|中午|下午|午后|傍晚|晚上|今晚|晚|夜里|半夜|深夜';
/** "15:30", "下午3点半", "晚上八点一刻", "3:30 pm". "3点5" and "15:3" may be half of a time. */
const SAID = new RegExp(
  `(?:(${PART})\\s*)?(?<![\\d.:第])(${NUMBER})\\s*([:点时]|(?=\\s*[ap]\\.?m(?![a-z])))\\s*(?:钟|整|(半|[一三]刻|${NUMBER}分|${DIGIT}{2,3})(?!\\d))?(?::00)?\\s*([ap]\\.?m\\.?)?`,
);
const ALL = new RegExp(`^${SAID.source}$`);

const UNREAD = '没看懂，写成 15:30 或 下午3点半 这样就好';
/** "今天晚上12点" is tomorrow's 0:00 for the clock, and today's for who says it. */
const MIDNIGHT = '半夜的时间请写成 0:30 这样，算在第二天';

function minuteOf(text: string | undefined, sign: string): number | null {
  if (!text) return sign === ':' ? null : 0;
  if (text === '半') return 30;
  if (text.endsWith('刻')) return text === '一刻' ? 15 : 45;
  const number = numberIn(text.replace('分', ''));
  return number !== null && number < 60 ? number : null;
}

/** The hour of 24 that "下午3点" or "12 am" means. null: none, or one whose day isn't clear. */
function hourOf(number: number, part = '', half = ''): number | null {
  if (half) return number >= 1 && number <= 12 ? (number % 12) + (half.startsWith('p') ? 12 : 0) : null;
  if (number > 23) return null;
  if (/[晨早]|上午/.test(part)) return number <= 12 ? number % 12 || (part === '凌晨' ? 0 : 12) : null;
  if (part === '中午') return number < 3 ? number + 12 : number > 9 ? number : null;
  if (!part || number > 12) return number;
  if (/夜/.test(part) && number < 6) return number;
  const isNight = /[晚夜]/.test(part);
  if (number === 0 || (isNight && (number === 12 || number < 5))) return null;
  return number === 12 ? 12 : number + 12;
}

function timeOf(found: RegExpExecArray): Reading<string> {
  const [, part, hourText, sign, minuteText, half] = found as unknown as string[];
  const [number, minute] = [numberIn(hourText!), minuteOf(minuteText, sign!)];
  if (number === null || minute === null) return { problem: UNREAD };
  const hour = hourOf(number, part, half);
  if (hour !== null) return { value: `${twoDigits(hour)}:${twoDigits(minute)}` };
  return { problem: number <= 12 || number === 24 ? MIDNIGHT : UNREAD };
}

/** Reads a time of day as people write it, as "15:30". A bare "8" is 8 o'clock. */
export function readTime(typed: unknown): Reading<string> {
  const text = plainSigns(String(typed ?? ''))
    .replace(/^(\d{1,2})[.h](\d{2})$/, '$1:$2')
    .replace(/^(\d{1,2})(\d{2})$/, '$1:$2')
    .replace(new RegExp(`^((?:${PART})?\\s*${NUMBER})(?=$|\\s*[ap]\\.?m)`), '$1点');
  const found = ALL.exec(text);
  return found ? timeOf(found) : { problem: UNREAD };
}

/** Where a time of day stands in a text, and which one. null: that isn't clear. */
export interface SpokenTime {
  time: string | null;
  index: number;
  length: number;
}

/** "3点" in "3点开会" is in the afternoon, and in "写3点建议" none at all. */
const EARLY = /^[1-6一二两三四五六](?!\d)/;
/** "9-11点", "15:00到16:00". */
const RANGE_BEFORE = new RegExp(`${DIGIT}点?\\s*[-~—到至]\\s*$`);
const RANGE_BEHIND = new RegExp(`^\\s*[-~—到至]\\s*(?:${PART})?\\s*${DIGIT}`);

/** The first time of day in a running text. "早一点" is none. A part of the day counts from where it stands: "今晚和小王8点吃饭". */
export function timeIn(text: string): SpokenTime | null {
  const plain = withPlainSigns(text).toLowerCase();
  const found = SAID.exec(plain);
  if (!found || /^[早晚]?一点$/.test(found[0].trim())) return null;
  const { index, 0: words } = found;
  const before = plain.slice(0, index);
  const isRange = RANGE_BEFORE.test(before) || RANGE_BEHIND.test(plain.slice(index + words.length));
  const said = [...before.matchAll(new RegExp(PART, 'g'))].at(-1)?.[0];
  found[1] ??= said!;
  const isOpen = !found[1] && !found[5] && EARLY.test(words.trim());
  return { time: isRange || isOpen ? null : (timeOf(found).value ?? null), index, length: words.length };
}
