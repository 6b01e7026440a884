/*
 * Evaluates what pageExpression returns in a fresh context whose globals stand in for a page's,
 * and checks that scripts which parse in no form throw.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { pageExpression } from './page-expression';

test.each<[string, unknown]>([
  ['title', '茶'],
  ['() => title;', '茶'],
  ['async () => { return title }', '茶'],
  ['return title;', '茶'],
  ['const a = 1; a + 1', 2],
  ['await wait(3) // 三', 3],
  ['const a = await wait(3); return a + 1', 4],
  ['{ a: 1 }.a, 5', 5],
])('%s gives its value', async (script, value) => {
  const page = { title: '茶', wait: async (given: unknown) => given };
  expect(await runInNewContext(pageExpression(script), page)).toBe(value);
});

// The second has top-level await and a declaration but no `return`, so the async body that would
// parse isn't tried.
test.each(['点击按钮 登录', 'const a = await wait(3); a'])('%s is refused before anybody is asked', (script) => {
  expect(() => pageExpression(script)).toThrow('脚本执行失败');
});
