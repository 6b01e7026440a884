/*
 * Checks the edges of a start: text typed right before quitting is found by the next one, a second
 * start on a user folder in use is refused, and a start that fails explains itself in a window.
 * The last is run as the built program in a process of its own, with a shell script in place of
 * the browser.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { runProgram } from '../../../src/base/process/main/run-program';
import { startApp } from '../../harness/app';

test('what was typed just before quitting is there again after the next start', async () => {
  const first = await startApp();
  await first.go('settings');
  await first.page.locator('[data-settings-nav="profile"]').click();
  await first.page.locator('#settings-user-name').click();
  await first.page.keyboard.type('小满');
  const focus = vi.spyOn(first.main.life.mainWindow!, 'focus');
  await expect(startApp({ userData: first.userData })).rejects.toThrow('runs already');
  expect(focus).toHaveBeenCalledOnce();
  // Nothing waits between typing and quitting, so the name has to be saved on the way out.
  await first.quit();
  expect(first.errors).toEqual([]);

  const second = await startApp({ userData: first.userData });
  expect(await second.page.evaluate(() => window.Store?.load('userName'))).toBe('小满');
});

// In the first case the user folder is given as the path of the browser script, a file where a
// folder is needed. In the second the script exits with 1, and its error output, No profile, must
// appear in the text.
test.runIf(process.platform !== 'win32').each<[string, string, string]>([
  ['a user folder that cannot be used', 'browser', '/browser\n\n这个位置上有一个文件'],
  ['a browser that brings up no window', 'data', '窗口没能打开。\n\nNo profile'],
])('%s is told in a window of its own', async (_what, userData, text) => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-start-'));
  const browser = join(folder, 'browser');
  // Its window is closed at once, after it has written down what it was to show.
  const script = `case "$*" in *failure.html*) echo "$@" > '${folder}/shown';; *) echo No profile >&2; exit 1;; esac`;
  writeFileSync(browser, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const env = {
    ...process.env,
    LORWEN_BROWSER: browser,
    LORWEN_HEADLESS: '1',
    LORWEN_USER_DATA: join(folder, userData),
  };
  const { code } = await runProgram(process.execPath, [join(import.meta.dirname, '../../../dist/chromium.js')], {
    env,
  });
  const [, shown] = /--app=file:\S*failure\.html#(\S*)/.exec(readFileSync(join(folder, 'shown'), 'utf8'))!;
  expect([code, decodeURIComponent(shown!)]).toEqual([1, expect.stringContaining(text)]);
});
