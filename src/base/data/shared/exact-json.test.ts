/*
 * Checks that long numbers keep their digits through reading, laying out and writing JSON, where
 * plain parsing would round them.
 */
import { expect, test } from 'vitest';
import { ExactNumber, exactJson, layOutJson, quoteLongNumbers } from './exact-json';

// 9007199254740991 has 16 digits but comes back unchanged from a number, so it stays one; 1e999
// would become Infinity and is quoted.
test.each([
  ['{"id":1234567890123456789}', { id: '1234567890123456789' }],
  ['[-7301234567890123456, 12345678901234567890.5]', ['-7301234567890123456', '12345678901234567890.5']],
  ['[0.1234567890123456789,1e999]', ['0.1234567890123456789', '1e999']],
  // Those that stay the same are numbers.
  [
    '[9007199254740991,1.50,0.1,-0.0,1e3,100000000000000000000000,1E-7]',
    [9007199254740991, 1.5, 0.1, -0, 1e3, 1e23, 1e-7],
  ],
  ['{"a 1234567890123456789":"\\"1234567890123456789\\\\"}', { 'a 1234567890123456789': '"1234567890123456789\\' }],
])('%s is read with all its digits', (json, value) => {
  expect(JSON.parse(quoteLongNumbers(json))).toEqual(value);
});

test('JSON is laid out as it stands', () => {
  // Brackets, commas and quotes inside texts must not be taken for structure.
  const value = { a: [], b: {}, 'c,{"': [1, { d: 'x: [1,\n' }, null, true], e: -1.5 };
  expect(layOutJson(JSON.stringify(value))).toBe(JSON.stringify(value, null, 2));
  // Escapes of visible characters become letters, though a quote stays escaped. An escaped
  // backslash before "u767d", a zero-width space and half a surrogate pair stay as written.
  expect(layOutJson(String.raw`["\u767d\ud83d\ude00\u0022", "\\u767d\n\u200b\ud83d"]`)).toBe(
    String.raw`[
  "白😀\"",
  "\\u767d\n\u200b\ud83d"
]`,
  );
  // Parsing and writing again would put key "1" first, drop the zero of 1.10 and round the long
  // number.
  expect(layOutJson(' {"2":1.10 ,"1" : 1234567890123456789}\n')).toBe('{\n  "2": 1.10,\n  "1": 1234567890123456789\n}');
});

test('a number is written with the digits that it was given', () => {
  const id = new ExactNumber('7301234567890123456');
  expect(exactJson({ id, in: [id], text: '7301234567890123456' })).toBe(
    '{"id":7301234567890123456,"in":[7301234567890123456],"text":"7301234567890123456"}',
  );
});
