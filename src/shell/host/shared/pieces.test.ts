import { expect, test } from 'vitest';
import { cutIntoPieces, PieceJoiner } from './pieces';

test('a long message arrives whole, with every pair of surrogates in one piece', () => {
  for (const shift of ['', 'a']) {
    const text = shift + '🐾'.repeat(40_000);
    const joiner = new PieceJoiner();
    const pieces = cutIntoPieces(text);
    const arrived = pieces.map((piece) => joiner.take(new TextDecoder().decode(new TextEncoder().encode(piece))));
    expect(arrived.slice(0, -1).every((part) => part === null)).toBe(true);
    expect(arrived.at(-1)).toBe(text);
  }
});
