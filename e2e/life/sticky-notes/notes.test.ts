/*
 * Works the board of sticky notes as a user does: dragging, typing, closing, undoing and asking
 * the model, and checks that no text is lost or ends up in another note. The tests share one model
 * server, and each starts its own application, mostly through openNotes. Two views of the data are
 * compared: `stored` asks the running page for a note, while `app.stored` reads what the
 * application has saved. Replies that are held back or never come let a test act while the model
 * is still at work.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { StickyFolder, StickyNote } from '../../../src/shell/store/shared/records';
import { held, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';

const server = await startModelServer();

/**
 * The title is the id unless told otherwise, so the same word finds a card and is expected as its
 * title. All times are equal, so the order on the board can't come from them.
 */
const note = (id: string, fields: Partial<StickyNote> = {}): StickyNote => {
  return { id, title: id, content: '', color: 'yellow', folderId: null, createdAt: 1, updatedAt: 1, ...fields };
};
/**
 * The ids follow the position: folder_0 is 工作, folder_1 is 生活 and folder_2 is 读书.
 */
const folders: StickyFolder[] = ['工作', '生活', '读书'].map((name, order) => {
  return { id: `folder_${order}`, name, order, createdAt: 1 };
});

/**
 * `data` is built after the spread of `options`, so the default aiConfig stays unless the caller's
 * data brings its own.
 */
async function openNotes(options: AppOptions = {}): Promise<App> {
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm' };
  const app = await startApp({ ...options, data: { aiConfig, ...options.data } });
  await app.go('stickynotes');
  await app.page.waitForSelector('#sticky-quick-title');
  await app.page.waitForFunction(() => !window.Motion?.isBusy);
  return app;
}

const titles = (page: Page): Promise<string[]> => page.locator('.sticky-note-card .sticky-title').allInnerTexts();
const entries = (page: Page): Promise<string[]> => page.locator('.sticky-entry .grow').allInnerTexts();
/**
 * The id stands in quotes, so markup such as "<b>菜谱</b>" fits; an id with a double quote would
 * break the selector.
 */
const card = (id: string): string => `.sticky-note-card[data-id="${id}"]`;
/**
 * Runs the search in the page, so it sees changes that may not be written yet. Gives undefined
 * when the note is gone, which the deletion below waits for.
 */
const stored = ({ page }: App, id: string): Promise<StickyNote | undefined> =>
  page.evaluate((wanted) => window.getStickyNotes?.().find((entry) => entry.id === wanted), id);

test('notes and folders are kept in order by mouse and keyboard', async () => {
  // "constructor" is a name that plain objects inherit, so looking it up as a colour can find a
  // function where nothing was expected. The card has to appear all the same.
  const notes = [note('车票', { color: 'constructor' }), note('<b>菜谱</b>'), note('周报')];
  const app = await openNotes({ data: { stickynotes: notes, stickyFolders: folders } });
  const { page } = app;
  expect(await titles(page)).toEqual(['车票', '<b>菜谱</b>', '周报']);

  await page.dragAndDrop(card('周报'), '.sticky-entry >> text=工作');
  await page.dragAndDrop(card('车票'), '.sticky-entry >> text=已归档');
  await page.dragAndDrop(card('<b>菜谱</b>'), '.sticky-entry >> text=全部');
  // A text field takes dropped text by default; the field must stay empty, and the note must stay
  // where it was.
  await page.dragAndDrop(card('<b>菜谱</b>'), '#sticky-quick-title');
  expect(await titles(page)).toEqual(['<b>菜谱</b>', '周报']);
  expect(await page.inputValue('#sticky-quick-title')).toBe('');
  expect(await stored(app, '周报')).toMatchObject({ folderId: 'folder_0' });
  expect(await stored(app, '车票')).toMatchObject({ archived: true });
  // A folder dropped on one further down lands behind it: 工作, 生活, 读书 becomes 生活, 读书, 工作.
  await page.dragAndDrop('.sticky-entry >> text=工作', '.sticky-entry >> text=读书');
  expect(await entries(page)).toEqual(['全部', '未分类', '生活', '读书', '工作', '已归档']);

  // A note that rises under the pointer doesn't slip from it at its lower edge.
  const place = (await page.locator(card('周报')).boundingBox())!;
  // The place was measured before the card rose, and the pointer rests 5 pixels above its lower
  // edge. The hover is checked after the animations have finished, when a card that moved away
  // would have lost it.
  await page.mouse.move(place.x + place.width / 2, place.y + place.height - 5);
  const settle = (note: Element) => Promise.all(note.getAnimations().map(({ finished }) => finished));
  await page.locator(card('周报')).evaluate(settle);
  expect(await page.locator(`${card('周报')}:hover`).count()).toBe(1);

  // What a mouse drags, the menu key sends.
  await page.focus(card('<b>菜谱</b>'));
  // Enter takes the first entry of the menu. After the reordering that is 生活, thus folder_1.
  await page.keyboard.press('ContextMenu');
  await page.keyboard.press('Enter');
  expect(await stored(app, '<b>菜谱</b>')).toMatchObject({ folderId: 'folder_1' });

  // The second click of the double click must not make a second folder: 旅行 appears once in the
  // list below.
  await page.dblclick('#sticky-new-folder');
  await page.keyboard.type('旅行');
  await page.keyboard.press('Enter');
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('sticky-new-folder');
  await page.hover('.sticky-entry >> text=生活');
  await page.click('.sticky-entry:has-text("生活") .sticky-rename');
  // Typing replaces the old name, so the field has to open with it selected; otherwise the two
  // names would run together.
  await page.keyboard.type('日常');
  await page.keyboard.press('Enter');
  expect(await entries(page)).toEqual(['全部', '未分类', '日常', '读书', '工作', '旅行', '已归档']);

  await page.click('.sticky-entry >> text=日常');
  expect(await titles(page)).toEqual(['<b>菜谱</b>']);
  await page.fill('#sticky-quick-title', '换灯泡');
  // Twice clicked, once added. The new note goes into the open folder and to the front, and its
  // detail view stays closed.
  await page.dblclick('#sticky-add-btn');
  expect(await titles(page)).toEqual(['换灯泡', '<b>菜谱</b>']);
  expect(await page.isVisible('#sticky-detail-modal')).toBe(false);
  await page.click('.sticky-entry >> text=日常', { button: 'right' });
  await page.click('#item-menu >> text=删除');
  await page.click('#confirm-ok');
  // Deleting the folder keeps its notes, now without a folder, and the board goes back to showing
  // all. 车票 is absent because it was archived.
  await expect.poll(() => titles(page)).toEqual(['换灯泡', '<b>菜谱</b>', '周报']);
  expect(await stored(app, '<b>菜谱</b>')).toMatchObject({ folderId: null });
  expect(app.errors).toEqual([]);
});

test('what is typed stays in its own note, however that is closed, and so does what the model writes', async () => {
  const app = await openNotes({ data: { stickynotes: [note('甲'), note('乙', { content: '乙的内容' }), note('丙')] } });
  const { page } = app;
  const edit = async (id: string): Promise<void> => {
    await page.click(card(id));
    await page.click('#sticky-edit-btn');
  };
  const isClosed = (): Promise<unknown> => page.waitForSelector('#sticky-detail-modal', { state: 'hidden' });

  await edit('甲');
  await page.keyboard.type('滚轮关掉');
  // The pointer is moved off to the left first, and turning the wheel there closes the note. What
  // was typed must be kept without a click on save.
  await page.mouse.move(20, 400);
  await page.mouse.wheel(0, 100);
  await isClosed();
  await edit('乙');
  expect(await stored(app, '甲')).toMatchObject({ content: '滚轮关掉' });

  // What could not be written goes along with the next save.
  await app.without('stickynotes', async () => {
    await page.fill('#sticky-detail-content', '磁盘满了');
    await app.told('保存到磁盘失败');
  });
  await page.click('#sticky-save-btn');
  // Nothing is typed between the failure and this save, so the text that missed the disk must
  // still be pending. An empty object matches any note, but the list must have three.
  await expect.poll(() => app.stored('stickynotes')).toMatchObject([{}, { id: '乙', content: '磁盘满了' }, {}]);
  await page.click('#sticky-edit-btn');

  // Another note opens over the one that is being written.
  await page.fill('#sticky-detail-title', '乙乙');
  // An id that doesn't exist changes nothing: the next text still goes into 乙. Opening 丙 then
  // stores both fields of 乙 and leaves 丙 as it was.
  await page.evaluate(() => window.openStickyDetail?.('没有这张'));
  await page.fill('#sticky-detail-content', '乙的新内容');
  await page.evaluate(() => window.openStickyDetail?.('丙'));
  expect(await stored(app, '乙')).toMatchObject({ title: '乙乙', content: '乙的新内容' });
  expect(await stored(app, '丙')).toMatchObject({ title: '丙', content: '' });

  const reply = { choices: [{ delta: { content: '【内容】丙的扩展' } }] };
  server.answer({ lines: [500, `data: ${JSON.stringify(reply)}`, '', 'data: [DONE]', ''] });
  // The note is closed while the model still writes for it, and 甲 is opened. The late text must be
  // reported as not written and must not land in 甲, whose field is open by then.
  await page.click('#sticky-edit-btn');
  await page.click('#sticky-expand-btn');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await isClosed();
  await edit('甲');
  await app.told('没有写入');
  expect(await page.inputValue('#sticky-detail-content')).toBe('滚轮关掉');
  await page.press('#sticky-detail-title', 'Enter');
  await page.click('#sticky-edit-btn');

  server.answer({ text: ['【内容】', '写得更长'] });
  await page.click('#sticky-expand-btn');
  await app.told('AI 已扩展');
  expect(await page.inputValue('#sticky-detail-content')).toBe('写得更长');
  await page.focus('#sticky-detail-content');
  // What the model wrote is one step that the field's own undo can take back, so the user's text
  // returns.
  await page.keyboard.press('ControlOrMeta+z');
  expect(await page.inputValue('#sticky-detail-content')).toBe('滚轮关掉');

  // "满意了再点「保存」，不满意就不会留下": what the user has made of it goes only by their word.
  const expand = async (): Promise<void> => {
    // The button is disabled while an expansion runs, so waiting for it keeps one round from
    // running into the next.
    await page.waitForSelector('#sticky-expand-btn:enabled');
    server.answer({ text: ['【内容】', '又写了一遍'] });
    await page.click('#sticky-expand-btn');
    await expect.poll(() => page.inputValue('#sticky-detail-content')).toBe('又写了一遍');
  };
  // Model text that the user hasn't touched is dropped on Escape without a question, and the
  // stored text returns.
  await expand();
  await page.keyboard.press('Escape');
  await page.click('#sticky-edit-btn');
  expect(await page.inputValue('#sticky-detail-content')).toBe('滚轮关掉');
  await expand();
  // Once the user has changed it, closing asks first. Giving it up by confirming leaves the stored
  // note as it was.
  await page.locator('#sticky-detail-content').pressSequentially('，改了改');
  await page.click('#sticky-detail-modal [data-close]:visible');
  await page.getByText('放弃刚才输入的内容？').waitFor();
  await page.click('#confirm-ok');
  expect(await stored(app, '甲')).toMatchObject({ content: '滚轮关掉' });
  await page.click('#sticky-edit-btn');
  await expand();
  await page.click('#sticky-save-btn');
  await expect.poll(() => stored(app, '甲')).toMatchObject({ content: '又写了一遍' });
  await page.click('#sticky-edit-btn');

  // The phone wrote into the open note; only what was changed here goes over it.
  await page.evaluate(() => {
    // Saves new titles behind the back of the open editor. The colour and the archiving changed
    // there are then merged field by field, so the title from outside survives; writing the whole
    // open note would put the old one back.
    const notes = window.getStickyNotes!().map((entry) => ({ ...entry, title: '手机改的' }));
    void window.Store!.save('stickynotes', notes);
  });
  await page.check('#sticky-detail-colors [value=pink]');
  await page.click('#sticky-archive-btn');
  expect(await page.innerText('#sticky-detail-modal')).toMatch(/手机改的[\s\S]*取消归档/);
  expect(await stored(app, '甲')).toMatchObject({ title: '手机改的', color: 'pink', archived: true });
  await page.click('#sticky-delete-btn');
  await page.click('#confirm-ok');
  await expect.poll(() => stored(app, '甲')).toBeUndefined();
  // The failed write above was brought about on purpose and leaves errors that name stickynotes,
  // so these are let through.
  expect(app.errors.filter((error) => !error.includes('stickynotes'))).toEqual([]);
});

test('what was typed and is no note yet is there again after a restart, however long', async () => {
  // The first application leaves two kinds of unfinished text behind, a draft on the board and
  // ideas in the quick dialog. The second one starts on the same folder and must find both.
  const first = await openNotes();
  await first.page.fill('#sticky-quick-title', '周末');
  await first.page.fill('#sticky-quick-content', '去看海');
  await first.page.keyboard.press('Control+Shift+N');
  await first.page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-input');
  const idea = `${'想'.repeat(800)}\n末尾`;
  // Inserts the 800 characters in one go instead of pressing a key for each.
  await first.page.keyboard.insertText('想'.repeat(800));
  await first.page.keyboard.press('Escape');
  await first.page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  // Nobody has taken back the first one when the next is left, and the shortcut is pressed twice.
  for (const _ of ['opens', 'stays']) await first.page.keyboard.press('Control+Shift+N');
  await first.page.keyboard.type('末');
  // Pressed between the two characters, the shortcut must neither close the dialog nor clear it:
  // "末" and "尾" still make "末尾". This idea is joined to the first by a line break, which gives
  // `idea`.
  await first.page.keyboard.press('Control+Shift+N');
  await first.page.keyboard.type('尾');
  await first.page.keyboard.press('Escape');
  await first.quit();

  const app = await openNotes({ userData: first.userData });
  const { page } = app;
  expect([await page.inputValue('#sticky-quick-title'), await page.inputValue('#sticky-quick-content')]).toEqual([
    '周末',
    '去看海',
  ]);
  await page.click('#sticky-add-btn');
  await page.keyboard.press('Control+Shift+N');
  // Another one that is saved first takes nothing from it.
  server.answer({ text: ['念头'] });
  await page.keyboard.type('买灯泡');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  await page.keyboard.press('Control+Shift+N');
  await page.keyboard.type('完');
  // The recalled text goes before what is already typed, hence `idea`, a line break and "完".
  // Saving 买灯泡 in between has not used it up.
  await page.click('#sticky-quick-recall');
  await page.keyboard.press('Enter');
  await expect
    .poll(() => app.stored('stickynotes'))
    .toMatchObject([{ content: `${idea}\n完` }, { content: '买灯泡' }, { title: '周末' }]);
  // Its file is written right behind that of the notes.
  await expect.poll(() => app.stored('unsavedNotes')).toEqual({ title: '', content: '', idea: '' });
});

test('the model drafts a note; an idea is caught over any dialog, gets its title from the model, and outlives the end of the application while it waits', async () => {
  const app = await openNotes();
  const { page } = app;
  // Pairs of title and content, so that one comparison checks both and the number of notes.
  const ideas = (): Promise<[string, string][] | undefined> =>
    page.evaluate(() => window.getStickyNotes?.().map(({ title, content }) => [title, content]));
  // Waits for the focus before typing, as the first keys would otherwise go to whatever lies
  // below. The second press of the shortcut has to leave the typed text alone.
  const capture = async (text: string): Promise<void> => {
    await page.keyboard.press('Control+Shift+N');
    await page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-input');
    await page.keyboard.type(text);
    await page.keyboard.press('Control+Shift+N');
    expect(await page.inputValue('#sticky-quick-input')).toBe(text);
  };

  // The title is split between two pieces, so "早餐" and "计划" have to be joined before the markers
  // are read.
  server.answer({ text: ['【标题】早餐', '计划\n【内容】燕麦\n鸡蛋'] });
  await page.fill('#sticky-quick-title', '早饭');
  await page.click('#sticky-ai-btn');
  await app.told('AI 已生成');
  expect(await page.innerText('#sticky-quick-other-text')).toBe('早饭');
  // The user's own words are set aside when the draft comes in. Swapping twice brings them back
  // and then returns to the draft, with nothing lost either way.
  await page.click('#sticky-quick-swap');
  expect(await page.inputValue('#sticky-quick-title')).toBe('早饭');
  await page.click('#sticky-quick-swap');
  expect(await page.inputValue('#sticky-quick-title')).toBe('早餐计划');
  expect(await page.inputValue('#sticky-quick-content')).toBe('燕麦\n鸡蛋');

  await app.go('memo', 'diary');
  await page.click('#diary-new-btn');
  // Both ideas are left with Escape above the open diary editor. That key may close just the upper
  // dialog, and the second idea must be added to the first, not replace it.
  for (const text of ['随手关掉', '又关掉了']) {
    await capture(text);
    await page.keyboard.press('Escape');
    await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  }
  expect(await page.isVisible('#diary-edit-modal')).toBe(true);

  // The quotation marks and the second line don't belong to a title: 暖光 is what remains.
  server.answer({ text: ['「暖光」\n因为是灯'] });
  await capture('');
  await page.click('#sticky-quick-recall');
  expect(await page.inputValue('#sticky-quick-input')).toBe('随手关掉\n又关掉了');
  await page.fill('#sticky-quick-input', '阳台装灯');
  await page.keyboard.press('Enter');
  await app.told('已保存到便利贴');
  await expect.poll(ideas).toEqual([['暖光', '阳台装灯']]);

  server.answer({ silent: true });
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  await capture('还在等标题');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  // The title is still awaited when the application ends. The note was stored without one
  // beforehand, so the idea is not lost.
  await app.quit();
  expect(app.stored('stickynotes')).toMatchObject([{ title: '', content: '还在等标题' }, { title: '暖光' }]);
});

test('Ctrl+Z finds a note whose card still flies off, and what a model brings late leaves everybody at their work', async () => {
  // An older entry lies in the trash, deleted 1e8 milliseconds ago, nearly 28 hours. Undo has to
  // take the note just deleted and not this task.
  const trash = [{ id: 'trash_1', type: 'task', label: '旧任务', deletedAt: Date.now() - 1e8, item: { id: 'task_1' } }];
  const stickynotes = [note('周报', { folderId: 'folder_0' }), note('车票'), note('菜谱')];
  const app = await openNotes({ data: { stickynotes, stickyFolders: folders, trash: trash as never } });
  const { page } = app;
  await page.focus(card('车票'));
  await page.keyboard.press('Control+d');
  // Pressed while the card still flies off, so undo can't depend on the animation having ended.
  // Both lists are sorted below because the place of the restored note is not what is checked.
  await page.keyboard.press('Control+z');
  await app.told('已恢复便利贴');
  await expect.poll(() => page.locator('.deleting').count()).toBe(0);
  expect((await titles(page)).sort()).toEqual(['周报', '菜谱', '车票'].sort());

  // From a card that leaves the board the keyboard goes on to the next.
  await page.click('.sticky-entry >> text=未分类');
  await page.focus(card('车票'));
  // 周报 lies in a folder, so this view holds 车票 and 菜谱. Moving 车票 away leaves 菜谱, and the focus has
  // to go there rather than get lost with the removed card.
  await page.keyboard.press('ContextMenu');
  await page.keyboard.press('Enter');
  await expect.poll(() => page.evaluate(() => (document.activeElement as HTMLElement).dataset.id)).toBe('菜谱');

  const title = held({ text: ['牛奶'] });
  server.answer(title.answer);
  await page.keyboard.press('Control+Shift+N');
  await page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-input');
  await page.keyboard.type('下班买牛奶');
  await page.keyboard.press('Enter');
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  await page.click('.sticky-entry >> text=工作');
  // The title arrives after the user has gone to another folder. It must reach the stored note
  // without changing the folder on view.
  title.give();
  await expect.poll(() => app.stored('stickynotes')).toMatchObject([{ title: '牛奶' }, {}, {}, {}]);
  expect(await page.innerText('#sticky-folder-list .active')).toContain('工作');

  const draft = held({ text: ['【标题】露营\n【内容】帐篷'] });
  server.answer(draft.answer);
  await page.fill('#sticky-quick-title', '周末');
  await page.click('#sticky-ai-btn');
  await app.go('memo', 'task');
  // The draft is released once the change of page is over, so it surely arrives while the board is
  // out of sight. It must be announced there and be in the fields on return.
  await page.waitForFunction(() => !window.Motion?.isBusy);
  draft.give();
  await app.told('便利贴写好了');
  await app.go('stickynotes');
  expect(await page.inputValue('#sticky-quick-content')).toBe('帐篷');
  expect(app.errors).toEqual([]);
});

test('without a model, the button for it leads to the settings', async () => {
  // Started without any data, thus without a configured model; openNotes would have put one in.
  const app = await startApp();
  const { page } = app;
  await app.go('stickynotes');
  await page.fill('#sticky-quick-title', '早饭');
  await page.click('#sticky-ai-btn');
  await page.click('text=去设置');
  await page.waitForSelector('#settings-models', { state: 'visible' });
});

test('an idea is stored at once and gets its title later; an older one is not lost and the next can be written', async () => {
  const app = await openNotes();
  const { page } = app;
  // The key decides how the dialog is left: Escape puts the text aside, Enter saves it, and End
  // moves the caret and keeps the dialog open.
  const capture = async (text: string, key: string): Promise<void> => {
    await page.keyboard.press('Control+Shift+N');
    await page.waitForFunction(() => document.activeElement?.id === 'sticky-quick-input');
    await page.keyboard.type(text);
    await page.keyboard.press(key);
  };
  await capture('没存的', 'Escape');
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  const title = held({ text: ['灯'] });
  server.answer(title.answer);
  await capture('买灯泡', 'Enter');
  await page.waitForSelector('#sticky-quick-modal', { state: 'hidden' });
  // Read once, without polling: by the time the dialog is hidden the idea must already be stored,
  // although its title is still held back.
  expect(app.stored('stickynotes')).toMatchObject([{ title: '', content: '买灯泡' }]);

  await capture('换窗帘', 'End');
  // The title comes in while the next idea is being typed. That text must stay, and the one put
  // aside earlier can still be recalled in front of it.
  title.give();
  await expect.poll(() => app.stored('stickynotes')).toMatchObject([{ title: '灯', content: '买灯泡' }]);
  await page.click('#sticky-quick-recall');
  expect(await page.inputValue('#sticky-quick-input')).toBe('没存的\n换窗帘');
  expect(app.errors).toEqual([]);
});

test('“保存” right after a note was saved by itself waits for the disk, too', async () => {
  const app = await openNotes({ data: { stickynotes: [note('爬山')] } });
  const { page } = app;
  await page.click(card('爬山'));
  await page.click('#sticky-edit-btn');
  await app.without('stickynotes', async () => {
    await page.fill('#sticky-detail-content', '周六去');
    // Both events are sent in one go inside the page. The blur makes the note save itself, and the
    // click on save follows before that write can have ended, so it has to wait for the same
    // result.
    await page.evaluate(() => {
      window.dispatchEvent(new Event('blur'));
      document.getElementById('sticky-save-btn')!.click();
    });
    await page.getByText('数据保存到磁盘失败').waitFor();
    // Checked after the failure has been shown; before that, a missing success message would mean
    // nothing.
    expect(await page.getByText('便利贴已更新').count()).toBe(0);
  });
});
