/*
 * Feeds `EventStreamParser` with streams cut at awkward places and compares the type and data of
 * the events it returns. A second test reads the state it keeps for reconnecting.
 */
import { expect, test } from 'vitest';
import { EventStreamParser } from './event-stream';

test.each<[string, string[], object]>([
  ['lines of any ending', ['data: a\rdata:b\r\ndata:  c\n\n'], [['message', 'a\nb\n c']]],
  ['a CR LF cut in two', ['data: a\r', '\ndata: b\r', '\n\r', '\n'], [['message', 'a\nb']]],
  [
    'a CR alone at a cut',
    ['data: a\r', '\rdata: b\r\r '],
    [
      ['message', 'a'],
      ['message', 'b'],
    ],
  ],
  [
    'names, comments and unknown fields',
    ['event: end\n: beat\nData: x\ndata: a\n\ndata\n\n'],
    [
      ['end', 'a'],
      ['message', ''],
    ],
  ],
  ['a name without data', ['event: x\n\ndata: a\n\n'], [['message', 'a']]],
  ['a line in many pieces', ['da', '', 'ta: ', 'a', 'b\nda', 'ta: c', '\n\n'], [['message', 'ab\nc']]],
  ['an end that never comes', ['data: a\n'], []],
])('reads %s', (_name, pieces, expected) => {
  // One parser takes all pieces of a row in order, so a half-read line or a CR at a cut must carry
  // over to the next call.
  const parser = new EventStreamParser();
  expect(pieces.flatMap((piece) => parser.feed(piece)).map(({ type, data }) => [type, data])).toEqual(expected);
});

test('tells where and when a broken stream can be taken up again', () => {
  const parser = new EventStreamParser();
  // No blank line follows "id: 8", so 7 stays; "soon" is no number and leaves 500 in place.
  parser.feed('id: 7\nretry: 500\nretry: soon\n\nid: 8\n');
  expect([parser.lastEventId, parser.retryMs]).toEqual(['7', 500]);
});
