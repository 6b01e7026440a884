import { expect, test } from 'vitest';
import { startApp } from './harness/app';

test('what a page saves is there again after quitting and starting anew', async () => {
  const first = await startApp();
  await first.page.evaluate(() => window.Store?.save('userName', '小满'));
  await first.quit();
  expect(first.errors).toEqual([]);

  const second = await startApp({ userData: first.userData });
  expect(await second.page.evaluate(() => window.Store?.load('userName'))).toBe('小满');
  await second.remove();
});
