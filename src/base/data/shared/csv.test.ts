import { expect, test } from 'vitest';
import { parseCsvRows } from './csv';

test.each<[string, string[][]]>([
  [
    'a,b\r\nc, d \r',
    [
      ['a', 'b'],
      ['c', ' d '],
    ],
  ],
  ['', []],
  ['"",a, "b\nc"', [['', 'a', ' b\nc']]],
  ['a,', [['a', '']]],
  ['a\n\nb', [['a'], [''], ['b']]],
  ['"a,b","say ""hi""","two\nlines"\nc', [['a,b', 'say "hi"', 'two\nlines'], ['c']]],
  [
    '27" 屏幕,1200\n鼠标,80',
    [
      ['27" 屏幕', '1200'],
      ['鼠标', '80'],
    ],
  ],
  ['"never closed,a\nb', [['"never closed', 'a'], ['b']]],
])('%j', (text, rows) => {
  expect(parseCsvRows(text)).toEqual(rows);
});
