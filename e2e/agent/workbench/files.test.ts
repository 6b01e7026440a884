/*
 * Works the Agent's file list, its memories and its diagnostics export against real folders under
 * one temporary root, and compares what the page shows with what is on the disk. App and folders
 * are shared, so order matters: the first tests work in `shop`, the later ones move on to
 * `garden`, `locked` and back to `garden`, each starting in the folder where the last one ended.
 * `moveTo` makes these moves, while `row`, `names` and `choose` read and use the list.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, renameSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type App, startApp } from '../../harness/app';
import { CONVERSATION, DATA, RecordedAgent } from '../../harness/recorded-agent';

let app: App;
const agent = new RecordedAgent();
const root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-files-')));
const shop = join(root, 'shop');
const garden = join(root, 'garden');

/**
 * Makes missing parent folders as well, so a test can name a deep path at once. Without a text the
 * file is empty.
 */
const write = (path: string, text = ''): void => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
};

beforeAll(async () => {
  write(join(shop, 'src/main.js'));
  write(join(shop, 'README.md'));
  write(join(shop, '.lorwen/memory/style.md'), '用单引号');
  // The tag is there to show that the guidelines appear as plain text; read as markup, it would
  // vanish from the page.
  write(join(shop, '.lorwen/LORWEN.md'), '先写测试 <b>');
  mkdirSync(garden);
  // The seeded conversation holds two tasks: msg_1 has an answer behind it, msg_2 has none and so
  // counts as 未完成 in the diagnostics.
  app = await startApp({
    engine: agent.register,
    data: {
      ...DATA,
      agentCurrentWorkspace: shop,
      workspaceTrust: [shop],
      [CONVERSATION]: [
        { role: 'user', content: '整理代码', timestamp: 1 },
        { type: 'process', messageId: 'msg_1', prompt: '整理代码', timestamp: 2, steps: [] },
        { role: 'assistant', content: '好了', timestamp: 3 },
        { type: 'process', messageId: 'msg_2', prompt: '写文档', timestamp: 4, steps: [] },
      ],
    },
  });
  await app.go('agent');
  await app.page.locator('#agent-input').waitFor();
});
afterAll(async () => {
  await app.remove();
  await rm(root, { recursive: true });
});

/**
 * Gives the rows from top to bottom. The contents of an open folder follow it directly, and those
 * of a closed one are missing.
 */
const names = () => app.page.locator('.agent-file-item .grow').allTextContents();
const row = (name: string) => app.page.locator('.agent-file-item', { hasText: name });

/**
 * The entry must match exactly, while `row` takes any row that contains the name.
 */
async function choose(name: string, entry: string): Promise<void> {
  await row(name).click({ button: 'right' });
  await app.page.locator('#agent-file-ctx-menu').getByText(entry, { exact: true }).click();
}

test('the files of the folder stay open while a task changes them', async () => {
  const { page } = app;
  await page.click('#agent-files > summary');
  // Folders come before files, and `.lorwen` isn't listed although it lies in the same folder.
  await expect.poll(names).toEqual(['src', 'README.md']);
  await row('src').press('ArrowRight');
  await expect.poll(names).toEqual(['src', 'main.js', 'README.md']);
  await row('main.js').click();
  // In an empty box a click writes a whole request. With text there, only the quoted path goes in,
  // at the caret.
  expect(await page.inputValue('#agent-input')).toBe(`读取并分析文件：${join(shop, 'src/main.js')}`);
  await page.fill('#agent-input', '把改成英文');
  // Caret behind the first character: the path lands between 把 and 改成英文.
  await page.locator('#agent-input').evaluate((box: HTMLTextAreaElement) => box.setSelectionRange(1, 1));
  await row('README.md').click();
  expect(await page.inputValue('#agent-input')).toBe(`把「${join(shop, 'README.md')}」改成英文`);

  await page.fill('#agent-input', '');
  await page.evaluate(() => window.AgentModule!.prefillTask!('/review '));
  await row('README.md').click();
  expect(await page.inputValue('#agent-input')).toBe(`/review 「${join(shop, 'README.md')}」`);
  await page.fill('#agent-input', '看看');

  await page.press('#agent-input', 'Enter');
  await expect.poll(() => agent.requests.length).toBe(1);
  // Written before the event, because the finished tool call is what makes the page read the
  // folder again. `src` must still be open afterwards, with the new file in it.
  write(join(shop, 'src/new.js'));
  const done = { toolName: 'file_write', toolCallId: 'c1', success: true, elapsed: 1 };
  agent.play([{ type: 'tool_complete', ...done }]);
  await expect.poll(names).toEqual(['src', 'main.js', 'new.js', 'README.md']);
  agent.end({ result: '看过了' });

  const heading = page.locator('#agent-files > summary');
  // The first click closes the section and the second opens it. No event tells of a file made
  // outside the task; the reopening brings it in.
  await heading.click();
  write(join(shop, 'from-outside.txt'));
  await heading.click();
  await expect.poll(names).toContain('from-outside.txt');
  // Removed again because the next test compares the whole list.
  await rm(join(shop, 'from-outside.txt'));
});

test('files are made, renamed and deleted by hand', async () => {
  const { page } = app;
  // The corner of the section lies beside the rows, so the menu is that of the folder itself and
  // the new file lands at its top level.
  await page.locator('#agent-files').click({ button: 'right', position: { x: 2, y: 2 } });
  await page.getByText('新建文件', { exact: true }).click();
  await page.fill('#prompt-input', 'plan.txt');
  await page.press('#prompt-input', 'Enter');
  await expect.poll(names).toContain('plan.txt');

  await choose('src', '重命名');
  await page.fill('#prompt-input', 'lib');
  await page.press('#prompt-input', 'Enter');
  // Closed: its files are called otherwise now.
  await expect.poll(names).toEqual(['lib', 'plan.txt', 'README.md']);
  // The folder still holds two files, and deleting it takes them along; the disk is checked as
  // well as the list.
  await choose('lib', '删除');
  await page.click('#confirm-ok');
  await expect.poll(names).toEqual(['plan.txt', 'README.md']);
  expect(existsSync(join(shop, 'lib'))).toBe(false);
});

test('both guidelines are shown as they stand, and how to change them', async () => {
  const { page } = app;
  await page.fill('#agent-input', '/memory');
  // Closes the command menu, so that the Enter after it sends the command instead of picking an
  // entry.
  await page.press('#agent-input', 'Escape');
  await page.press('#agent-input', 'Enter');
  const panel = page.locator('.agent-guidelines');
  await panel.getByText('先写测试 <b>', { exact: true }).waitFor();
  await panel.getByText('关闭').click();
  await panel.waitFor({ state: 'detached' });
});

test('an export of diagnostics covers the tasks that the user chooses', async () => {
  const { page, main } = app;
  const asked: unknown[] = [];
  // Takes the place of the real export in the main process: it notes which tasks were asked for
  // and reports a cancellation, so no file is written.
  main.bridge.handle('agent-export-diagnostics', (request) => {
    asked.push(request.exportTasks?.map(({ taskId }) => taskId));
    return { success: false, cancelled: true };
  });
  const open = async () => {
    await page.click('#agent-toolbar-trigger');
    await page.locator('#agent-toolbar-dropdown').getByText('导出诊断日志').click();
    // The dialog opens with one task already chosen, and the clicks below count on that.
    await page.getByText('已选 1 条任务').waitFor();
  };
  const rows = page.locator('#agent-diagnostics-tasks .list-row');
  await open();
  // Two tasks are seeded, and the third is the one sent in the first test.
  await expect.poll(() => rows.count()).toBe(3);
  // Clicking the chosen row takes it out again. With nothing chosen, there is nothing to export.
  await rows.nth(0).click();
  expect(await page.locator('#agent-diagnostics-export').isDisabled()).toBe(true);
  await rows.filter({ hasText: '未完成' }).click();
  await page.click('#agent-diagnostics-export');
  await expect.poll(() => asked).toEqual([['msg_2']]);
  await open();
  await page.getByText('全部（完整日志）').click();
  // The length has to be awaited first: an entry that hasn't arrived is undefined too, just like
  // the full export, which names no tasks.
  await expect.poll(() => asked.length).toBe(2);
  expect(asked[1]).toBeUndefined();
});

/**
 * Answers the folder dialog and confirms the switch. It doesn't wait for the new folder to open,
 * so callers check that themselves.
 */
async function moveTo(folder: string): Promise<void> {
  app.main.host.dialog.open = async () => folder;
  await app.page.click('#agent-workspace-badge');
  await app.page.click('#confirm-ok');
}

test('what was learnt in a folder comes along to the next', async () => {
  const { page } = app;
  const memory = join(garden, '.lorwen/memory/style.md');
  await moveTo(garden);
  await page.getByText('带记忆到新工作区？').waitFor();
  await page.click('#memory-sync-copy');
  await app.told('已拷贝 1 条记忆到新工作区');
  expect(readFileSync(memory, 'utf8')).toBe('用单引号');
  // The copied memory is already on the disk here, yet the list calls the folder empty, as
  // `.lorwen` doesn't count.
  await expect.poll(() => page.textContent('#agent-file-tree')).toContain('空文件夹');
  write(join(garden, 'plan.md'));
  // Choosing the open folder once more reads it again, which brings up the file just written from
  // outside.
  await moveTo(garden);
  await expect.poll(names).toEqual(['plan.md']);

  // Now both folders have a style.md with different contents, so the question is another one than
  // for a folder without memories.
  write(memory, '用双引号');
  await moveTo(shop);
  await page.getByText('两个工作区记忆不同').waitFor();
  // Declines the copying, not the move: `shop` opens and its own memory keeps its text.
  await page.click('#memory-sync-cancel');
  await expect.poll(() => page.textContent('#agent-workspace-path')).toBe('shop');
  expect(readFileSync(join(shop, '.lorwen/memory/style.md'), 'utf8')).toBe('用单引号');
});

test('a folder whose memories cannot be read keeps them', async () => {
  const locked = join(root, 'locked');
  // A plain file stands where the folder of memories would be, so listing it fails. The move goes
  // through all the same, and the file is left as it was.
  write(join(locked, '.lorwen/memory'), 'no folder');
  await moveTo(locked);
  await app.told('没能读取新工作区的记忆');
  await expect.poll(() => app.page.textContent('#agent-workspace-path')).toBe('locked');
  expect(readFileSync(join(locked, '.lorwen/memory'), 'utf8')).toBe('no folder');
});

test('a folder that the disk doesn’t keep isn’t the one to work in', async () => {
  const name = () => app.page.textContent('#agent-workspace-path');
  // The previous move must have reached the disk before saving is made to fail, or its own save
  // could be the one that is hit.
  await expect.poll(() => app.stored('agentCurrentWorkspace')).toMatch(/locked$/);
  await app.without('agentCurrentWorkspace', async () => {
    // The folder can't be saved as the current one, so the page stays with `locked`. The same move
    // works below, once saving does.
    await moveTo(garden);
    await app.told('数据保存到磁盘失败');
    await expect.poll(name).toBe('locked');
  });
  await moveTo(garden);
  await expect.poll(name).toBe('garden');
});

test('a folder that was moved away isn’t made anew', async () => {
  const { page } = app;
  const tree = () => page.textContent('#agent-file-tree');
  await expect.poll(names).toEqual(['plan.md']);
  // Moved behind the app's back, so the page still works with the old path.
  renameSync(garden, `${garden}-2`);
  await page.locator('#agent-files').click({ button: 'right', position: { x: 2, y: 2 } });
  await page.getByText('新建文件', { exact: true }).click();
  await page.fill('#prompt-input', 'plan.txt');
  await page.press('#prompt-input', 'Enter');
  await app.told('创建失败：文件夹不在了');
  await expect.poll(tree).toContain('加载失败: 文件夹不在了');
  // Creating missing parents along with the file would have brought the old folder back, empty but
  // for the new file.
  expect(existsSync(garden)).toBe(false);
});
