/*
 * Feeds short entries to `parseQuickInput` and compares the actions it builds without a model. An
 * entry is tried as transactions first and as a task only when that fails, so each table also
 * guards the border between the two. The clock is fixed, since days such as "周五" depend on it.
 */
import { expect, test } from 'vitest';
import { parseQuickInput } from './quick-input';

/** A Saturday. */
const now = new Date(2026, 0, 31, 23, 50);

// The columns are type, category, amount, note and date; null means that the entry is no task
// either. "周五" is the day before here, as money has been spent already. "iPhone 15 6999" splits
// into 15 and a leftover 6999, so the whole entry is read again and the last number is the sum.
test.each<[string, string | null, string?, number?, string?, string?]>([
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
  ['午饭12块5', 'expense', '餐饮', 12.5, '午饭'],
  ['房租3万5', 'expense', '其他', 35_000, '房租'],
  ['打车三十五', 'expense', '交通', 35, '打车'],
  ['iPhone 15 6999', 'expense', '其他', 6999, 'iPhone 15'],
  ['红包200', 'income', '工资', 200, '红包'],
  ['给妈妈发红包200', 'expense', '其他', 200, '给妈妈发红包'],
  ['昨天午饭35', 'expense', '餐饮', 35, '午饭', '2026-01-30'],
  ['12月31日打车23', 'expense', '交通', 23, '打车', '2025-12-31'],
  ['打车23 周五', 'expense', '交通', 23, '打车', '2026-01-30'],
  ['报销机票1200', 'income', '工资', 1200, '报销机票'],
  ['淘宝退款59', 'income', '其他', 59, '淘宝退款'],
  ['支付宝收入100', 'income', '其他', 100, '支付宝收入'],
  ['两点水5。', 'expense', '其他', 5, '两点水'],
  ['水果1.234', null],
  ['午饭30-40', null],
  ['午饭35元 好贵', null],
  ['午饭0', null],
  ['35', null],
  ['今天天气', null],
  ['明天', null],
  ['三体三', null],
  ['上周打车100', null],
  ['明天3点开会', null],
  ['写两点建议', null],
  ['写下周计划', null],
  ['2小时后开会', null],
  ['付了房租2800押金500', null],
  ['Netflix 会员 $15', null],
  ['每周五写周报', null],
  ['明天15:00-16:00开会', null],
])('@quick %s is a %s', (entry, txn_type, category, amount, note, date = '2026-01-31') => {
  const transaction = { type: 'add_transaction', txn_type, category, amount, note, date };
  // The capital letter and the two spaces are part of the test: the prefix allows both.
  expect(parseQuickInput(`@Quick  ${entry}`, now)).toEqual(txn_type && [transaction]);
});

// Here "周五" is the coming one, 2026-02-06. "明天交房租3000" has a sum, but nothing is booked for a
// later day, so it falls through to a task that keeps the number in its text.
test.each([
  ['买牛奶', '买牛奶', '2026-01-31'],
  ['明天交报告', '交报告', '2026-02-01'],
  ['后天 去医院', '去医院', '2026-02-02'],
  ['明天开会 15:30', '开会', '2026-02-01', '15:30'],
  ['周五下午3点半体检', '体检', '2026-02-06', '15:30'],
  ['交报告 2月20', '交报告', '2026-02-20'],
  ['2月20日交报告', '交报告', '2026-02-20'],
  ['下周一写周报', '写周报', '2026-02-02'],
  ['明天去机场 T2', '去机场 T2', '2026-02-01'],
  ['打电话 13800138000', '打电话 13800138000', '2026-01-31'],
  ['明天交房租3000', '交房租3000', '2026-02-01'],
  ['下个月5号还信用卡3000', '还信用卡3000', '2026-02-05'],
  ['交报告 2/20', '交报告', '2026-02-20'],
  ['明晚七点和小王去吃饭', '和小王去吃饭', '2026-02-01', '19:00'],
  ['周五前交作业', '交作业', '2026-02-06'],
  ['别忘了明天去取钱', '别忘了 去取钱', '2026-02-01'],
  ['打电话 10086', '打电话 10086', '2026-01-31'],
])('@quick %s is a task', (entry, text, dueDate, time?: string) => {
  const task = { type: 'add_task', text, period: 'daily', dueDate, ...(time && { time }) };
  expect(parseQuickInput(`@quick ${entry}`, now)).toEqual([task]);
});

// "打车15奶茶12" has no separator: it is cut before "奶茶" because that is one of the category words.
test.each(['打车15 奶茶12', '打车 15，奶茶 12', '打车15块、奶茶12块', '打车15奶茶12', '打车15+奶茶12'])(
  '@quick %s are two',
  (entry) => {
    const actions = parseQuickInput(`@quick ${entry}`, now);
    expect(actions?.map(({ note, amount }) => [note, amount])).toEqual([
      ['打车', 15],
      ['奶茶', 12],
    ]);
  },
);
