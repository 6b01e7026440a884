/*
 * Checks that limitedResult brings the JSON of a result near its limit, whatever makes it long,
 * and that the message counts the entries left out. The bounds are loose because lengths are
 * estimated: a number counts 5 characters, whatever its digits.
 */
import { expect, test } from 'vitest';
import { limitedResult } from './limited-result';

const list = (length: number) => Array.from({ length }, (_, id) => ({ id, name: `第 ${id} 项` }));

test('long lists end early, short fields stay, and the message says how much is missing', () => {
  const result = { success: true, data: { items: list(100_000), others: list(3), total: 100_000 }, message: '找到了' };
  const { data, message } = limitedResult(result) as { data: typeof result.data; message: string };
  expect(JSON.stringify(data).length).toBeLessThan(42_000);
  expect(data).toMatchObject({ others: list(3), total: 100_000 });
  expect(data.items.length).toBeGreaterThan(500);
  expect(message).toMatch(/^找到了（/);
  expect(message).toContain(`items 还有 ${100_000 - data.items.length} 项`);
});

test.each<[string, object]>([
  ['a record with a field for each entry', { data: Object.fromEntries(list(50_000).map(({ name }) => [name, 1])) }],
  ['two long lists', { findings: list(50_000), skipped: list(50_000), stats: { total: 1 } }],
  ['lists in a list', { data: list(300).map(() => list(300)) }],
  ['one long entry', { data: [{ rows: list(50_000) }] }],
])('%s is limited as a whole', (_, fields) => {
  // Two equally long lists share the room: the first gets half of what is left, the second the
  // rest. The lower bound shows that limiting still leaves plenty to read.
  const short = limitedResult({ success: true, ...fields });
  const length = JSON.stringify(short).length;
  expect(length).toBeGreaterThan(15_000);
  expect(length).toBeLessThan(45_000);
  expect(short.message).toMatch(/还有 \d+ 项/);
});

test('a result that fits, and a single long text, stay as they are', () => {
  // A text directly in `data` counts at most 4000 characters, so nothing is left out and the same
  // object comes back.
  for (const data of [list(100), { output: 'x'.repeat(1_000_000), code: 0 }]) {
    const result = { success: true, data };
    expect(limitedResult(result)).toBe(result);
  }
});
