/*
 * Starts the app twice on one folder, with a broken diary file and a backup of today that still
 * holds the diaries. The first run must report the damage and leave the backups alone; the second
 * may write today's backup only after keeping the old one under another name.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from './harness/app';

const now = new Date(2026, 2, 5, 9);

test('a damaged diary file is set aside, and the backup that still holds it survives the next starts', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  const backups = join(userData, 'backups');
  const today = join(backups, 'backup-2026-03-05.json');
  for (const folder of ['data', 'backups']) mkdirSync(join(userData, folder));
  // The text breaks off inside a string, so it cannot be parsed as JSON.
  writeFileSync(join(userData, 'data/diaries.json'), '[{"content":"今天');
  writeFileSync(today, JSON.stringify({ diaries: ['the last copy'], userName: '小满' }));

  const first = await startApp({ userData, now, data: { userName: '小满', appTheme: 'journal' } });
  expect(await first.page.getAttribute('html', 'data-theme')).toBe('journal');
  await first.page.clock.runFor(2000);
  await first.page.waitForSelector('text=「日记」已隔离保留');
  await first.page.clock.runFor(6000);
  await first.quit();
  expect(readdirSync(backups)).toEqual(['backup-2026-03-05.json']);

  // The same date means the same backup name, so this run would overwrite the only good copy
  // unless it was kept first.
  const second = await startApp({ userData, now });
  await second.page.clock.runFor(6000);
  await expect.poll(() => readdirSync(backups)).toHaveLength(2);
  expect(JSON.parse(readFileSync(today, 'utf8'))).toMatchObject({ userName: '小满' });
  const kept = readdirSync(backups).find((name) => name.includes('safety'))!;
  expect(readFileSync(join(backups, kept), 'utf8')).toContain('the last copy');
  await second.remove();
});
