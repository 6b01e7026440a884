import { computeDiff } from './line-diff';

const STRAIGHT_QUOTES: Readonly<Record<string, string>> = { '‘': "'", '’': "'", '“': '"', '”': '"' };
const CURLY_PAIRS = [
  ['‘', '’'],
  ['“', '”'],
] as const;

export const normalizeQuotes = (value: string): string => value.replace(/[‘’“”]/g, (quote) => STRAIGHT_QUOTES[quote]!);

const isCurly = (piece: string): boolean => /^[‘’“”]$/.test(piece);
const isQuote = (piece: string): boolean => /^["'‘’“”]$/.test(piece);

/** A quote as the search has it, and as it stands in the file. `line`: what else is written there. */
interface Quote {
  written: string;
  found: string;
  line: string;
}

/**
 * The replacement with its quotes as the file has them: those that it shares with the search are the file's own, others
 * are written like these. null where that can't be told.
 */
export function preserveQuoteStyle(oldString: string, actualOldString: string, newString: string): string | null {
  const [old, now] = [piecesOf(oldString), piecesOf(newString)];
  let end = 0;
  const quotes = old.map(({ piece, line }): Quote => {
    end += piece.length;
    return { written: piece, found: actualOldString.slice(end - piece.length, end), line };
  });
  const shared = new Map<number, Quote>();
  const beside = new Map<string, Quote[]>();
  for (const entry of computeDiff(textsOf(old), textsOf(now))) {
    if (entry.type !== 'context') continue;
    const [i, quote] = [entry.right_line - 1, quotes[entry.left_line - 1]!];
    shared.set(i, quote);
    beside.set(now[i]!.line, [...(beside.get(now[i]!.line) ?? []), quote]);
  }

  const turns = new Turns(shared.has(0) ? actualOldString : '');
  let text = '';
  for (const [i, { piece, line }] of now.entries()) {
    let fitting = shared.get(i)?.found ?? piece;
    if (!shared.has(i) && isQuote(piece)) {
      const style = styleOf(piece, line, beside.get(line) ?? [], quotes);
      if (style === null) return null;
      if (style === 'straight') fitting = normalizeQuotes(piece);
      if (style === 'curly' && !isCurly(piece)) fitting = turns.next(piece, text, now[i + 1]?.piece ?? '');
    }
    turns.pass(fitting);
    text += fitting;
  }
  return text;
}

/** Quotes, line breaks and what lies between, each with its line. */
const piecesOf = (text: string): { piece: string; line: string }[] =>
  text
    .split(/(?<=\n)/)
    .flatMap((line) => (line.match(/["'‘’“”\n]|[^"'‘’“”\n]+/g) ?? []).map((piece) => ({ piece, line })));

const textsOf = (pieces: ReturnType<typeof piecesOf>): string[] => pieces.map(({ piece }) => piece);

/** How the file would have a quote that is new: as in the same line, or else as in lines of its sort. null: unknown. */
function styleOf(
  piece: string,
  line: string,
  beside: Quote[],
  quotes: Quote[],
): 'straight' | 'curly' | 'written' | null {
  const isMisquoted = quotes.some(
    ({ written, found }) => written !== found && (isCurly(piece) ? isCurly(written) : written === piece),
  );
  if (!isMisquoted) return 'written';
  const isAlike = ({ found }: Quote): boolean => normalizeQuotes(found) === normalizeQuotes(piece);
  const isChinese = (text: string): boolean => /\p{Lo}/u.test(text);
  const near = beside.filter(isAlike);
  const all = quotes.filter(isAlike);
  const models = near.length > 0 ? near : all.filter((quote) => isChinese(quote.line) === isChinese(line));
  if (models.length === 0) return all.length > 0 ? null : isCurly(piece) ? 'straight' : 'written';
  const curly = models.filter(({ found }) => isCurly(found)).length;
  return curly === 0 ? 'straight' : curly === models.length ? 'curly' : null;
}

/** Quotes open and close by turns within a paragraph. */
class Turns {
  private readonly open = new Set<string>();

  /** A text that begins within quotes closes them first. */
  constructor(text: string) {
    const paragraph = text.split('\n')[0]!.replace(/(?<=[\p{Lu}\p{Ll}])’(?!\p{Lo})/gu, '');
    for (const [open, close] of CURLY_PAIRS) {
      const first = [...paragraph].find((character) => character === open || character === close);
      if (first === close) this.open.add(open);
    }
  }

  next(quote: string, before: string, after: string): string {
    const [open, close] = CURLY_PAIRS[quote === "'" ? 0 : 1];
    // In words such as "don't" and "dogs'", also within quotes.
    const isApostrophe = quote === "'" && /[\p{Lu}\p{Ll}]$/u.test(before) && !/^\p{Lo}/u.test(after);
    return isApostrophe || this.open.has(open) ? close : open;
  }

  pass(piece: string): void {
    if (piece === '\n') this.open.clear();
    for (const [open, close] of CURLY_PAIRS) {
      if (piece === open) this.open.add(open);
      if (piece === close) this.open.delete(open);
    }
  }
}
