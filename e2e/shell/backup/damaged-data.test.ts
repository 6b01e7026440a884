import { mkdirSync, mkdtempSync, readdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

const now = new Date(2026, 2, 5, 9);

test('lost diaries stay in a backup while others are made, and come back from it', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  const backups = join(userData, 'backups');
  const today = join(backups, 'backup-2026-03-05.json');
  for (const folder of ['data', 'backups']) mkdirSync(join(userData, folder));
  writeFileSync(join(userData, 'data/diaries.json'), '[{"content":"今天');
  const diary = { id: 'diary_1', date: '2026-03-04', content: '最后一份', timestamp: 1 };
  writeFileSync(today, JSON.stringify({ diaries: [diary], userName: '小满' }));

  const first = await startApp({ fakeTimers: true, userData, now, data: { userName: '小满', appTheme: 'journal' } });
  expect(await first.page.getAttribute('html', 'data-theme')).toBe('journal');
  await first.page.clock.runFor(2000);
  await first.page.waitForSelector('text=「日记」已隔离保留');
  await first.page.clock.runFor(6000);
  await expect.poll(() => readdirSync(backups)).toHaveLength(2);
  await first.quit();

  // In the evening the pet writes into its diary, but never into one that could not be read.
  const second = await startApp({ fakeTimers: true, userData, now: new Date(2026, 2, 5, 21, 30) });
  const { page } = second;
  await page.clock.runFor(6000);
  expect(await page.evaluate(() => window.Store?.load('diaries'))).toBeUndefined();
  await page.evaluate(() => window.saveDiary?.('2026-03-05', '重新开始'));
  await second.go('settings', 'data');
  await page.click('#backup-now');
  await page.waitForSelector('text=备份成功');
  await page.waitForSelector('#lost-banner >> text=日记的数据文件');
  await second.reload(() => page.click('text=找回日记'));
  expect(await page.isVisible('#lost-banner')).toBe(false);
  const diaries = await page.evaluate(() => window.getDiaries?.().map(({ content, pet }) => (pet ? '🐾' : content)));
  expect(diaries).toEqual(['🐾', '重新开始', '最后一份']);
});
