/*
 * Checks with random bytes that decoding and encoding undo each other, and that the shown text
 * matches Node's own UTF-8 decoding.
 */
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { decodeLossless, encodeLossless, shownText } from './lossless-text';

/**
 * Raw bytes give broken sequences, graphemes whole ones; joined, they also meet mid-sequence.
 */
const bytes = fc
  .array(fc.oneof(fc.uint8Array({ maxLength: 6 }), fc.string({ unit: 'grapheme', maxLength: 4 }).map(Buffer.from)))
  .map((parts) => Buffer.concat(parts));

test('any bytes come back as they were, and are shown as every decoder shows them', () => {
  fc.assert(
    fc.property(bytes, (file) => {
      const decoded = decodeLossless(file)!;
      expect(shownText(decoded)).toBe(file.toString('utf8'));
      expect(encodeLossless(decoded).equals(file)).toBe(true);
    }),
    { numRuns: 2000 },
  );
});
