import { computeDiff } from './line-diff';

const STRAIGHT_QUOTES: Readonly<Record<string, string>> = { '‘': "'", '’': "'", '“': '"', '”': '"' };
const CURLY_PAIRS = [
  ['‘', '’'],
  ['“', '”'],
] as const;

export const normalizeQuotes = (value: string): string => value.replace(/[‘’“”]/g, (quote) => STRAIGHT_QUOTES[quote]!);

const isCurly = (piece: string): boolean => /^[‘’“”]$/.test(piece);
const isQuote = (piece: string): boolean => /^["'‘’“”]$/.test(piece);

interface Line {
  isChinese: boolean;
}

/** A quote, a line break, or what lies between. */
interface Piece {
  text: string;
  line: Line;
}

/** A piece of the search, as it stands in the file. */
interface Known extends Piece {
  found: string;
}

/**
 * The replacement with its quotes as the file has them: those that it shares with the search are the file's own, others
 * are written like these. null where that can't be told.
 */
export function preserveQuoteStyle(oldString: string, actualOldString: string, newString: string): string | null {
  const now = piecesOf(newString);
  let end = 0;
  const known = piecesOf(oldString).map((piece): Known => {
    end += piece.text.length;
    return { ...piece, found: actualOldString.slice(end - piece.text.length, end) };
  });
  const shared = new Map<Piece, Known>();
  const beside = new Map<Line, Known[]>(now.map(({ line }) => [line, []]));
  for (const entry of computeDiff(textsOf(known), textsOf(now))) {
    if (entry.type !== 'context') continue;
    const [piece, same] = [now[entry.right_line - 1]!, known[entry.left_line - 1]!];
    shared.set(piece, same);
    beside.get(piece.line)!.push(same);
  }

  const turns = new Turns(shared.has(now[0]!) ? actualOldString : '');
  const written: string[] = [];
  for (const [i, piece] of now.entries()) {
    const [before, after] = [written.at(-1) ?? '', now[i + 1]?.text ?? ''];
    let fitting = shared.get(piece)?.found ?? piece.text;
    if (!shared.has(piece) && isQuote(piece.text)) {
      const style = styleOf(piece, beside.get(piece.line)!, known);
      if (style === null) return null;
      if (style === 'straight') fitting = normalizeQuotes(fitting);
      if (style === 'curly' && !isCurly(fitting)) fitting = turns.next(fitting, before, after);
    }
    turns.pass(fitting, before, after);
    written.push(fitting);
  }
  return written.join('');
}

const piecesOf = (text: string): Piece[] =>
  text.split(/(?<=\n)/).flatMap((whole) => {
    const line = { isChinese: /\p{Lo}/u.test(whole) };
    return (whole.match(/["'‘’“”\n]|[^"'‘’“”\n]+/g) ?? []).map((text) => ({ text, line }));
  });

const textsOf = (pieces: readonly Piece[]): string[] => pieces.map(({ text }) => text);

/** How the file would have a quote that is new: as in the same line, or else as in lines of its sort. null: unknown. */
function styleOf(
  { text, line }: Piece,
  beside: readonly Known[],
  known: readonly Known[],
): 'straight' | 'curly' | 'written' | null {
  const isMisquoted = known.some(
    (piece) => piece.text !== piece.found && (isCurly(text) ? isCurly(piece.text) : piece.text === text),
  );
  if (!isMisquoted) return 'written';
  const isAlike = ({ found }: Known): boolean => normalizeQuotes(found) === normalizeQuotes(text);
  const near = beside.filter(isAlike);
  const all = known.filter(isAlike);
  const models = near.length > 0 ? near : all.filter((piece) => piece.line.isChinese === line.isChinese);
  if (models.length === 0) return all.length > 0 ? null : isCurly(text) ? 'straight' : 'written';
  const curly = models.filter(({ found }) => isCurly(found)).length;
  return curly === 0 ? 'straight' : curly === models.length ? 'curly' : null;
}

const endsInLetter = (text: string): boolean => /[\p{Lu}\p{Ll}]$/u.test(text.slice(-2));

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
    const isApostrophe = quote === "'" && endsInLetter(before) && !/^\p{Lo}/u.test(after);
    return isApostrophe || this.open.has(open) ? close : open;
  }

  pass(piece: string, before: string, after: string): void {
    if (piece === '\n') this.open.clear();
    const isInWord = piece === '’' && endsInLetter(before) && /^[\p{Lu}\p{Ll}]/u.test(after);
    for (const [open, close] of CURLY_PAIRS) {
      if (piece === open) this.open.add(open);
      if (piece === close && !isInWord) this.open.delete(open);
    }
  }
}
