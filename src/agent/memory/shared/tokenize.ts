import { plainText } from '../../../base/data/shared/sayings';
import { escapeRegex } from '../../../base/data/shared/text';

/** What can be searched for in a text: runs of kana, Chinese and Hangul, and ASCII words. */
const RUNS = /([\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af\uf900-\ufaff]+)|\w+/g;

/** ASCII words in lower case; of a wide run each character and each pair, since no blanks part its words. */
export function tokenize(text: string): string[] {
  return [...text.matchAll(RUNS)].flatMap(([run, wide]) => {
    if (!wide) return run.toLowerCase();
    const units = wide.split('');
    return [...units, ...units.slice(1).map((unit, i) => units[i]! + unit)];
  });
}

/** What tells one statement from another: "用户" stands in nearly all of them, and single characters in any text. */
export const pairsOf = (text: string): ReadonlySet<string> =>
  new Set(tokenize(text.replaceAll('用户', ' ')).filter((token) => token.length > 1));

/** How much of one text's pairs another one has, from 0 to 1. */
export const shareIn = (others: ReadonlySet<string>, pairs: ReadonlySet<string>): number =>
  [...pairs].filter((pair) => others.has(pair)).length / (pairs.size || 1);

/** Where a text says something, or -1. A word or a number within a longer one is another: "Java" isn't "JavaScript". */
export const placeIn = (text: string, part: string): number =>
  text.search(
    new RegExp(`${/^\w/.test(part) ? '(?<!\\w)' : ''}${escapeRegex(part)}${/\w$/.test(part) ? '(?!\\w)' : ''}`),
  );

export const holds = (text: string, part: string): boolean => placeIn(text, part) >= 0;

/** Enough for the same thing in somewhat other words. */
const ABOUT = 0.6;

/** Tells of subjects whether a text may speak of them. */
export function aboutIn(text: string): (subject: string) => boolean {
  const [plain, pairs] = [plainText(text), pairsOf(text)];
  return (subject) => holds(plain, plainText(subject)) || shareIn(pairs, pairsOf(subject)) >= ABOUT;
}

export const isAbout = (text: string, subject: string): boolean => aboutIn(text)(subject);
