/*
 * Checks that compilePattern finds what other dialects mean by an expression, and throws where
 * dropping the "u" flag would turn escapes into letters.
 */
import { expect, test } from 'vitest';
import { compilePattern } from './patterns';

// "\bget\w*" is all ASCII, so \w stops before 方法; beside 姓名 it takes 张三.
test.each<[pattern: string, text: string, found: string | undefined]>([
  ['\\p{Han}+', 'a 中文 b', '中文'],
  ['[\\p{Han}\\pN]+', 'a 第2章', '第2章'],
  ['\\Aa\\h+b\\Z', 'a \tb', 'a \tb'],
  ['姓名：\\w+', '姓名：张三，', '姓名：张三'],
  ['\\b预算\\b', '看 预算 表', '预算'],
  ['\\bget\\w*', '调用getName方法', 'getName'],
  ['函数 \\w+ {', '函数 add {', '函数 add {'],
  ['\\\\Users', 'C:\\Users', '\\Users'],
  ['a\\-b\\_c', 'a-b_c', 'a-b_c'],
])('%s means what models mean by it', (pattern, text, found) => {
  expect(compilePattern(pattern, '').exec(text)?.[0]).toBe(found);
});

test.each(['C:\\Users', '\\Qa.b\\E', '\\p{Chinese}'])('%s isn’t taken for letters', (pattern) => {
  expect(() => compilePattern(pattern, '')).toThrow();
});
