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

/** Every place of a word in a text; both in lower case. A long number counts however its digits are grouped. */
export function placesOf(word: string, text: string): Span[] {
  const plain = word.replace(/(?<=\d)[ \u00A0-](?=\d)/g, '');
  if (/\d{7}/.test(plain)) {
    const source = escapeRegex(plain).replace(/(?<=\d)(?=\d)/g, GAP);
    return [...text.matchAll(new RegExp(source, 'g'))].map(({ 0: found, index }) => [index, index + found.length]);
  }
  const spans: Span[] = [];
  for (let at = word ? text.indexOf(word) : -1; at >= 0; at = text.indexOf(word, at + word.length)) {
    spans.push([at, at + word.length]);
  }
  return spans;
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
