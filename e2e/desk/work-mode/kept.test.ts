/*
 * Tests what the canvas keeps when something gets in the way: full cards, closed searches, deleted
 * projects, presses that end a text, and a disk that refuses to write. Each test opens a canvas
 * with its own projects and works through the page. It then compares the cards, the stored
 * projects or the data on the disk. For a refused write, app.without runs an act during which one
 * record can't be saved.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { App } from '../../harness/app';
import { card, node, nodes, openCanvas, project, stored } from '../../harness/canvas';

let app: App;

const menuOf = async (id: string, entry: string): Promise<void> => {
  // The label of the type is pressed because it is neither a text to write on nor a button.
  await app.page.locator(`${card(id)} .wm-node-type`).click({ button: 'right' });
  await app.page.click(`#wm-context-menu >> text=${entry}`);
};

/** Chooses files of this disk; those that Playwright hands over have no path. */
async function choose(names: string[], press: () => Promise<unknown>): Promise<void> {
  const session = await app.page.context().newCDPSession(app.page);
  await session.send('Page.enable');
  // With this the browser opens no dialog of the system and sends an event instead.
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true });
  // Listens before the press, because an event that comes earlier would be missed and the wait
  // would never end.
  const opened = new Promise<number>((resolve) => {
    session.once('Page.fileChooserOpened', ({ backendNodeId }) => resolve(backendNodeId!));
  });
  await press();
  const files = names.map((name) => join(app.userData, name));
  // The files are made empty in the data folder: their paths and names matter here, not their
  // contents.
  for (const path of files) writeFileSync(path, '');
  await session.send('DOM.setFileInputFiles', { files, backendNodeId: await opened });
  await session.detach();
}

test('a card of files keeps its name, and says so when it is full', async () => {
  // A card holds ten files. Nine are there and two are added, so one goes in and the notice speaks
  // of 1 left out.
  const nine = Array.from({ length: 9 }, (_, nth) => ({ path: `/a/${nth}.txt`, name: `${nth}.txt` }));
  app = await openCanvas([
    project('p', [
      node('合同资料', 200, 96, { type: 'file', files: nine, content: '/a/0.txt' }),
      node('b', 600, 96, { type: 'file', title: '新文件节点' }),
    ]),
  ]);
  const { page } = app;
  await choose(['x.txt', 'y.txt'], () => menuOf('合同资料', '添加文件'));
  await app.told('还有 1 个没放进去');
  expect((await nodes(page))[0]).toMatchObject({ title: '合同资料', files: { length: 10 } });
  // No choice of files is awaited here, as the full card answers with its notice.
  await menuOf('合同资料', '添加文件');
  await app.told('这张已经满了');
  // Takes back the whole addition, from 10 files to 9.
  await page.keyboard.press('Control+z');
  expect((await nodes(page))[0]?.files).toHaveLength(9);

  // This card still has the name a new one gets, so it is named after its files. The card above
  // had a name of its own and kept it.
  await choose(['x.txt', 'y.txt'], () => page.click('.wm-upload'));
  await expect.poll(async () => (await nodes(page))[1]?.title).toBe('x.txt 等2个文件');
});

test('a closed search is over, and what was on a card before it was a picture is there again', async () => {
  app = await openCanvas([project('p', [node('a', 200, 96, { content: '买酒' }), node('b', 600, 96)])]);
  const { page } = app;
  await page.click('#wm-search-toggle');
  await page.keyboard.type('酒');
  await page.waitForSelector(`${card('b')}.wm-search-dim`);
  // What is being written can be read, although nobody has searched for it.
  await page.locator(`${card('b')} .wm-node-title`).dblclick();
  // The card doesn't match the search and is dimmed, until its title is being written.
  await expect.poll(() => page.locator(card('b')).evaluate((one) => getComputedStyle(one).opacity)).toBe('1');
  await page.click('#wm-search-toggle');
  await page.waitForSelector('.wm-search-dim', { state: 'detached' });

  await menuOf('a', '图片');
  // Not awaited here, so that the page is already listening when the click opens the chooser.
  const chosen = page.waitForEvent('filechooser');
  await page.click('.wm-upload');
  await (await chosen).setFiles('assets/icon.png');
  await page.waitForSelector('.wm-node-image');
  // The card changes its type back and forth, and each type finds its own content again: first the
  // text, then the picture without a new choice.
  await menuOf('a', '文本');
  expect(await page.locator(`${card('a')} .wm-node-text`).innerText()).toBe('买酒');
  await menuOf('a', '图片');
  await page.waitForSelector('.wm-node-image');
});

test('the deletion of a project is the last thing that Ctrl+Z means, and no archived one takes its place', async () => {
  // The archived project is the only other one. After the deletion no project may be shown rather
  // than this one.
  const [shown, old] = [project('甲', [node('a', 200, 96)]), { ...project('旧', []), archived: true }];
  app = await openCanvas([old, shown]);
  const { page } = app;
  // Makes a step that can be undone before the deletion. The first Ctrl+Z must bring back the
  // project with both cards, and the second takes away 计划.
  await page.evaluate(() => window.WM!.addNode('甲', 'text', '计划'));
  await page.click('#wm-project-list >> text=甲', { button: 'right' });
  await page.click('#wm-project-ctx-menu >> text=删除');
  await page.click('#confirm-ok');
  await app.told('项目已移入回收站');
  expect(await page.evaluate(() => window.WM!.getCurrentProjectId())).toBe(null);
  await page.keyboard.press('Control+z');
  await page.waitForSelector(card('a'));
  const titles = async () => (await stored(page)).find(({ id }) => id === '甲')?.nodes.map(({ title }) => title);
  expect(await titles()).toEqual(['a', '计划']);
  await page.keyboard.press('Control+z');
  expect(await titles()).toEqual(['a']);

  // Of one that wasn't shown nothing is seen but the list.
  await page.click('#wm-project-list >> text=归档');
  await page.click('#wm-project-list >> text=旧', { button: 'right' });
  await page.click('#wm-project-ctx-menu >> text=删除');
  await page.click('#confirm-ok');
  await page.locator('#confirm-modal').waitFor({ state: 'hidden' });
  await page.keyboard.press('Control+z');
  // The page shows nothing of this undo, so the test waits until the store has both projects
  // again.
  await page.waitForFunction(() => window.Store!.load('workModeProjects')?.length === 2);
  expect(await page.evaluate(() => window.WM!.getCurrentProjectId())).toBe('甲');
});

test('a press on another project means that one, also when it ends a text that puts its own first', async () => {
  // 甲 gets the oldest time and 丙 the newest, so a text written in 甲 moves its entry from the
  // bottom of the list to the top.
  const projects = ['甲', '乙', '丙'].map((id, place) => ({ ...project(id, [node(id, 200, 96)]), updatedAt: place }));
  app = await openCanvas(projects);
  const { page } = app;
  const entry = (id: string) => page.locator('.wm-project-item', { hasText: id });
  // The editor is left open on purpose: the next press on the list must both end the text and
  // choose a project.
  const write = async (id: string): Promise<void> => {
    await page.locator(`${card(id)} .wm-node-title`).dblclick();
    await page.keyboard.type('想');
  };
  await entry('甲').click();
  await write('甲');
  // Ending the text in 甲 puts 甲 first while the pointer is still pressing. The choice must be 丙,
  // where the press began, and not whatever has slid under the pointer.
  await entry('丙').click();
  await page.waitForSelector(card('丙'));
  await expect.poll(() => page.locator('.wm-project-item').first().innerText()).toContain('甲');
  await write('丙');
  await entry('甲').click({ button: 'right' });
  await page.click('#wm-project-ctx-menu >> text=删除');
  // The same with the right button: the question must name 甲, although 丙 has just moved up.
  await page.waitForSelector('#confirm-message >> text=「甲」');
  await page.click('#confirm-cancel');
  await page.locator('#confirm-modal').waitFor({ state: 'hidden' });

  // The keys go on with the project that has moved to the top.
  await page.locator('.wm-project-row', { hasText: '乙' }).locator('.icon-btn').click();
  await page.click('#wm-project-ctx-menu >> text=置顶');
  await expect.poll(() => page.locator('.wm-project-item').first().innerText()).toContain('乙');
  expect(await page.locator('.wm-project-row:focus-within').innerText()).toContain('乙');
});

test('a text that the disk has refused waits for its writer on its card', async () => {
  app = await openCanvas([project('甲', [node('a', 200, 96)]), project('乙', [])]);
  const { page } = app;
  await app.without('workModeProjects', async () => {
    await page.locator(`${card('a')} .wm-node-text`).dblclick();
    await page.keyboard.type('想了很久的话');
    // Leaving for the other project ends the text, and this is the write that the disk refuses.
    await page.click('#wm-project-list >> text=乙');
    await app.told('数据保存到磁盘失败');
  });
  await page.click('#wm-project-list >> text=甲');
  expect(await page.inputValue('textarea.wm-editing')).toBe('想了很久的话');
  // Ending the editor with Escape keeps the text here, and this time it reaches the disk.
  await page.keyboard.press('Escape');
  await expect.poll(() => JSON.stringify(app.stored('workModeProjects'))).toContain('想了很久的话');
});

test('what is typed on a full disk stays in sight, on new cards and old ones, until the disk takes it', async () => {
  app = await openCanvas([project('甲', [node('a', 200, 96, { content: '买菜' })])]);
  const { page, errors } = app;
  // Empties the list after each refusal, so that the next call waits for a new one. It sets the
  // length because the app goes on adding to this same array.
  const whenRefused = async (): Promise<void> => {
    await expect.poll(() => errors.some((error) => error.includes('磁盘写入失败'))).toBe(true);
    errors.length = 0;
  };
  // Errors from before are dropped, or the first wait would be over at once.
  const onFullDisk = (act: () => Promise<void>): Promise<void> => {
    errors.length = 0;
    return app.without('workModeProjects', act);
  };
  const keeps = (text: string) => expect.poll(() => JSON.stringify(app.stored('workModeProjects'))).toContain(text);

  await onFullDisk(async () => {
    await page.locator(`${card('a')} .wm-node-text`).dblclick();
    // Selects the old 买菜, so that the typed text replaces it.
    await page.keyboard.press('Control+a');
    await page.keyboard.type('想了很久');
    // Once while its writer thinks, and once more when he leaves.
    await whenRefused();
    await page.mouse.click(900, 700);
    await whenRefused();
    await expect.poll(() => page.inputValue('.wm-editing')).toBe('想了很久');
  });
  // The disk takes writes again from here, so ending the editor is enough to save.
  await page.keyboard.press('Escape');
  await keeps('想了很久');

  await onFullDisk(async () => {
    // The double click makes a new card, whose first write is refused before a letter is typed.
    // Its title is refused as well, and must stay in the editor.
    await page.mouse.dblclick(800, 600);
    await whenRefused();
    await page.keyboard.type('新的念头');
    await page.keyboard.press('Enter');
    await whenRefused();
    await expect.poll(() => page.inputValue('.wm-editing')).toBe('新的念头');
    // The notice of a text saved again would be untrue while the disk still refuses.
    expect(await page.getByText('又存了回来').count()).toBe(0);
  });
  await page.keyboard.press('Escape');
  await keeps('新的念头');

  // A card without a word on it goes with its refusal.
  await onFullDisk(async () => {
    await page.mouse.dblclick(500, 650);
    await whenRefused();
    await page.keyboard.press('Escape');
    // Two cards remain, the first one and 新的念头. The third was never stored and had no text to
    // keep.
    await expect.poll(() => page.locator('.workmode-node').count()).toBe(2);
  });
});
