/*
 * Opens stored reflections on their page, adds points to one, deletes one and starts the questions
 * of the day from there. Each test starts the application with records it has made up, works
 * through the page by mouse and keyboard, and then checks the text shown or the records stored.
 * The first covers reading and completing, the second deleting and beginning anew.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('a reflection is opened and completed with points, beside one that this device cannot read', async () => {
  // The markup in the answer has to come out as plain characters on the card, not as bold text.
  const answer = { questionId: 'growth_1', category: 'growth', question: '今天怎么样？', answer: '<b>还好</b>' };
  const reflection = { id: 'reflection_1', date: '2027-03-01', qaList: [answer], reflectionList: [] };
  // The first entry is a string and no record, hence the cast. It must be counted in the notice
  // without keeping the other from being shown.
  const app = await startApp({ data: { dailyReflections: ['lwenc:v1:AAAA', reflection] as never } });
  const { page } = app;
  await app.go('memo', 'reflection');
  const card = page.locator('.reflection-card');
  expect(await card.textContent()).toContain('<b>还好</b>');
  await page.waitForSelector('text=有 1 篇每日一省是在别的电脑或账户上加密的');
  await card.press('Enter');

  await page.click('#reflection-add-good');
  await page.keyboard.press('Escape');
  expect(await page.locator('#reflection-point-form').isVisible()).toBe(false);
  await page.click('#reflection-add-good');
  await page.keyboard.type('早睡了');
  await page.keyboard.press('Enter');
  // Blanks alone make no point.
  await page.click('#reflection-add-bad');
  await page.keyboard.type('   ');
  await page.keyboard.press('Enter');
  expect(await page.locator('.reflection-points').textContent()).toMatch(/做得好\s*早睡了/);
  await page.click('#reflection-detail-close');
  // No "不" may stand between the count and the text, which keeps the point under the good ones.
  expect(await card.textContent()).toMatch(/做得好的 1[^不]*早睡了/);

  // Saves a copy with a `createdAt`. The time of day appears on that card alone; the record
  // without one shows just month and weekday.
  await page.evaluate((createdAt) => {
    const all = window.Store!.load('dailyReflections', []);
    return window.Store!.save('dailyReflections', [{ ...all[0]!, id: 'reflection_2', createdAt }, ...all]);
  }, new Date(2027, 2, 1, 21, 5).getTime());
  const days = (): Promise<string[]> => card.locator('small').allTextContents();
  await expect.poll(days).toEqual(['2027年3月 · 周一 · 21:05', '2027年3月 · 周一']);
  expect(app.errors).toEqual([]);
});

test('today’s questions begin on the page of reflections, and a written one can be deleted', async () => {
  const answer = { questionId: 'growth_1', category: 'growth', question: '今天怎么样？', answer: '还好' } as const;
  const reflection = { id: 'reflection_1', date: '2026-03-04', qaList: [answer], reflectionList: [], updatedAt: 1 };
  const earlier = { ...reflection, id: 'reflection_0', date: '2026-03-03' };
  const app = await startApp({ data: { dailyReflections: [reflection, earlier] as never } });
  const { page } = app;
  await app.go('memo', 'reflection');
  // The button is hidden while the record of 2026-03-04 exists and can be clicked once it is
  // deleted, so the earlier record doesn't hide it.
  expect(await page.isVisible('#reflection-begin-btn')).toBe(false);
  await page.click('[data-date="2026-03-04"]');
  await page.click('#reflection-delete-btn');
  // The dialog can be in the page while still inert; a click before that ends would have no
  // effect.
  await page.waitForSelector('#confirm-modal.show .modal-content:not([inert])');
  await page.click('#confirm-ok');
  await app.told('每日一省已删除');
  expect(app.stored('dailyReflections')).toMatchObject([{ id: 'reflection_0' }]);
  await page.click('#reflection-begin-btn');
  await page.waitForSelector('#ai-messages:has-text("今天有 3 个问题")');
  expect(app.errors).toEqual([]);
});
