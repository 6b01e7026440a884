/*
 * Follows one version from a spoilt download to its installation. The first check starts by itself
 * and ends with the changed file being refused; the second is asked for by the page, gets the
 * right file, and leads to the installer. The file that the installer writes proves when it ran
 * and with what.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from './harness/app';
import { startUpdateServer } from './servers/updates';

const record = join(mkdtempSync(join(tmpdir(), 'lorwen-installer-')), 'arguments');
/** Writes down how it was started. */
const installer = `#!/bin/sh\nprintf '%s|' "$#" "$@" > '${record}'\n`;

test('a new version is found, proven, downloaded, and starts when the user says so; one changed byte stops it', async () => {
  const server = await startUpdateServer();
  server.publish('0.3.0', installer);
  // Replaces the first "sh" only, so a single byte differs and the length stays the same.
  server.answers.set('/files/setup.exe', { body: installer.replace('sh', 'sH') });
  const app = await startApp({ updates: { ...server.settings, firstCheckMs: 0 } });
  const { page } = app;
  const question = page.locator('#confirm-modal.show');
  const status = page.locator('#update-status');
  const yes = question.locator('#confirm-ok');

  await expect.poll(() => question.textContent()).toContain('发现新版本 v0.3.0，是否下载更新？');
  await yes.click();
  await expect.poll(() => status.textContent()).toBe('检查更新失败: 更新文件完整性校验失败，已中止');

  // Only the file is put right; the announcement of 0.3.0 stays as it was.
  server.answers.set('/files/setup.exe', { body: installer });
  await page.evaluate(() => window.lorwen.ipc.send('check-for-updates'));
  await expect.poll(() => question.textContent()).toContain('是否下载更新？');
  await yes.click();
  await expect.poll(() => question.textContent()).toContain('是否立即安装？');
  // The download is complete by now, yet nothing may start before the second yes.
  expect(existsSync(record)).toBe(false);

  await yes.click();
  await page.locator('#update-launching-overlay').waitFor();
  await app.ended;
  // The 1 is the number of arguments the script was given.
  expect(readFileSync(record, 'utf8')).toBe(`1|--default-path="${dirname(process.execPath)}"|`);
  expect(app.errors).toEqual([]);
  server.close();
  await app.remove();
});
