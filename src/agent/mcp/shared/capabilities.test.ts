/*
 * Checks how ledger entries, servers and skills become one sorted list, and how its idle times are
 * worded. All times are counted back from one fixed moment, so the results don't depend on the
 * clock.
 */
import { expect, test } from 'vitest';
import { capabilities, isIdle, lastUseText, summaryOf } from './capabilities';

const now = Date.parse('2026-03-05T12:00');
const daysAgo = (days: number) => now - days * 86_400_000;
const used = (kind: 'skill' | 'mcp' | 'tool', name: string, days: number) => ({
  kind,
  name,
  count: 2,
  lastUsed: daysAgo(days),
});

test('skills and servers by their last use, servers by what the ledger calls them', () => {
  const all = capabilities(
    [
      used('tool', 'file_read', 0),
      used('skill', '周报', 31),
      used('mcp', 'my_server', 1),
      used('skill', '旧的', 90),
      used('skill', '删掉的', 40),
    ],
    [
      { name: 'My Server', segment: 'My_Server', disabled: false },
      { name: '新的', segment: '_1f2e', disabled: false },
    ],
    ['旧的'],
    [{ name: '周报' }, { name: '旧的' }],
  );
  // At 31 days a skill is past the limit of 30 and idle. The one at 90 days is hidden, so it
  // isn't. The deleted skill and the tool are left out.
  const shown = all.map((one) => [one.name, lastUseText(one.lastUsed, now), isIdle(one, now), one.isOff]);
  expect(shown).toEqual([
    ['My Server', '1 天前', false, false],
    ['周报', '1 个月前', true, false],
    ['旧的', '3 个月前', false, true],
    ['新的', '从未使用', false, false],
  ]);
  expect(summaryOf(all, now)).toContain('共 4 项能力，其中 1 项已启用但超过 30 天未使用');
  // Without an idle one, the summary turns to those never used.
  expect(summaryOf([all[0]!, all[3]!], now)).toContain('其中 1 项启用后还没用过');
  expect(summaryOf([all[0]!], now)).toContain('保持得不错');
});
