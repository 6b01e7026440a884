import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type App, startApp } from '../harness/app';

let app: App;

afterEach(() => app.remove());

test('an export counts as done once its file is there', async () => {
  const diary = { id: 'diary_1', date: '2026-03-10', content: '晴' };
  app = await startApp({ data: { diaries: [diary] } as never });
  const { page, userData } = app;
  await page.evaluate(() => window.Router?.navigateTo('memo', 'diary'));
  await page.click('.diary-card');
  expect(await page.innerText('#diary-preview-modal')).not.toContain('Invalid');
  await page.click('#diary-preview-pdf');
  await page.getByText('PDF 导出成功').waitFor();
  await page.click('#diary-preview-close');
  const downloads = join(userData, 'downloads');
  const name = 'Lorwen日记-2026-03-10.pdf';
  expect(readFileSync(join(downloads, name), 'latin1').slice(0, 5)).toBe('%PDF-');

  await page.evaluate(() => window.Router?.navigateTo('settings', 'data'));
  await page.click('#settings-export');
  await page.getByText('数据导出成功').waitFor();
  const [data] = readdirSync(downloads).filter((file) => file.endsWith('.json'));
  expect(JSON.parse(readFileSync(join(downloads, data!), 'utf8')).diaries).toHaveLength(1);

  // Nothing can be written there any more.
  rmSync(downloads, { recursive: true });
  writeFileSync(downloads, '');
  await page.click('#settings-export');
  await page.getByText('导出的文件没有存下来').waitFor();
  await page.evaluate(() => window.Router?.navigateTo('memo', 'diary'));
  await page.click('.diary-card');
  await page.click('#diary-preview-pdf');
  await page.getByText('PDF 没有存下来').waitFor();
});
