/*
 * Pins down which check refuses a command, and in what words. Each line is taken apart by
 * `callsOf`, goes to `refusalOfCommand` with a guard for Linux paths, and is cut down to its
 * source and reason, or null where nothing refuses.
 */
import { expect, test } from 'vitest';
import { PathGuard } from '../path-guard';
import { callsOf } from './calls';
import { needsConfirm, refusalOfCommand } from './command-refusal';

const guard = new PathGuard({ workDir: '/work', homeDir: '/home/me', platform: 'linux', silent: true });
const sourceOf = (command: string, rule: { action: string; note?: string } | null = null) => {
  const refusal = refusalOfCommand(command, callsOf(command, 'linux', {}), guard, rule);
  return refusal && [refusal.audit.detail.source, refusal.reason];
};

/** The lines are for `sh`. */
const onPosix = test.runIf(process.platform !== 'win32');

onPosix.each([
  ['rm -rf /tmp/x', 'blocklist'],
  ['rm\t-rf ~/x', 'blocklist'],
  ['ｒｍ -rf /', 'blocklist'],
  ['r\u200Bm -rf *', 'blocklist'],
  ['del /s /f /q C:', 'blocklist'],
  [`sh -c 'sudo reboot'`, 'blocklist'],
  ['FORMAT.EXE c:', 'program-blocklist'],
  ['cat .env', 'pathguard'],
  ['cp a.txt ~/b.txt', 'pathguard'],
])('%j is refused by the %s, in words that show it as it was sent', (command, source) => {
  // The reason quotes the command unchanged, wide letters and zero-width signs included, though
  // the match has to see through them. The guard's reason is known by its mark instead.
  expect(sourceOf(command)).toEqual([
    source,
    expect.stringContaining(source === 'pathguard' ? '[PathGuard]' : command),
  ]);
});

onPosix('a rule of the user refuses, asks are left to others', () => {
  const reason = '安全规则拒绝执行该命令：不许发布。如需调整请到 设置 → 安全中心 修改规则。';
  expect(sourceOf('npm publish', { action: 'deny', note: '不许发布' })).toEqual(['tool', reason]);
  expect(sourceOf('npm publish', { action: 'ask' })).toBeNull();
  const harmless = [
    'rm -rf ./build',
    'npm run format',
    'make format',
    'uv run format',
    'git commit -m "graceful shutdown"',
  ];
  // Words such as `format` are arguments here, not programs. `sourceOf` gives null for what
  // passes, so the filter would keep just the refused lines.
  expect(harmless.filter((command) => sourceOf(command))).toEqual([]);
  expect([needsConfirm('rm -rf ./build'), needsConfirm('ls | head')]).toEqual([true, false]);
});
