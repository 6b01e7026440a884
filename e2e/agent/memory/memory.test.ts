/*
 * Checks two kinds of memory from the moment they are made until the user deletes them. What an
 * agent task was told goes to files under the memory folder, has to outlive a restart with a later
 * clock, and reaches the model both in the first request and through a search. What the chat
 * remembers is the list aiMemories in the store, seeded here and then changed through the chat
 * panel and the memory page. The expectations read the files, the store and the requests the model
 * server received, besides what the page shows.
 */
import { mkdtempSync, readdirSync, readFileSync, realpathSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { apiConfigOf } from '../../../testing/agent-run';
import { startModelServer, textOf } from '../../../testing/servers/chat-model';
import { runTask } from '../../harness/agent-page';
import { type App, startApp } from '../../harness/app';

const PLANS = '我下个月要搬去杭州，每天下午都要喝一壶乌龙茶，以后报告都用表格，这一点请你永远记住，别忘了。';
/**
 * Worded differently from PLANS, so finding this text shows that the extracted fact was kept and
 * not just the prompt.
 */
const FACT = '用户每天下午喝乌龙茶';
const WEEKS = 21 * 86_400_000;

async function openMemory({ page, go }: App): Promise<void> {
  await go('settings', 'memory');
  // The page counts as ready once its statistics have text; before that the list may not be
  // filled.
  await page.waitForFunction(() => document.getElementById('memory-bank-stats')!.textContent !== '');
}

test('what a task was told is known three weeks later, and the user finds and deletes it', async () => {
  const server = await startModelServer(
    { calls: [{ name: 'pin_memory', args: { content: '用户希望报告都用表格' } }] },
    { text: ['记住了'] },
  );
  server.remember((request) => {
    // Two kinds of request are told apart by their text: one that mentions 原子事实 gets a JSON array
    // of facts, any other gets a bullet line about the move.
    const text = textOf(request);
    return {
      text: [text.includes('原子事实') ? JSON.stringify([{ content: FACT, tags: ['偏好'] }]) : '- 用户要搬去杭州'],
    };
  });
  const now = new Date('2026-03-05T10:00:00');
  const app = await startApp({ now });
  const { userData } = app;
  const memory = join(userData, 'memory');
  // The temporary folder can be reached through a link, as on macOS, so the real path is used for
  // both tasks.
  const workDir = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-work-')));
  const { result } = await runTask(app, server, { workDir, prompt: PLANS, startMessageId: 'msg_1' });
  expect(result).toMatchObject({ success: true });
  await expect.poll(() => readdirSync(memory)).toContain('facts.json');
  // The fact has to be on disk before the app quits, and the end of the run doesn't promise that
  // yet.
  await expect.poll(() => readFileSync(join(memory, 'facts.json'), 'utf8')).toContain(FACT);
  await app.quit();

  // Same user data, other clock: 5 March plus 21 days makes 26 March.
  const later = await startApp({ userData, now: new Date(now.getTime() + WEEKS) });
  // Counted before the second task, so that the slice below leaves out the requests of the first
  // one.
  const asked = server.requests.length;
  server.answer({ calls: [{ name: 'search_memory', args: { query: '喝什么' } }] }, { text: ['乌龙茶'] });
  await runTask(later, server, { workDir, prompt: '我下午喝什么？', startMessageId: 'msg_2' });
  const [first, second] = server.requests.slice(asked).map(textOf);
  // The first request must already carry both lines, the pinned one above the summary. The fact is
  // looked for in the second, which follows the call of search_memory.
  expect(first).toMatch(/- 用户希望报告都用表格[\s\S]*- 用户要搬去杭州/);
  expect(second).toContain(FACT);

  await openMemory(later);
  const { page } = later;
  await page.waitForSelector(`.memory-fact-card:has-text("${FACT}")`);
  await page.fill('#memory-fact-query', '乌龙');
  await page.press('#memory-fact-query', 'Enter');
  await page.click(`.memory-fact-card:has-text("${FACT}") .memory-fact-delete`);
  await page.click('.modal.show .btn-primary, .modal.show .btn-danger');
  await page.waitForSelector('#memory-fact-list >> text=暂无事实记忆');
  expect(readFileSync(join(memory, 'facts.json'), 'utf8')).not.toContain(FACT);
  expect(later.errors).toEqual([]);
});

test('memories of the chat are looked through, changed and deleted', async () => {
  // A higher number is a newer memory: mem_9 is one minute old, mem_1 nine. The type <b> of mem_9
  // has to show as plain text; read as markup it would be missing from textContent.
  const memory = (i: number) => ({
    id: `mem_${i}`,
    type: i === 9 ? '<b>' : 'preference',
    content: `第 ${i} 件事`,
    valence: 'positive',
    importance: 2,
    emotion_tags: [],
    created_at: Date.now() - (10 - i) * 60_000,
  });
  const aiMemories = Array.from({ length: 9 }, (_, i) => memory(i + 1));
  const server = await startModelServer({ text: ['你好'] });
  const app = await startApp({ data: { aiMemories, aiConfig: apiConfigOf(server) } as never });
  const { page } = app;
  const stored = () => app.stored('aiMemories') as { id: string; content: string; updated_at?: number }[];

  await app.go('ai');
  await page.click('#ai-memory-toggle');
  const panel = page.locator('#ai-memory-panel');
  // The panel shows eight cards at most, so of nine memories one is left for the line about older
  // ones.
  await expect.poll(() => panel.locator('.memory-card').count()).toBe(8);
  expect(await panel.textContent()).toMatch(/共 9 条[\s\S]*😊 <b>[\s\S]*⭐⭐[\s\S]*还有 1 条更早的记忆/);
  // One double click may delete just one memory. Eight cards remain because mem_1 moves up; a
  // second deletion would leave seven.
  await panel.locator('.memory-card-delete').first().dblclick({ delay: 50 });
  await expect.poll(() => panel.textContent()).not.toContain('第 9 件事');
  expect(await panel.locator('.memory-card').count()).toBe(8);
  expect(await panel.textContent()).not.toContain('更早的记忆');
  await page.keyboard.press('Escape');
  expect(await panel.isHidden()).toBe(true);
  await page.click('#ai-memory-toggle');
  await page.click('#ai-memory-panel-more');

  await page.waitForSelector('text=已陪伴你 1 天 · 共 8 条记忆');
  // The field of the page that was left keeps the focus until the next frame.
  await page.waitForFunction(() => document.activeElement?.matches('h1'));
  // The deletion was made in the panel of the chat, and it can still be taken back from this page.
  await page.keyboard.press('Control+z');
  // The page is drawn once more right after this.
  await app.told('已恢复');
  const card = (i: number) => page.locator(`#memory-bank-list .memory-card[data-id="mem_${i}"]`);
  const edit = async (i: number, text: string): Promise<void> => {
    await card(i).locator('.memory-card-edit').click();
    await card(i).locator('textarea').fill(text);
  };
  await edit(8, '  ');
  // This text stays unsaved while card 8 is refused twice and then saved. It must survive that, as
  // it is saved further down.
  await edit(7, '没写完');
  await card(8).locator('.memory-edit-save').click();
  await page.waitForSelector('text=记忆内容不能为空');
  await card(8).locator('textarea').fill('长'.repeat(600));
  await card(8).locator('.memory-edit-save').click();
  await page.waitForSelector('text=一条记忆最多 500 字，现在有 600 字');
  // The limit is inclusive: 600 characters were refused, exactly 500 are taken.
  await card(8).locator('textarea').fill('长'.repeat(500));
  await card(8).locator('.memory-edit-save').click();
  await page.waitForSelector('text=记忆已更新');
  expect(stored().find(({ id }) => id === 'mem_8')).toMatchObject({
    content: '长'.repeat(500),
    updated_at: expect.any(Number),
  });
  // Somebody else has deleted it meanwhile: what was typed is a memory again.
  app.main.store.update('aiMemories', (list) => list!.filter(({ id }) => id !== 'mem_7'));
  // The page has to know of the deletion first; otherwise the save below could pass for an
  // ordinary edit.
  await page.waitForFunction(() => !JSON.stringify(window.Store!.load('aiMemories')).includes('mem_7'));
  await card(7).locator('.memory-edit-save').click();
  await page.waitForSelector('text=你写的又存了回来');
  // Found under its old id, with the typed text as its content.
  expect(stored().find(({ id }) => id === 'mem_7')).toMatchObject({ content: '没写完' });

  await page.click('#memory-bank-clear');
  await page.click('.modal.show .btn-primary, .modal.show .btn-danger');
  await page.waitForSelector('text=共 0 条记忆 | 画像未生成');
  await page.waitForSelector('text=记忆已全部清除');
  expect(stored()).toEqual([]);
  expect(app.errors).toEqual([]);
});

// Neither a model nor a memory is set up, and the panel still has to open and say that it is
// empty.
test('the memories of the chat show also without a model', async () => {
  const app = await startApp();
  await app.go('ai');
  await app.page.click('#ai-memory-toggle');
  await app.page.getByText('暂无记忆').waitFor();
});
