import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { crashReporter } from './crashes';
import { createLog, entryText, LogFile } from './log';

const silent = { info() {}, warn() {}, error() {} };

test('entries: data cut by level, errors with their stack, secrets masked before the cut', () => {
  expect(entryText('info', 'alone')).toBe('alone');
  expect(entryText('info', 'long', 'x'.repeat(801))).toBe(`long ${'x'.repeat(800)}...(截断)`);
  expect(entryText('error', 'long', 'x'.repeat(801))).toBe(`long ${'x'.repeat(801)}`);
  expect(entryText('error', 'failed', { key: 'notes', error: new Error('boom') })).toMatch(
    /^failed \{"key":"notes","error":\{"message":"boom","stack":"Error: boom/,
  );
  expect(entryText('info', 'cut', `${'x'.repeat(793)} sk-abcdefghijk`)).toBe(`cut ${'x'.repeat(793)} sk-***`);
  const ring: { self?: unknown } = new (class Ring {})();
  ring.self = ring;
  expect(entryText('info', 'ring', ring)).toBe('ring [data 不可序列化]');
});

test('the file is made with the first line, and a full one is set aside', () => {
  const logs = join(mkdtempSync(join(tmpdir(), 'lorwen-log-')), 'logs');
  const path = join(logs, 'agent.log');
  const open = () => createLog(new LogFile(path, () => new Date(2026, 0, 2, 3, 4, 5)), silent);
  const log = open();
  expect(existsSync(logs)).toBe(false);
  log.warn('你好', { n: 1 });
  expect(readFileSync(path, 'utf8')).toBe('[2026-01-02 03:04:05] [warn] 你好 {"n":1}\n');

  writeFileSync(path, 'x'.repeat(5 * 1024 * 1024 + 1));
  open().info('next');
  expect(readdirSync(logs).sort()).toEqual(['agent.log', 'agent.old.log']);
  expect(readFileSync(path, 'utf8')).toContain('next');
});

test('a full file that cannot be set aside goes on growing', () => {
  const logs = mkdtempSync(join(tmpdir(), 'lorwen-log-'));
  const path = join(logs, 'agent.log');
  mkdirSync(join(logs, 'agent.old.log'));
  writeFileSync(path, 'x'.repeat(5 * 1024 * 1024 + 1));
  const log = createLog(new LogFile(path), silent);
  log.info('first');
  log.info('second');
  expect(readFileSync(path, 'utf8').slice(-60)).toMatch(/first\n.*second\n$/);
});

test('crashes: ten of a kind in a minute, the dropped ones are counted in the next', () => {
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  let now = 1_000_000;
  const report = crashReporter(log, vi.fn(), () => now);
  for (let i = 0; i < 11; i++) report('uncaughtException', new Error('x'));
  report('unhandledRejection', 'reason');
  expect(log.error).toHaveBeenCalledTimes(11);
  expect(log.error).toHaveBeenLastCalledWith('[兜底] unhandledRejection', { value: 'reason' });

  now += 60_000;
  report('uncaughtException', new Error('y'));
  expect(log.warn).toHaveBeenCalledExactlyOnceWith('[兜底] uncaughtException 上一窗口另有 1 条被节流（防刷屏）');
  expect(log.error).toHaveBeenCalledTimes(12);
});
