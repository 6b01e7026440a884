import { expect, test } from 'vitest';
import { mapStrings } from '../../../base/data/shared/objects';
import { resultText } from '../../tools/main/result-text';
import { maskedResult } from './masked-result';

let seen = 0;
/** Counts what it is given. */
const mask = async (value: object): Promise<unknown> =>
  mapStrings(value, (text) => {
    seen += text.length;
    return text.replace(/<\d+>/g, '***');
  });

test('of a long text only what the model may read is masked, and nothing stays of what lies across a cut', async () => {
  // Wherever the text is cut, a secret lies there.
  const secret = `<${'7'.repeat(3000)}>`;
  const content = `first ${`${secret} and `.repeat(3000)} last`;
  seen = 0;
  const result = await maskedResult({ success: true, data: { content, size: 1 }, message: 'read' }, mask);
  expect(seen).toBeLessThan(100_000);
  const text = resultText(result);
  // The count in the gap belongs to this text too, so a content length that puts a 7 into it also
  // fails here.
  expect(text).not.toContain('7');
  expect(JSON.parse(text)).toMatchObject({ success: true, data: { size: 1 }, message: 'read' });
  expect(text).toMatch(/中间还有 \d{7} 字没有放进来/);
});

test('how much is missing is counted from the whole text; short results pass as they are', async () => {
  const output = 'x'.repeat(1_000_000);
  const { data } = JSON.parse(resultText(await maskedResult({ data: output }, mask)));
  const [gap, missing] = /\n……（中间还有 (\d+) 字.*……\n/.exec(data)!;
  // Masking leaves a row of x as it is, so the kept part plus the reported count must give
  // 1,000,000 again.
  expect(data.length - gap.length + Number(missing)).toBe(output.length);
  const short = { success: false, data: [1, null, { a: 'b' }] };
  expect(await maskedResult(short, mask)).toEqual(short);
});

test('many short texts are bounded, too', async () => {
  seen = 0;
  const list = Array.from({ length: 300_000 }, (_, i) => ({ id: i, name: `name ${i}` }));
  const result = await maskedResult({ data: list, message: 'all' }, mask);
  expect(seen).toBeLessThan(250_000);
  // The list before it uses up the budget, but fields of the outermost object are kept even then.
  expect(result).toMatchObject({ message: 'all' });
  expect(resultText(result)).toBe(resultText({ data: list, message: 'all' }));
});
