/*
 * Covers which use a call counts as, and the ledger's life on disk. A second ledger on the same
 * folder reads what the first has really written, and fake timers make the delay exact.
 */
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { classifyToolCall, ledgerPath, UsageLedger } from './usage-ledger';

afterEach(() => void vi.useRealTimers());

test.each([
  ['Bash', {}, { kind: 'tool', name: 'bash' }],
  ['mcp__github__create_issue', {}, { kind: 'mcp', name: 'github' }],
  ['mcp__', {}, null],
  ['use_skill', { skill_name: 'Foo' }, { kind: 'skill', name: 'Foo' }],
  ['use_skill', {}, null],
])('%s %o is a use of %o', (tool, args, use) => expect(classifyToolCall(tool, args)).toEqual(use));

test('uses are counted, kept over a start, written once in three seconds, and the oldest of too many goes', () => {
  vi.useFakeTimers();
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-usage-'));
  // A broken file must read as an empty ledger.
  writeFileSync(ledgerPath(userData), '{"entries": 5');
  let now = 0;
  const ledger = new UsageLedger(userData, () => ++now);
  expect(ledger.getUsage()).toEqual([]);
  // The clock ticks once per use: t0 gets 1 and is dropped when the 501st name comes; t1, used
  // again, gets 502.
  for (let i = 0; i < 501; i++) ledger.recordUse('tool', `t${i}`);
  ledger.recordUse('tool', 't1');
  vi.advanceTimersByTime(2999);
  // Nothing is written yet, so the broken file still stands.
  expect(new UsageLedger(userData).getUsage()).toEqual([]);
  vi.advanceTimersByTime(1);
  const kept = new UsageLedger(userData).getUsage();
  expect(kept).toHaveLength(500);
  expect(kept[0]).toEqual({ kind: 'tool', name: 't1', lastUsed: 502, count: 2 });
  expect(kept.some(({ name }) => name === 't0')).toBe(false);
  expect(existsSync(ledgerPath(userData))).toBe(true);
  ledger.recordUse('tool', 'last');
  // Writes without the timer having to run out.
  ledger.flush();
  expect(new UsageLedger(userData).getUsage()[0]).toMatchObject({ name: 'last' });
});
