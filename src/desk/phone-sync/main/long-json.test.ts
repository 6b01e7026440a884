import { expect, test } from 'vitest';
import { readLongJson, writeLongJson } from './long-json';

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
])('%j comes back as it was', async (message) => {
  expect((await writeLongJson(message)).toString()).toBe(JSON.stringify(message));
  expect(await readLongJson(Buffer.from(JSON.stringify(message, null, 1)))).toEqual(message);
});

test.each(['', '[]', '[[1]]', '1', '{"a":[1,]}', '{"a":[,1]}', '{"a":[1}]', '{"a":[1]', '{"a":["b]}', '{"a":[1]}]'])(
  '%s is no message',
  async (text) => {
    await expect(readLongJson(Buffer.from(text))).rejects.toThrow(SyntaxError);
  },
);
