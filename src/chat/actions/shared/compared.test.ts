/*
 * Checks which contradictions between a user's words and a proposed action are reported, and that
 * doubtful cases give no line at all.
 */
import { expect, test } from 'vitest';
import { differences, inOwnUnit } from './compared';

/**
 * Without a zone this is local noon. The last day of the year makes "明天" and "后天" cross into the
 * next one; "后天" is a Saturday.
 */
const NOW = new Date('2026-12-31T12:00:00');
const bill = (fields: object) => ({ type: 'add_transaction', category: '餐饮', ...fields });
const task = (fields: object) => ({ type: 'add_task', text: '开会', ...fields });

// The rows that expect no line hold an old day, two sums, a price per piece, a share or a
// discount.
test.each<[string, { type: string }, string[]]>([
  ['晚饭 68', bill({ amount: 86 }), ['你说的是「68」，这里是「86」']],
  ['昨天午饭35', bill({ amount: 35 }), ['你说的是「昨天」，这里是「今天」']],
  ['今晚8点开会', task({ dueDate: '2026-12-31', time: '08:00' }), ['你说的是「20:00」，这里是「08:00」']],
  ['明天提醒我开会', task({}), ['你说的是「明天」，这里是「没有日期」']],
  ['今天体重128斤', { type: 'add_body_record', weight: 60 } as never, ['你说的是「64 kg」，这里是「60 kg」']],
  ['卖旧书赚了60', bill({ amount: 60 }), ['你说的是「收入」，这里是「支出」']],
  [
    '开会改到后天',
    { type: 'update_task', text: '开会', new_dueDate: '明天' } as never,
    ['你说的是「周六」，这里是「明天」'],
  ],
  ['打车改成20', { type: 'update_transaction', new_amount: 25 } as never, ['你说的是「20」，这里是「25」']],
  ['后天的会挪到下午3点', { type: 'update_task', text: '会', new_time: '15:00' } as never, []],
  ['晚饭 68', bill({ amount: '68元' }), []],
  ['午饭35晚饭60', bill({ amount: 60 }), []],
  ['奶茶15一杯，买了3杯', bill({ amount: 45 }), []],
  ['聚餐300 AA', bill({ amount: 75 }), []],
  ['衣服200打8折', bill({ amount: 160 }), []],
  ['收到快递了，运费12', bill({ amount: 12 }), []],
  ['12月30日午饭35', bill({ amount: 35, date: '2026-12-30' }), []],
  ['房租2800，明天提醒我交水费', task({ dueDate: '明天' }), []],
])('%s', (words, action, lines) => expect(differences(action, words, NOW)).toEqual(lines));

// 128 is the spoken number copied, so it gets its unit back; 64 is already converted and stays.
test('a weight is in the unit that its user named', () => {
  const weigh = (weight: number) => inOwnUnit({ type: 'add_body_record', weight }, '今天128斤', NOW).weight;
  expect([weigh(128), weigh(64)]).toEqual(['128斤', 64]);
});
