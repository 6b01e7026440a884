/**
 * A page stands still while the browser takes a message from it, about a millisecond for every 4,000 characters.
 * Long messages therefore travel in pieces. The first character of each tells whether more follow.
 */
const PIECE_LENGTH = 32_000;
const MORE = '+';
const LAST = '.';

const isPairHead = (code: number): boolean => code >= 0xd800 && code < 0xdc00;

export function cutIntoPieces(text: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  while (text.length - start > PIECE_LENGTH) {
    // Half of a surrogate pair would not survive the journey.
    const end = start + PIECE_LENGTH - (isPairHead(text.charCodeAt(start + PIECE_LENGTH - 1)) ? 1 : 0);
    pieces.push(MORE + text.slice(start, end));
    start = end;
  }
  return [...pieces, LAST + text.slice(start)];
}

export class PieceJoiner {
  private pieces: string[] = [];

  /** The whole message once its last piece is there, else null. */
  take(piece: string): string | null {
    this.pieces.push(piece.slice(1));
    if (piece.startsWith(MORE)) return null;
    const text = this.pieces.join('');
    this.pieces = [];
    return text;
  }
}
