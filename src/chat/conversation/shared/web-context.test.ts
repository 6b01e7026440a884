import { expect, test } from 'vitest';
import { searchQuery } from './web-context';

test('the question is searched for before what it quotes', () => {
  expect(searchQuery(' 明天\n下雨吗 ')).toBe('明天 下雨吗');
  const quote = `> ${'这家店的招牌是牛肉面。'.repeat(20)}`;
  expect(searchQuery(`${quote}\n\n现在多少钱`)).toMatch(/^现在多少钱 这家店的招牌是牛肉面。.{60,}$/);
});
