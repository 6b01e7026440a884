/*
 * Checks how resultText shortens a long result: first in the middle of its longest text, so that
 * it stays valid JSON, and at the end only where no text is long enough.
 */
import { expect, test } from 'vitest';
import { resultText } from './result-text';

test('a long result loses the middle of its longest text and keeps the fields behind it', () => {
  // Quotes and line breaks take two characters each in JSON, so a cut reckoned by the text alone
  // would miss the limit.
  const output = Array.from({ length: 20_000 }, (_, line) => `"${line}"`).join('\n');
  const text = resultText({ success: false, error: '失败', data: { output, code: 1 }, meta: { tool: 'bash' } });
  expect(text.length).toBeGreaterThan(50_000);
  expect(text.length).toBeLessThanOrEqual(51_200);
  const result = JSON.parse(text);
  expect(result).toMatchObject({ success: false, error: '失败', data: { code: 1 }, meta: { tool: 'bash' } });
  const [, missing] = /中间还有 (\d+) 字/.exec(result.data.output)!;
  expect(result.data.output).toMatch(/^"0"\n[\s\S]*\n"19999"$/);
  expect(Number(missing)).toBeGreaterThan(output.length - 51_200);
});

test('many short texts are cut at the end; what fits stays as it is', () => {
  // No text here reaches 500 characters, so the JSON itself is cut; the bound leaves room for the
  // mark.
  expect(resultText(Array(20_000).fill('short')).length).toBeLessThan(51_300);
  expect(resultText({ data: 'x' })).toBe('{"data":"x"}');
});
