import { mkdirSync, mkdtempSync, readFileSync, rmdirSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { savePersona } from '../../../src/chat/context/main/persona-file';
import { held, type ModelServer, startModelServer, textOf } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';

const NOW = new Date('2026-03-07T21:05:00');

const RECORDS: object = {
  tasks: [{ id: 'task_1', text: '交房租', completed: false, dueDate: '2026-03-01', createdAt: 1 }],
  diaries: [{ id: 'diary_1', date: '2026-03-07', content: '秘密日记', timestamp: 1 }],
  transactions: [{ id: 'txn_1', type: 'expense', category: '秘密开销', amount: 5, date: '2026-03-07' }],
  stickynotes: [{ id: 'sticky_1', title: '秘密便利贴', content: '', createdAt: 1 }],
  bodyStats: { heightCm: 170, records: [{ date: '2026-03-07', weight: 61.7 }] },
};

/** What the model was told with the newest chat message. The profile of the day is asked for beside it. */
async function promptOf({ page }: App, server: ModelServer, message: string): Promise<string> {
  server.requests.length = 0;
  await page.evaluate((text) => window.sendMessage?.(text), message);
  const texts = server.requests.map(({ body }) => String(body.messages[0]?.content));
  return texts.find((text) => text.includes('## 操作执行铁律'))!;
}

test('a message carries the persona, the memories and the permitted records, and nothing of the others', async () => {
  const server = await startModelServer({ text: ['在呢'] });
  const app = await startApp({
    now: NOW,
    data: {
      userName: '小林',
      aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: ['tasks', 'weather'] },
      aiMemories: [
        {
          id: 'mem_1',
          type: 'happy_moment',
          content: '第一次看海',
          valence: 'positive',
          importance: 4,
          emotion_tags: [],
          created_at: NOW.getTime(),
        },
      ],
      ...RECORDS,
    },
  });
  const everything = '好累，今天的任务、消费分析、日记、便利贴和体重都说说';
  const prompt = await promptOf(app, server, everything);
  expect(prompt).toContain('## 人格设定：你是知性的元气学姐');
  expect(prompt).toContain('[快乐·今天] 第一次看海');
  expect(prompt).toContain('逾期 1 条：「交房租」');
  expect(prompt).toContain('近7天情绪记录：tired 1次');
  const sent = JSON.stringify(server.requests);
  for (const secret of ['秘密', '61.7']) expect(sent).not.toContain(secret);

  const personaFile = join(app.userData, 'persona.md');
  writeFileSync(personaFile, '你说话像船长。');
  expect(await promptOf(app, server, '在吗')).toContain('\n\n你说话像船长。\n');

  const { page } = app;
  await app.go('settings', 'persona');
  const shown = (): Promise<string> => page.inputValue('#persona-template-editor');
  await expect.poll(shown).toBe('你说话像船长。');
  // Edited by hand while the user has the editor open, and under their hands.
  writeFileSync(personaFile, '你说话像水手。');
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect.poll(shown).toBe('你说话像水手。');
  writeFileSync(personaFile, '你说话像水手。\n\n你叫小满。');
  await page.fill('#persona-template-editor', '你说话像诗人。');
  await page.waitForSelector('#persona-template-status:has-text("那边新写的放在了最后")');
  expect(readFileSync(personaFile, 'utf8')).toBe('你说话像诗人。\n\n你叫小满。\n');
  expect(await shown()).toBe('你说话像诗人。\n\n你叫小满。');
  await page.fill('#persona-template-editor', ' 你说话像诗人。');
  await expect.poll(() => readFileSync(personaFile, 'utf8')).toBe('你说话像诗人。\n');
  await page.fill('#persona-template-editor', ' ');
  await page.waitForSelector('#persona-template-status:has-text("人格内容不能为空")');
  expect(await promptOf(app, server, '在吗')).toContain('\n\n你说话像诗人。\n');

  await page.click('text=自定义人格');
  await expect
    .poll(() => app.stored('aiConfig'))
    .toMatchObject({ persona: 'custom', baseUrl: server.url, apiKey: 'k' });
  expect(await page.textContent('#persona-training-status')).toContain('尚未训练');
  expect(await promptOf(app, server, '在吗')).not.toContain('诗人');
  expect(app.errors).toEqual([]);
  expect(app.said()).not.toContain('秘密');
});

test('what is typed into the persona while a save is under way, or comes from Windows, is no change by hand', async () => {
  const disk = held({ text: [] });
  const app = await startApp({
    outside: ({ bridge, userData }) =>
      bridge.handle('persona-save', async (text, seen) => {
        await disk.answer;
        return savePersona(userData, text, seen);
      }),
  });
  const { page, userData } = app;
  const file = join(userData, 'persona.md');
  const shown = (): Promise<string> => page.inputValue('#persona-template-editor');
  const leave = (): Promise<unknown> => page.evaluate(() => window.dispatchEvent(new Event('blur')));
  writeFileSync(file, '你像船长。\r\n说话要短。\r\n');
  await app.go('settings', 'persona');
  await expect.poll(shown).toBe('你像船长。\n说话要短。');
  writeFileSync(file, '你像水手。\r\n说话要短。\r\n');
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await expect.poll(shown).toBe('你像水手。\n说话要短。');

  for (const text of ['你像诗人', '你像诗人，爱笑', '你像诗人，爱笑，也爱喝茶。']) {
    await page.fill('#persona-template-editor', text);
    await leave();
  }
  disk.give();
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('你像诗人，爱笑，也爱喝茶。\n');
  expect(await shown()).toBe('你像诗人，爱笑，也爱喝茶。');
});

test('a service that refuses to read one of the records answers without them', async () => {
  const server = await startModelServer((request) =>
    /秘密日记|不想活/.test(textOf(request))
      ? { status: 400, body: { error: { message: 'Content Exists Risk' } } }
      : { text: ['在呢'] },
  );
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm' };
  const app = await startApp({ now: NOW, data: { aiConfig, ...RECORDS } });
  await app.page.evaluate(() => window.sendMessage?.('在吗'));
  await expect.poll(() => app.stored('aiChatHistory')).toMatchObject([{ content: '在吗' }, { content: '在呢' }]);
  expect(server.requests.map(textOf).find((told) => !told.includes('秘密日记'))).toContain('没有给你看');
  // Whoever is in despair isn't told that the service won't hear of it.
  await app.page.evaluate(() => window.sendMessage?.('我不想活了'));
  await expect.poll(() => JSON.stringify(app.stored('aiChatHistory'))).toContain('12356');
});

test('what the custom persona was taught is listed, deleted and reset; a persona file that cannot be read stays', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  mkdirSync(join(userData, 'persona.md'));
  const rules = ['要幽默', '叫小满', '<b>少说</b>'];
  const app = await startApp({
    userData,
    data: {
      aiConfig: { baseUrl: 'http://127.0.0.1:1', apiKey: 'k', model: 'm', persona: 'custom' },
      aiCustomPersona: {
        instructions: rules.join('\n\n'),
        history: rules.map((instruction) => ({ ts: NOW.toISOString(), instruction })),
      },
    },
  });
  const { page, stored } = app;
  await app.go('settings', 'persona');
  await page.click('text=管理训练指令');
  const rows = page.locator('#persona-training-list .list-row > span');
  expect(await rows.allTextContents()).toEqual(rules.toReversed());
  await page.dblclick('.list-row:has-text("叫小满") button');
  await expect.poll(() => stored('aiCustomPersona')).toMatchObject({ instructions: '要幽默\n\n<b>少说</b>' });
  await page.click('text=Lorwen学姐');
  expect(await rows.first().isVisible()).toBe(false);
  await page.click('text=自定义人格');
  await page.click('text=重置人格');
  await page.click('#confirm-ok');
  await page.waitForSelector('#persona-training-status:has-text("尚未训练")');

  expect(await page.isDisabled('#persona-template-editor')).toBe(true);
  expect(await page.inputValue('#persona-template-editor')).toBe('');
  rmdirSync(join(userData, 'persona.md'));
  writeFileSync(join(userData, 'persona.md'), '你说话像船长。');
  await page.click('[data-settings-nav="general"]');
  await page.click('[data-settings-nav="persona"]');
  await expect.poll(() => page.inputValue('#persona-template-editor')).toBe('你说话像船长。');
  expect(app.errors).toEqual([]);
});
