/*
 * Leads a running app through its updates against a local server: a spoilt download, an installer
 * that can't start, a refusal, and at last an installation that ends the app. The installer writes
 * its arguments to a file in a fresh temporary folder, so that file's existence shows whether it
 * has run.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { startUpdateServer } from '../../../testing/servers/updates';
import { startApp } from '../../harness/app';

const record = join(mkdtempSync(join(tmpdir(), 'lorwen-installer-')), 'arguments');
/** Writes down how it was started. */
const installer = `#!/bin/sh\nprintf '%s|' "$#" "$@" > '${record}'\n`;

// The installer is a shell script.
test.skipIf(process.platform === 'win32')(
  'a new version is found, proven, downloaded, and starts when the user says so; what fails is told',
  async () => {
    const server = await startUpdateServer();
    server.publish('0.3.0', installer);
    // Set after publish, so that the announced version stays and its file differs in one letter.
    // The length is the same, and only the content gives it away.
    server.answers.set('/files/setup.exe', { body: installer.replace('sh', 'sH') });
    const app = await startApp({ updates: { ...server.settings, firstCheckMs: 0 } });
    const { page } = app;
    const status = page.locator('#update-status');
    const overlay = page.locator('#update-launching-overlay');
    const agreeTo = async (question: string): Promise<void> => {
      // Waits for the text first, lest the click answer another question.
      await page.locator('#confirm-modal.show #confirm-message', { hasText: question }).waitFor();
      await page.click('#confirm-ok');
    };
    const check = () => page.evaluate(() => window.lorwen.ipc.send('check-for-updates'));

    await agreeTo('发现新版本 v0.3.0，是否下载更新？');
    await expect.poll(() => status.textContent()).toBe('检查更新失败: 更新文件完整性校验失败，已中止');

    // This file passes the integrity check, but its interpreter doesn't exist, so the failure
    // comes at the start.
    server.publish('0.3.0', '#!/no/such/program');
    await check();
    await agreeTo('是否下载更新？');
    await agreeTo('是否立即安装？');
    await expect.poll(() => status.textContent()).toContain('启动安装器失败');
    expect(await overlay.count()).toBe(0);

    server.publish('0.3.1', installer);
    await Promise.all([check(), check()]);
    await agreeTo('发现新版本 v0.3.1，是否下载更新？');
    await page.getByText('是否立即安装？').waitFor();
    await page.click('#confirm-cancel');
    await check();
    await agreeTo('是否下载更新？');
    await page.getByText('是否立即安装？').waitFor();
    expect(existsSync(record)).toBe(false);
    await agreeTo('是否立即安装？');
    await overlay.waitFor();
    await app.ended;
    // The script prints the number of arguments, then each one, with a bar after each. The quotes
    // belong to the argument itself.
    expect(readFileSync(record, 'utf8')).toBe(`1|--default-path="${dirname(process.execPath)}"|`);
    expect(app.errors).toEqual([]);
    server.close();
    await app.remove();
  },
);
