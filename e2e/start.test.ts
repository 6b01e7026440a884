/*
 * Types a name, quits while the field still has the focus, and expects the name after a second
 * start on the same data folder.
 */
import { expect, test, vi } from 'vitest';
import { startApp } from './harness/app';

test('what was typed just before quitting is there again after the next start', async () => {
  const first = await startApp();
  await first.page.evaluate(() => window.Router?.navigateTo('settings'));
  await first.page.locator('[data-settings-nav="profile"]').click();
  await first.page.locator('#settings-user-name').click();
  await first.page.keyboard.type('小满');
  const focus = vi.spyOn(first.main.life.mainWindow!, 'focus');
  // While the first application runs, another start on its folder is turned away and brings the
  // first window forward.
  await expect(startApp({ userData: first.userData })).rejects.toThrow('runs already');
  expect(focus).toHaveBeenCalledOnce();
  await first.quit();
  expect(first.errors).toEqual([]);

  const second = await startApp({ userData: first.userData });
  expect(await second.page.evaluate(() => window.Store?.load('userName'))).toBe('小满');
  await second.remove();
});
