/*
 * Texts are compared as sets of whole clauses, so order, bullets and end punctuation don't matter,
 * but one differing sign does.
 */
import { expect, test } from 'vitest';
import { saysAll, sayTheSame } from './sayings';

test.each([
  ['用户 喜欢乌龙茶', '用户喜欢乌龙茶。'],
  ['- 周五发周报；用表格', '用表格，周五发周报'],
  ['Deploy with  make', 'deploy with make.'],
])('"%s" says the same as "%s"', (text, other) => expect(sayTheSame(text, other)).toBe(true));

// Colons and quotes don't split a clause, so an address or name stays tied to what it belongs to.
test.each([
  ['测试环境数据库的地址', '生产环境数据库的地址'],
  ['喜欢长会', '不喜欢长会'],
  ['负责前端', '负责后端'],
  ['The staging server needs a login', 'The production server needs a login'],
  ['Ann reports to Bob', 'Bob reports to Ann'],
  ['服务器 10.0.0.5', '服务器 10.0.5.0'],
  ['常用 C#', '常用 C'],
  ['测试：10.0.0.5，生产：10.0.0.6', '测试：10.0.0.6，生产：10.0.0.5'],
  ['猫叫“小白”，狗叫“小黑”', '猫叫“小黑”，狗叫“小白”'],
  ['不喜欢长会', '不喜欢长会，尤其是早上'],
])('"%s" and "%s" are two things', (text, other) => expect(sayTheSame(text, other)).toBe(false));

// Only one direction has to hold here.
test('a longer text says all that a part of it does', () => {
  expect(saysAll('不喜欢长会，尤其是早上', '不喜欢长会')).toBe(true);
  expect(saysAll('不喜欢长会', '喜欢长会')).toBe(false);
});
