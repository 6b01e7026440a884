import { twoDigits } from './numbers';
import type { Reading } from './quantities';
import { numberIn, plainSigns } from './written-numbers';

const DIGIT = '[\\d零〇一二两三四五六七八九十]';
const NUMBER = `${DIGIT}{1,3}`;
const PART = '凌晨|清晨|早上|早晨|今早|上午|早|中午|下午|午后|傍晚|晚上|今晚|晚|夜里|半夜|深夜';
/** "15:30", "下午3点半", "晚上八点一刻", "3:30 pm". "3点5" and "15:3" may be half of a time. */
const SAID = new RegExp(
  `(${PART})?\\s*(?<![\\d.:第])(${NUMBER})\\s*([:点时])\\s*(?:钟|整|(半|[一三]刻|${NUMBER}分|${DIGIT}{2,3})(?!\\d))?(?::00)?\\s*([ap]\\.?m\\.?)?`,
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
  if (part === '中午') return number < 3 ? number + 12 : number;
  if (!part || number > 12) return number;
  if (/夜/.test(part) && number < 6) return number;
  const isNight = /[晚夜]/.test(part);
  if (isNight && (number === 12 || number < 5)) return null;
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

/** The first time of day in a running text, and the words that say it. "早一点" is none. */
export function timeIn(text: string): { time: string; words: string } | null {
  const found = SAID.exec(text);
  const time = found && timeOf(found).value;
  const words = found?.[0].trim() ?? '';
  return time && !/^[早晚]?一点$/.test(words) ? { time, words } : null;
}
