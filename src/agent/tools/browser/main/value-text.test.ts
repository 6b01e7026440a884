import { expect, test } from 'vitest';
import { valueText } from './value-text';

test.each([
  [undefined, 'null'],
  [42, '42'],
  [[{ a: 1 }], '[{"a":1}]'],
])('%j is shown as %s', (value, text) => expect(valueText(value)).toBe(text));

test('a long list ends with a whole member, and tells how many are missing', () => {
  const links = Array.from({ length: 300 }, (_, i) => ({ text: `第 ${i} 条`, href: `https://a.example/${i}` }));
  const [, shown = '', missing] = /^(\[.*\])\n…\[共 300 项，还有 (\d+) 项没有放进来/.exec(valueText(links)) ?? [];
  expect(shown.length).toBeGreaterThan(3900);
  expect(JSON.parse(shown)).toEqual(links.slice(0, 300 - Number(missing)));
});

test('what can’t be cut between members tells how much is missing', () => {
  expect(valueText({ a: 'x'.repeat(5000) })).toMatch(/^\{"a":"x{3994}\n…\[还有 1008 个字符没有放进来/);
  expect(valueText('长'.repeat(5000))).toMatch(/^长{4000}\n…\[页面文本过长已截断/);
});
