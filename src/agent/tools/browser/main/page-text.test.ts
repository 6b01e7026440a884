/*
 * Checks how page text full of marks is cut, compared and searched for names, on small made-up
 * pages and exact results.
 */
import { expect, test } from 'vitest';
import { changesIn, cutPage, wordsAt } from './page-text';

const lines = (count: number, line: (at: number) => string): string =>
  Array.from({ length: count }, (_, at) => line(at)).join('\n');

test('a long page ends where its words do, not its marks, and names what can be used behind that', () => {
  const links = lines(1000, (at) => `[e${at + 1}]第 ${at + 1} 条`);
  // Stays whole at 13,785 characters, since its 5,893 of marks count apart from the 12,000 for
  // words.
  expect(cutPage(links)).toBe(links);
  const form = '\n收件人\n[e9001 输入框＝「[某人]」]\n没有用的话\n[e9002]一个链接\n[e9003 按钮]提交';
  const [shown, rest] = cutPage(`${'长'.repeat(12_000)}${form}`).split('\n后面还有这些能用：\n');
  expect(shown).toMatch(/^长{12000}\n…\[页面文本过长已截断/);
  // The field alone on its line brings the line before it; e9002 drops out, having no kind after
  // its number.
  expect(rest).toBe('收件人\n[e9001 输入框＝「[某人]」]\n[e9003 按钮]提交');
});

test('changes are told with what stands beside them; a page that is mostly new comes whole', () => {
  const page = lines(30, (at) => `第 ${at} 行`);
  expect(changesIn(page, page)).toBe('（页面上的文字没有变化）');
  // Gaps go by the new page's numbering, so a removed line alone makes no "…".
  expect(changesIn(page, page.replace('第 7 行', '第七行').replace('\n第 20 行', ''))).toBe(
    '（只列出变了的地方，其余和之前一样）\n…\n第 6 行\n第七行\n第 8 行\n…\n第 19 行\n（不见了：第 20 行）\n第 21 行',
  );
  expect(changesIn(page, '欢迎')).toBe('欢迎');
});

test('a mark is called what a person would call it', () => {
  const page =
    '* 姓名： [e1 输入框 请输入＝「[小满]」] 电话 [e2 输入框]\n[e3 输入框 单价]\n[e4 勾选框＝✓] 同意 [e5]《条款》 [e6 按钮 关闭][e7 按钮]提 交';
  // Fields take the words before them, else their own name; 8 has no mark.
  expect([1, 2, 3, 4, 5, 6, 7, 8].map((number) => wordsAt(page, number))).toEqual([
    '姓名',
    '电话',
    '单价',
    '同意',
    '《条款》',
    '关闭',
    '提 交',
    '',
  ]);
});
