import { expect, test } from 'vitest';
import { startApp } from '../harness/app';

test('where nothing may move, a question leaves alone, and a quick second Enter opens nothing anew', async () => {
  const item = { id: 'task_1', text: '浇花', period: 'daily', createdAt: 1 };
  const trash = [{ id: 'trash_1', type: 'task', item, label: '浇花', deletedAt: Date.now() }];
  const { page, go, quickly, keeps } = await startApp({ data: { trash } as never });
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.click('#navbar-trash-btn');
  await page.click('.trash-row >> text=彻底删除');
  await page.click('#confirm-ok');
  await keeps('trash', []);
  expect(await page.isVisible('#trash-modal')).toBe(true);
  await page.keyboard.press('Escape');

  await go('memo', 'media');
  await page.click('#media-add-btn');
  await page.fill('#media-title', '小森林');
  await quickly('Enter', 'Enter');
  await keeps('mediaCollection', [{ title: '小森林' }]);
  expect(await page.isVisible('#media-modal')).toBe(false);
});
