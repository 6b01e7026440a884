/*
 * Drives the study page of a started app and checks goals by the text on their cards. The first
 * test takes one goal through its life, so each step starts from the amount the step before it
 * left. The second seeds two goals and checks when the list is sorted anew.
 */
import { expect, test } from 'vitest';
import { startApp } from '../../harness/app';

test('a goal is added, moved by its daily share, celebrated and deleted', async () => {
  // The set clock fixes the sums: 14 March is 3 days off but, with today, leaves 4 days to work
  // in, so 12 章 make 3 a day.
  const app = await startApp({ fakeTimers: true, now: new Date('2026-03-11T10:00:00') });
  const { page } = app;
  await app.go('study');
  await page.fill('#goal-title', '<i>三体</i>');
  await page.fill('#goal-total', '十二章');
  await page.fill('#goal-deadline', '2026-03-14');
  await page.fill('#goal-unit', '章');
  // Two quick clicks must make one goal: a second card would make the strict locator below throw.
  await page.dblclick('#add-goal');
  expect(await page.locator('text=请填写完整的目标信息').count()).toBe(0);
  const card = page.locator('.goal-card');
  expect(await card.innerText()).toMatch(
    /编程\s+<i>三体<\/i>\s+3天后截止\s+今日建议 3 章\s+0%\s+0\/12 章\s+▸ 暂无进度记录/,
  );

  await page.dblclick('.goal-quota');
  await page.locator('.goal-percent', { hasText: '25%' }).waitFor();
  expect(await card.innerText()).toMatch(/3\/12 章\s+▼ 进度历史 \(1\)\s+🔥 连续 1 天/);
  await page.click('.goal-history-toggle');
  expect(await page.locator('.goal-history').innerText()).toBe('今天+3 章');

  // The typed 2 replaces the 3 booked before; adding it would give 5.
  await page.click('[title=填写进度]');
  await page.keyboard.type('2');
  await page.keyboard.press('Enter');
  await page.getByText('2/12 章').waitFor();
  await page.click('[title=编辑]');
  await page.fill('#goal-edit-total', '3');
  await page.keyboard.press('Enter');
  await app.told('目标已更新');
  await page.click('[title="加 1"]');
  await page.locator('#goal-celebrate-modal.show').waitFor();
  expect(await page.locator('#celebrate-goal-name').innerText()).toBe('<i>三体</i>');
  await page.click('#celebrate-close');
  expect(await page.locator('#goal-completion-rate').innerText()).toBe('100%');

  await page.click('[title=编辑]');
  await page.click('#goal-edit-delete');
  await page.click('#confirm-ok');
  await page.getByText('暂无学习目标，添加第一个吧！').waitFor();
  expect(app.errors).toEqual([]);
});

test('a goal stays under the pointer while its progress passes that of another', async () => {
  const goal = { total: 10, unit: '章', category: '阅读', createdAt: 1, updatedAt: 1, deadline: null, progressLog: [] };
  const studyGoals = ['甲', '乙'].map((title, completed) => ({ ...goal, id: title, title, completed }));
  const app = await startApp({ data: { studyGoals } as never });
  const { page } = app;
  await app.go('study');
  await page.selectOption('#goal-sort-select', 'completed-asc');
  // If the list were sorted after each press, 甲 at 2 would drop below 乙 at 1 and the third press
  // would hit 乙, giving 2 and 2.
  for (const _ of ['once', 'twice', 'and again']) await page.click('[title="加 1"] >> nth=0');
  expect(await page.locator('.goal-amount').allInnerTexts()).toEqual(['3/10 章', '1/10 章']);
  await page.selectOption('#goal-sort-select', 'completed-desc');
  await page.selectOption('#goal-sort-select', 'completed-asc');
  expect(await page.locator('.goal-amount').allInnerTexts()).toEqual(['1/10 章', '3/10 章']);
});
