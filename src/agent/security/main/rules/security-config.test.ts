import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { AuditFields } from '../ledger/audit-log';
import { SecurityConfig } from './security-config';

let userData: string;
let audited: AuditFields[];

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'lorwen-rules-'));
  audited = [];
});

const path = (name: string): string => join(userData, 'security', name);
const open = (onDamaged?: (aside: string) => void): SecurityConfig =>
  new SecurityConfig({ userData, auditRecord: (fields) => audited.push(fields), onDamaged });
const rule = { id: 'a', matcher: 'npm*', action: 'allow', enabled: true, source: 'user' };

test('a first start brings the presets; a saved category is the user’s own from then on', () => {
  const config = open();
  expect(audited.map(({ eventType }) => eventType)).toEqual(Array(3).fill('config.rules.preset-updated'));
  expect([config.getSecurityLevel(), config.getRevision(), existsSync(path('tool-control.json'))]).toEqual([
    'balanced',
    0,
    false,
  ]);
  expect(config.saveRules({ category: 'command', rules: [rule], expectedRevision: 0 })).toEqual({
    ok: true,
    revision: 1,
  });
  expect(audited.at(-1)?.detail).toEqual({ ruleCategory: 'command', added: 0, removed: 3, total: 1, revision: 1 });
  const next = open();
  expect([next.getSecurityLevel(), next.getRules().command.rules.length]).toEqual(['custom', 1]);
  expect(next.resetCategoryToPreset('command')).toEqual({ ok: true, revision: 2 });
  expect([next.getSecurityLevel(), next.getRules().command.rules.length]).toEqual(['balanced', 4]);
});

test('rules that were changed meanwhile are not written over', () => {
  const config = open();
  config.applySecurityLevel('strict');
  expect(config.saveRules({ category: 'file', rules: [], expectedRevision: 0 })).toMatchObject({
    ok: false,
    conflict: true,
  });
  expect(config.saveRules({ category: 'constructor', rules: [] })).toEqual({
    ok: false,
    error: '未知类别 constructor',
  });
  expect(config.applySecurityLevel('custom' as 'strict')).toEqual({ ok: false, error: '未知档位 custom' });
  const { file, command, network } = config.getRules();
  expect([file, command, network].map(({ rules }) => rules.length)).toEqual([4, 6, 1]);
  expect(config.applySecurityLevel('relaxed')).toEqual({ ok: true, revision: 2 });
  expect(open().getRulesSnapshot().evaluateCommand('shutdown now')).toBeNull();
});

test('tools are hidden by their exact names, also of servers named like what every object has', () => {
  const config = open();
  const control = { disabledBuiltin: ['bash', 5], disabledMcp: JSON.parse('{"__proto__":["*"],"Git":["Push"],"x":1}') };
  expect(config.saveToolControl(control)).toEqual({ ok: true });
  const next = open();
  expect([
    next.isBuiltinToolDisabled('bash'),
    next.isMcpToolDisabled('git', 'push'),
    next.isMcpToolDisabled('git', 'log'),
  ]).toEqual([true, true, false]);
  expect([next.isMcpToolDisabled('__proto__', 'x'), next.isMcpToolDisabled('constructor', 'x')]).toEqual([true, false]);
  expect(config.saveToolControl({ disabledBuiltin: ['ask_user'] })).toEqual({
    ok: false,
    error: '工具 ask_user 是 Agent 基本运转所需，不能禁用',
  });
});

test('a damaged file is set aside; one that cannot be read just now is left alone', () => {
  mkdirSync(path(''), { recursive: true });
  writeFileSync(path('rules.json'), '{"command":');
  const damaged: string[] = [];
  open((aside) => damaged.push(aside));
  expect(readFileSync(damaged[0]!, 'utf8')).toBe('{"command":');

  mkdirSync(path('tool-control.json'));
  const config = open();
  expect(config.saveToolControl({ disabledBuiltin: ['bash'] })).toMatchObject({
    ok: false,
    error: expect.stringContaining('写入失败'),
  });
  expect([config.isBuiltinToolDisabled('bash'), readdirSync(path(''))]).toEqual([
    false,
    expect.arrayContaining(['tool-control.json']),
  ]);
});
