import { mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';

const loadCentre = async () => ({
  ...(await import('./security')),
  ...(await import('./path-guard')),
  ...(await import('./set-up')),
});
let userData: string;

beforeEach(() => {
  vi.resetModules();
  userData = mkdtempSync(join(tmpdir(), 'lorwen-centre-'));
});

const ledger = (): string => {
  const folder = join(userData, 'security', 'audit');
  return readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');
};

test('before anybody has set it up, the centre does nothing and has nothing', async () => {
  const centre = await loadCentre();
  centre.auditRecord({ category: 'tool', eventType: 'x' });
  expect([centre.getAudit(), centre.getConfig(), centre.getRulesSnapshot(), centre.isRulesEnabled()]).toEqual([
    null,
    null,
    null,
    false,
  ]);
});

test('the first who needs it sets it up; decisions about paths are recorded, allowed reads are not', async () => {
  const centre = await loadCentre();
  let starts = 0;
  centre.initSecurityLater(() => ({ userData, starts: ++starts }));
  const guard = new centre.PathGuard({ workDir: userData });
  for (const op of ['read', 'write'] as const) guard.check(join(userData, 'a.txt'), op);
  guard.check(join(userData, '.env'), 'read');
  const { entries } = await centre.getAudit()!.search({ category: 'file' });
  expect(entries.map(({ eventType, detail }) => [eventType, (detail as { reason: string }).reason])).toEqual([
    ['file.pathguard-denied', 'env_file'],
    ['file.write', null],
  ]);
  expect(starts).toBe(1);
});

test('a centre that is set up anew goes on in the ledger behind what the old one still had to write', async () => {
  const centre = await loadCentre();
  const report = (eventType: string): void => centre.auditRecord({ category: 'file', eventType });
  centre.initSecurityLater(() => ({ userData }));
  for (const event of ['a', 'b', 'c']) report(event);
  centre.initSecurityLater(() => ({ userData }));
  report('d');
  const ledger = centre.getAudit()!;
  const { entries } = await ledger.search({ category: 'file' });
  expect(entries.map(({ eventType }) => eventType)).toEqual(['d', 'c', 'b', 'a']);
  expect(await ledger.verify()).toMatchObject({ ok: true });
});

test('the switches in the settings count at each call: off only when they are false', async () => {
  const centre = await loadCentre();
  let config: unknown = null;
  centre.initSecurity({
    userData,
    readAgentConfig: () => {
      if (config === 'damaged') throw new Error();
      return config;
    },
  });
  const isOn = (value: unknown): boolean => {
    config = value;
    return centre.getRulesSnapshot() !== null;
  };
  const values = [null, {}, { securityRulesEnabled: 'false' }, 'damaged', { securityRulesEnabled: false }];
  expect(values.map(isOn)).toEqual([true, true, true, true, false]);
  expect([centre.getConfig() !== null, centre.getSensitiveGuard() !== null]).toEqual([true, true]);
  centre.getSensitiveGuardForAdmin()!.setEnabled(false);
  expect([centre.getSensitiveGuard(), centre.getSensitiveGuardForAdmin() !== null]).toEqual([null, true]);
});

test('no secret gets into the ledger, in whatever form it comes', async () => {
  const centre = await loadCentre();
  const cipher = {
    encrypt: (text: string) => [...text].reverse().join(''),
    decrypt: (text: string) => [...text].reverse().join(''),
  };
  centre.initSecurity({ userData, cipher });
  const guard = centre.getSensitiveGuardForAdmin()!;
  guard.saveEntry(null, '口令', 'open sesame');
  const key = `sk-${'x1'.repeat(10)}`;
  const command = `curl -u me:hunter2 https://me:hunter3@x.cn/?token=hunter4 --password hunter5 ${key} "open sesame"`;
  centre.auditRecord({
    category: 'command',
    eventType: 'command.blocked',
    detail: { command, path: '/w/13800138000.txt' },
  });
  await guard.maskOut(command);
  await centre.getAudit()!.getStats();
  expect(ledger()).toContain('command.blocked');
  expect(ledger()).not.toMatch(/hunter|x1x1|sesame|13800138000/);
});

test('a part that cannot start is left out, and the others work', async () => {
  const centre = await loadCentre();
  mkdirSync(join(userData, 'security', 'audit', 'state.json'), { recursive: true });
  const warn = vi.fn();
  centre.initSecurity({ userData, logger: { warn } });
  centre.auditRecord({ category: 'tool', eventType: 'x' });
  await expect.poll(() => warn).toHaveBeenCalledWith(expect.stringContaining('写入失败'));
  expect(centre.getRulesSnapshot()?.evaluateCommand('reboot')?.action).toBe('deny');
});
