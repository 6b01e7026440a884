/*
 * Exports a diary as PDF and all data as JSON, first into a working download folder and then into
 * one that can't be written to. The message of success must go with a file that is really there,
 * and the second round must give a message of failure for both exports.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from '../harness/app';

test('an export counts as done once its file is there', async () => {
  const diary = { id: 'diary_1', date: '2026-03-10', content: '晴' };
  const app = await startApp({ data: { diaries: [diary] } as never });
  const { page, userData } = app;
  await app.go('memo', 'diary');
  await page.click('.diary-card');
  expect(await page.innerText('#diary-preview-modal')).not.toContain('Invalid');
  await page.click('#diary-preview-pdf');
  await app.told('PDF 导出成功');
  await page.click('#diary-preview-close');
  const downloads = join(userData, 'downloads');
  const name = 'Lorwen日记-2026-03-10.pdf';
  // A PDF begins with these five characters, so an empty file or an error page under the right
  // name would fail here.
  expect(readFileSync(join(downloads, name), 'latin1').slice(0, 5)).toBe('%PDF-');

  await app.go('settings', 'data');
  await page.click('#settings-export');
  await app.told('数据导出成功');
  const [data] = readdirSync(downloads).filter((file) => file.endsWith('.json'));
  expect(JSON.parse(readFileSync(join(downloads, data!), 'utf8')).diaries).toHaveLength(1);

  // Nothing can be written there any more.
  rmSync(downloads, { recursive: true });
  // A plain file now has the folder's name. Removing the folder alone wouldn't be enough, since an
  // export could create it again.
  writeFileSync(downloads, '');
  await page.click('#settings-export');
  await app.told('导出的文件没有存下来');
  await app.go('memo', 'diary');
  await page.click('.diary-card');
  await page.click('#diary-preview-pdf');
  await app.told('PDF 没有存下来');
});
