import { expect, test } from 'vitest';
import { parseQuickInput } from './quick-input';

const now = new Date(2026, 0, 31, 23, 50);

test.each<[string, string | null, string?, number?, string?]>([
  ['午饭35', 'expense', '餐饮', 35, '午饭'],
  ['打车 15块', 'expense', '交通', 15, '打车'],
  ['奶茶12.5元', 'expense', '餐饮', 12.5, '奶茶'],
  ['买了个包300', 'expense', '购物', 300, '买了个包'],
  ['工资12,000', 'income', '工资', 12000, '工资'],
  ['房租2,500.50块钱', 'expense', '其他', 2500.5, '房租'],
  ['午饭，35', 'expense', '餐饮', 35, '午饭'],
  ['买2斤橘子¥12', 'expense', '其他', 12, '买2斤橘子'],
  ['工资1.5万', 'income', '工资', 15_000, '工资'],
  ['打车1 200', 'expense', '交通', 1200, '打车'],
  ['水果1.234', null],
  ['午饭12块5', null],
  ['房租3万5', null],
  ['午饭35元 好贵', null],
  ['午饭0', null],
  ['35', null],
  ['今天天气', null],
  ['明天', null],
])('@quick %s is a %s', (entry, txn_type, category, amount, note) => {
  const transaction = { type: 'add_transaction', txn_type, category, amount, note, date: '2026-01-31' };
  expect(parseQuickInput(`@Quick  ${entry}`, now)).toEqual(txn_type && transaction);
});

test.each([
  ['买牛奶', '买牛奶', '2026-01-31'],
  ['明天交报告', '交报告', '2026-02-01'],
  ['后天 去医院', '去医院', '2026-02-02'],
])('@quick %s is a task', (entry, text, dueDate) => {
  expect(parseQuickInput(`@quick ${entry}`, now)).toEqual({ type: 'add_task', text, period: 'daily', dueDate });
});
