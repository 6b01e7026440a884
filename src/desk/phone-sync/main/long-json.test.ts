/*
 * Checks that the written pieces join to exactly what `JSON.stringify` gives, that indented text
 * is read back to an equal record, and that damaged text or anything but a record is rejected with
 * a SyntaxError.
 */
import { expect, test } from 'vitest';
import { readLongJson, writeLongJson } from './long-json';

/**
 * In JSON each repeat takes 10 bytes, as the quote and the backslash are escaped: 200,000 in all,
 * more than the 131,072 of one piece.
 */
const LONG = '长,]}"\\'.repeat(20_000);

test.each([
  [{}],
  [{ value: [], base: null }],
  [
    {
      ts: 1.5,
      value: [[], {}, 0, null, 'a,]"\\', { 'b"]': ['\\\\', { c: [1, 2] }] }],
      base: { '[': ',' },
      more: [[['日']]],
    },
  ],
  [{ value: { list: [1, 2] }, text: '[,]' }],
  [{ value: JSON.parse(`{"__proto__":"a","b":${JSON.stringify(LONG)}}`) }],
  [
    {
      value: [1, { [LONG]: [LONG, { a: LONG }], b: [] }, 2, LONG],
      base: { ...Array(30_000).fill('0'.repeat(9)) },
      end: 1,
    },
  ],
])('a message comes back as it was', async (message) => {
  const pieces: Buffer[] = [];
  for await (const piece of writeLongJson(message)) pieces.push(piece);
  expect(Buffer.concat(pieces).toString()).toBe(JSON.stringify(message));
  expect(await readLongJson(Buffer.from(JSON.stringify(message, null, 1)))).toEqual(message);
});

/**
 * 200,001 bytes, so the damage around it is met while reading part by part, not by one
 * `JSON.parse` of the whole.
 */
const many = `${'1,'.repeat(100_000)}1`;

test.each([
  `{"a":[${many},]}`,
  `{"a":[${many}}`,
  `{"a":[${many}],}`,
  `{"a":[${many}]}]`,
  `{"a":[${many}`,
  `{"a":[${many} "]}`,
  `{"a":[${many}],"b"}`,
  `{"a":[${many}] 1}`,
])('a long message that is damaged', async (text) => {
  expect(() => JSON.parse(text)).toThrow(SyntaxError);
  await expect(readLongJson(Buffer.from(text))).rejects.toThrow(SyntaxError);
});

test.each(['', '[]', '[[1]]', '1', '{"a":[1,]}', '{"a":[,1]}', '{"a":[1}]', '{"a":[1]', '{"a":["b]}', '{"a":[1]}]'])(
  '%s is no message',
  async (text) => {
    await expect(readLongJson(Buffer.from(text))).rejects.toThrow(SyntaxError);
  },
);
