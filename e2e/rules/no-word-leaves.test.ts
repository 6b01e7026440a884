/*
 * Walks through the pages with hostile records in the store, opens each diary's preview and has a
 * chat reply drawn, then expects that no request went out. Texts are checked along the way,
 * because a page that drew nothing would pass without proving anything.
 */
import { expect, test } from 'vitest';
import { idle, send } from '../harness/chat-page';
import { visit } from '../harness/driver';
import { data, startWatched } from '../harness/hostile';

test('whatever a reply, a diary, a note or an import holds, drawing it asks the network for nothing', async () => {
  const { page, asked, reload } = await startWatched({});
  await reload();
  const routes = [
    'memo/diary',
    'memo/task',
    'memo/media',
    'memo/reflection',
    'finance',
    'study',
    'stickynotes',
    'pet',
    'challenge',
    'exercise',
    'calendar',
    'knowledge',
    'workmode',
    'agent',
    'ai',
  ];
  for (const route of [...routes, 'settings']) {
    await visit(page, route);
    expect(await page.innerText('.main-content')).not.toBe('');
  }
  for (const { id } of data.diaries) {
    // The preview is opened by id through the page's own function, so each diary gets its turn
    // wherever its card is.
    await page.evaluate((diary) => window.showDiaryPreviewById?.(diary), id);
    await expect.poll(() => page.innerText('#diary-preview-text')).toContain('字');
  }
  await page.keyboard.press('Escape');

  await visit(page, 'ai');
  await expect.poll(() => page.locator('#agent-module .ai-message').count()).toBe(2);
  await send(page, '你好');
  await idle(page);
  await page.waitForFunction((count) => document.querySelectorAll('#ai-module .ai-message').length === count, 4);
  // Pictures or styles named in the reply may be asked for a little after it is drawn, hence the
  // wait before the final check.
  await page.waitForLoadState('networkidle');
  expect(await page.locator('#ai-module .ai-message.assistant').last().innerText()).toContain('字');
  expect([...asked]).toEqual([]);
});
