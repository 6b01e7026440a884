/*
 * Exercises the sticky notes page with mouse and keyboard: moving notes between folders, ordering,
 * renaming and deleting folders, and writing a note. The helpers open the page and read it from
 * two sides, the lists as drawn and the notes as the app holds them. The single test is one long
 * story, and the folder order and note positions reached in one step are the ground for the next.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { StickyFolder, StickyNote } from '../src/shell/store/shared/records';
import { type App, type AppOptions, startApp } from './harness/app';

/**
 * The id doubles as the title, so the lists of titles below also tell which note is where. Given
 * fields come last and win over the defaults.
 */
const note = (id: string, fields: Partial<StickyNote> = {}): StickyNote => {
  return { id, title: id, content: '', color: 'yellow', folderId: null, createdAt: 1, updatedAt: 1, ...fields };
};
const folders: StickyFolder[] = ['工作', '生活', '读书'].map((name, order) => {
  return { id: `folder_${order}`, name, order, createdAt: 1 };
});

async function openNotes(options: AppOptions = {}): Promise<App> {
  const app = await startApp(options);
  await app.page.evaluate(() => window.Router?.navigateTo('stickynotes'));
  await app.page.waitForSelector('#sticky-quick-title');
  // Dragging needs targets that stand still, so wait for the motion to end. Without a Motion
  // object the wait ends at once.
  await app.page.waitForFunction(() => !window.Motion?.isBusy);
  return app;
}

const titles = (page: Page): Promise<string[]> => page.locator('.sticky-note-card .sticky-title').allInnerTexts();
const entries = (page: Page): Promise<string[]> => page.locator('.sticky-entry .grow').allInnerTexts();
/**
 * The quotes let an id hold markup such as <b>; an id with a double quote would break the
 * selector.
 */
const card = (id: string): string => `.sticky-note-card[data-id="${id}"]`;
const stored = ({ page }: App, id: string): Promise<StickyNote | undefined> =>
  page.evaluate((wanted) => window.getStickyNotes?.().find((entry) => entry.id === wanted), id);

test('notes and folders are kept in order by mouse and keyboard', async () => {
  // Every plain object inherits a property called constructor, so a careless lookup of this colour
  // would find a function instead of nothing.
  const notes = [note('车票', { color: 'constructor' }), note('<b>菜谱</b>'), note('周报')];
  const app = await openNotes({ data: { stickynotes: notes, stickyFolders: folders } });
  const { page } = app;
  expect(await titles(page)).toEqual(['车票', '<b>菜谱</b>', '周报']);

  await page.dragAndDrop(card('周报'), '.sticky-entry >> text=工作');
  await page.dragAndDrop(card('车票'), '.sticky-entry >> text=已归档');
  await page.dragAndDrop(card('<b>菜谱</b>'), '.sticky-entry >> text=全部');
  // A text field takes dropped text by itself; the title field must stay empty.
  await page.dragAndDrop(card('<b>菜谱</b>'), '#sticky-quick-title');
  expect(await titles(page)).toEqual(['<b>菜谱</b>', '周报']);
  expect(await page.inputValue('#sticky-quick-title')).toBe('');
  expect(await stored(app, '周报')).toMatchObject({ folderId: 'folder_0' });
  expect(await stored(app, '车票')).toMatchObject({ archived: true });
  // Dropped on a folder further down, 工作 lands behind it. That makes 生活 the first folder, which
  // the menu below depends on.
  await page.dragAndDrop('.sticky-entry >> text=工作', '.sticky-entry >> text=读书');
  expect(await entries(page)).toEqual(['全部', '未分类', '生活', '读书', '工作', '已归档']);

  // What a mouse drags, the menu key sends.
  await page.focus(card('<b>菜谱</b>'));
  await page.keyboard.press('ContextMenu');
  await page.keyboard.press('Enter');
  expect(await stored(app, '<b>菜谱</b>')).toMatchObject({ folderId: 'folder_1' });

  await page.click('#sticky-new-folder');
  await page.keyboard.type('旅行');
  await page.keyboard.press('Enter');
  await page.hover('.sticky-entry >> text=生活');
  await page.click('.sticky-entry:has-text("生活") .sticky-rename');
  await page.keyboard.type('日常');
  await page.keyboard.press('Enter');
  expect(await entries(page)).toEqual(['全部', '未分类', '日常', '读书', '工作', '旅行', '已归档']);

  // The renamed folder still holds its note, since notes refer to it by id and not by name.
  await page.click('.sticky-entry >> text=日常');
  expect(await titles(page)).toEqual(['<b>菜谱</b>']);
  await page.fill('#sticky-quick-title', '换灯泡');
  await page.press('#sticky-quick-title', 'Enter');
  expect(await titles(page)).toEqual(['换灯泡', '<b>菜谱</b>']);
  await page.click('.sticky-entry >> text=日常', { button: 'right' });
  await page.click('#item-menu >> text=删除');
  await page.click('#confirm-ok');
  // Deleting the folder keeps its notes and leads back to the full list, without the archived 车票.
  await expect.poll(() => titles(page)).toEqual(['换灯泡', '<b>菜谱</b>', '周报']);
  expect(await stored(app, '<b>菜谱</b>')).toMatchObject({ folderId: null });
  expect(app.errors).toEqual([]);
  await app.remove();
});
