/*
 * Tests startable against a replaced security module. Its rules come from a real RuleEngine with
 * one command rule and one network rule, both with the action that the test has set last, and its
 * audit records land in a shared list. Each test goes from rules that ask to rules that deny and
 * then compares the list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { AuditFields } from '../../security/main/ledger/audit-log';
import { RuleEngine } from '../../security/main/rules/rule-engine';

const audit: AuditFields[] = [];
/**
 * Read each time a snapshot is taken, so a test can change the rules between two calls. It is not
 * reset between tests.
 */
let action = 'ask';
vi.mock('../../security/main/security', () => ({
  auditRecord: (fields: AuditFields) => audit.push(fields),
  getRulesSnapshot: () => {
    const rule = { id: 'r1', matcher: 'npx*', action, enabled: true, note: '先不用 npx' };
    const site = { ...rule, matcher: 'docs.example', note: '' };
    return new RuleEngine({ command: { rules: [rule] }, network: { rules: [site] } });
  },
}));
const { startable } = await import('./server-start');

beforeEach(() => {
  // Emptied in place, because the mock pushes into this same array.
  audit.length = 0;
});

test('the user’s rules can keep a server from starting; those that would ask let it start', () => {
  const entry = { command: 'npx', args: ['-y', 'x'], env: { LD_PRELOAD: 'x', A: '1' } };
  // LD_PRELOAD is dropped from the environment, while A stays.
  expect(startable('a', entry)).toEqual({ ...entry, env: { A: '1' } });
  action = 'deny';
  expect(() => startable('a', entry)).toThrow(
    '安全规则拒绝启动 MCP 服务器 "a"：先不用 npx。如需调整请到 设置 → 安全中心 修改规则。',
  );
  // No rule matches bash; the start gate refuses it, and its hint is part of the message.
  expect(() => startable('a', { command: 'bash' })).toThrow('绝大多数 MCP 服务器可用 npx');
  expect(() => startable('a', { command: 'node', args: '-e code' as never })).toThrow('内联执行参数');
  const detail = { source: 'mcp', server: 'a' };
  // Four calls leave three records: the one that was let through writes none.
  expect(audit).toEqual([
    {
      category: 'command',
      eventType: 'command.rule-denied',
      decision: 'denied',
      detail: { ...detail, command: 'npx', ruleId: 'r1', note: '先不用 npx' },
    },
    {
      category: 'command',
      eventType: 'command.blocked',
      decision: 'denied',
      detail: { ...detail, command: 'bash' },
    },
    { category: 'command', eventType: 'command.blocked', decision: 'denied', detail: { ...detail, command: 'node' } },
  ]);
});

test('so can they keep it from being reached', () => {
  const entry = { url: 'https://mcp.docs.example/mcp?key=k' };
  action = 'ask';
  // An address that passes comes back as the same object, not as a copy.
  expect(startable('a', entry)).toBe(entry);
  action = 'deny';
  expect(() => startable('a', entry)).toThrow('安全规则拒绝访问该域名');
  expect(startable('b', { url: 'https://docs.test/mcp' })).toEqual({ url: 'https://docs.test/mcp' });
  // The audit shows the address with its key masked.
  expect(audit).toMatchObject([
    { eventType: 'network.rule-denied', detail: { tool: 'mcp', url: 'https://mcp.docs.example/mcp?key=***' } },
  ]);
});
