import { escapeRegex } from '../../../../base/data/shared/text';
import type { SensitiveRule } from '../../../../shell/bridge/shared/types';
import { GAP } from '../../shared/personal-numbers';
import type { Span } from './patterns';

/** A place in a text that is kept from the model. */
export interface SensitiveHit {
  /** Of a vault entry "vault:" and its id. */
  ruleId: string;
  name: string;
  /** UTF-16 units; the end lies behind the last one. */
  start: number;
  end: number;
  plaintext: string;
  kind: 'rule' | 'entry';
}

export type Source = Pick<SensitiveHit, 'ruleId' | 'name' | 'kind'>;

export const sourceOfRule = ({ id, name }: SensitiveRule): Source => ({ ruleId: id, name, kind: 'rule' });

/** With full-width forms and blanks as their usual ones. Every character keeps its place. */
export function normalizeForDetect(text: string): string {
  return text.replace(/[\u3000\uFF01-\uFF5E]/g, (wide) =>
    wide === '\u3000' ? ' ' : String.fromCharCode(wide.charCodeAt(0) - 0xfee0),
  );
}

/** In lower case, every character in its place: those whose small form is longer stay as they are. */
export function foldCase(text: string): string {
  // Only these ranges have letters with a small form; Chinese text is passed over quickly.
  return text.replace(/[A-Z]+|[\x80-\u2DFF\uA640-\uABFF]/g, (part) => {
    const lower = part.toLowerCase();
    return lower.length === part.length ? lower : part;
  });
}

/** Long runs of them would take for ever. */
const BACKSLASHES = '\\\\{1,8}';

/** How a sign may be written in JSON, in a command and in an address, as the source of an expression. */
function formsOf(sign: string): string {
  if (/[a-z\d]/.test(sign)) return sign;
  const units = sign.split('').map((unit) => `${BACKSLASHES}u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`);
  const bytes = [...Buffer.from(sign)].map((byte) => `%${byte.toString(16).padStart(2, '0')}`);
  const plain = { '\\': BACKSLASHES, '\n': `\\r?\\n|${BACKSLASHES}n` }[sign] ?? escapeRegex(sign);
  return `(?:${plain}|${units.join('')}|${bytes.join('')})`;
}

/**
 * Finds every place of a word in texts; all in lower case. A long number counts however its digits are grouped, and a
 * sign however it is escaped.
 */
export function finderOf(word: string): (text: string) => Span[] {
  const plain = word.replace(/(?<=\d)[ \u00A0-](?=\d)/g, '');
  const isNumber = /\d{7}/.test(plain);
  const mayBeEscaped = /[^a-z\d]/.test(word);
  let pattern: RegExp | undefined;
  return (text) => {
    if (isNumber || (mayBeEscaped && /[\\%]/.test(text))) {
      pattern ??= new RegExp(sourceOf(isNumber ? plain : word, isNumber), 'g');
      return [...text.matchAll(pattern)].map(({ 0: found, index }) => [index, index + found.length]);
    }
    const spans: Span[] = [];
    for (let at = word ? text.indexOf(word) : -1; at >= 0; at = text.indexOf(word, at + word.length)) {
      spans.push([at, at + word.length]);
    }
    return spans;
  };
}

function sourceOf(word: string, hasGaps: boolean): string {
  const signs = [...word];
  const between = (sign: string, before = ''): string => {
    if (/\d/.test(sign) && /\d/.test(before)) return hasGaps ? GAP : '';
    return before && /[^a-z\d\\]/.test(sign) ? '\\\\{0,8}' : '';
  };
  return signs.map((sign, at) => between(sign, signs[at - 1]) + formsOf(sign)).join('');
}

/**
 * The hits in the order of the text. Of those that overlap the earliest stays whole, and of those the longest; of the
 * others stays what lies behind it.
 */
export function withoutOverlaps(hits: readonly SensitiveHit[]): SensitiveHit[] {
  const sorted = [...hits].sort((a, b) => a.start - b.start || b.end - a.end);
  let end = 0;
  return sorted.flatMap((hit) => {
    if (hit.end <= end) return [];
    const start = Math.max(hit.start, end);
    end = hit.end;
    return { ...hit, start, plaintext: hit.plaintext.slice(start - hit.start) };
  });
}
