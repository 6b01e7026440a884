import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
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

test('the strict level is in force when the settings show it again after a reset', () => {
  const config = open();
  config.applySecurityLevel('strict');
  config.saveRules({ category: 'command', rules: [rule] });
  config.resetCategoryToPreset('command');
  expect(config.getSecurityLevel()).toBe('strict');
  expect(open().getRulesSnapshot().evaluateCommand('git push')?.action).toBe('ask');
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

test('a tool that is switched off is off under all its names', () => {
  const config = open();
  config.saveToolControl({ disabledBuiltin: ['delete', 'bash'] });
  const names = ['file_delete', 'delete', 'command', 'Bash', 'file_read'];
  expect(names.map((name) => open().isBuiltinToolDisabled(name))).toEqual([true, true, true, true, false]);
  expect(config.getToolControl().disabledBuiltin).toEqual(['file_delete', 'bash']);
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

test('a damaged file is set aside', () => {
  mkdirSync(path(''), { recursive: true });
  writeFileSync(path('rules.json'), '{"command":');
  const damaged: string[] = [];
  open((aside) => damaged.push(aside));
  expect(readFileSync(damaged[0]!, 'utf8')).toBe('{"command":');
});

test('while a file cannot be read, all that it may forbid is forbidden, the user hears it once, and nothing is written', () => {
  for (const name of ['rules.json', 'tool-control.json']) mkdirSync(path(name), { recursive: true });
  const unreadable: string[] = [];
  const config = new SecurityConfig({ userData, onUnreadable: (file) => unreadable.push(basename(file)) });
  const rules = config.getRulesSnapshot();
  const verdicts = [rules.evaluateFile('/w/a', 'read'), rules.evaluateCommand('ls'), rules.evaluateNetwork('x.com')];
  expect(verdicts.map((verdict) => verdict?.action)).toEqual(['deny', 'deny', 'deny']);
  expect(['bash', 'ask_user'].map((name) => config.isBuiltinToolDisabled(name))).toEqual([true, false]);
  expect(config.isMcpToolDisabled('git', 'push')).toBe(true);
  expect(() => config.applySecurityLevel('relaxed')).toThrow('EISDIR');
  expect(config.saveToolControl({})).toMatchObject({ ok: false, error: expect.stringContaining('写入失败') });
  expect(unreadable).toEqual(['rules.json', 'tool-control.json']);

  for (const name of ['rules.json', 'tool-control.json']) rmdirSync(path(name));
  expect(config.getRulesSnapshot().evaluateCommand('ls')).toBeNull();
  expect(config.isBuiltinToolDisabled('bash')).toBe(false);
});

test('a save that the disk refuses changes nothing, and the next one is no conflict', () => {
  const config = open();
  rmSync(path('rules.json'));
  mkdirSync(path('rules.json'));
  const patch = { category: 'command', rules: [{ ...rule, action: 'deny' }], expectedRevision: 0 };
  expect(() => config.saveRules(patch)).toThrow();
  expect([config.getRevision(), config.getRulesSnapshot().evaluateCommand('npm i')]).toEqual([0, null]);
  rmdirSync(path('rules.json'));
  expect(config.saveRules(patch)).toEqual({ ok: true, revision: 1 });
  expect(open().getRulesSnapshot().evaluateCommand('npm i')?.action).toBe('deny');
});
