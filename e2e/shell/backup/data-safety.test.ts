import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { DEFAULT_PERSONA } from '../../../src/chat/context/shared/persona';
import { apiConfigOf } from '../../../testing/agent-run';
import { Phone } from '../../../testing/devices/phone';
import { held, startModelServer } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';

/** In the evening the companion would add a diary of its own. */
const NOW = new Date('2026-03-05T10:00:00');

const load = (page: Page, key: string) => page.evaluate((name) => window.Store?.load(name as 'tasks'), key);

/** Answers the question that is shown and waits until the page has started anew. */
const confirmAndReload = ({ page, reload }: App): Promise<void> => reload(() => page.click('#confirm-ok'));

async function chooseImport({ page }: App, data: unknown): Promise<void> {
  const buffer = Buffer.from(JSON.stringify(data));
  await page.setInputFiles('#import-file-input', { name: 'export.json', mimeType: 'application/json', buffer });
}

test('data go out, away, back and in again; nothing is replaced without a copy', async () => {
  const app = await startApp({
    data: {
      tasks: [{ id: 'task_1', text: '浇花' }],
      diaries: [{ id: 'diary_1', date: '2026-03-05', content: '今天很好' }],
      aiConfig: { apiKey: 'sk-secret', model: 'm' },
      proxyConfig: { mode: 'manual', http: 'http://me:pass@proxy:80' },
      agentSessions: { s1: { name: '周报' } },
      agentChatHistory_s1: [{ timestamp: 1, role: 'user', content: '一段对话' }],
      pomodoroHistory: [{ id: 'p', minutes: 25, endedAt: 1 }],
    } as never,
    fakeTimers: true,
    now: NOW,
  });
  const { page } = app;

  const list = (dirPath: string) =>
    page.evaluate((path) => window.lorwen?.ipc.invoke('store-load', '__list-files__', { dirPath: path }), dirPath);
  expect(await list(join(app.userData, 'data'))).toContainEqual(expect.objectContaining({ name: 'tasks.json' }));
  expect(await Promise.all([list(app.userData), list('/etc')])).toEqual([[], []]);

  await page.evaluate(() => window.exportData?.());
  const folder = join(app.userData, 'downloads');
  await expect.poll(() => readdirSync(app.userData).includes('downloads') && readdirSync(folder)).toHaveLength(1);
  const exported = JSON.parse(readFileSync(join(folder, readdirSync(folder)[0]!), 'utf8'));
  expect(exported).toMatchObject({ aiConfig: { apiKey: '' }, proxyConfig: { http: 'http://proxy:80' } });
  expect(await load(page, 'aiConfig')).toMatchObject({ apiKey: 'sk-secret' });

  const beside = ['workmode-assets/a.png', 'security/sensitive-rules.json', 'skills/own.md', 'memory/facts.json'];
  for (const name of beside) {
    mkdirSync(dirname(join(app.userData, name)), { recursive: true });
    writeFileSync(join(app.userData, name), '{}');
  }
  await page.evaluate(() => void window.clearAllData?.());
  await confirmAndReload(app);
  // What the backups need stays with them.
  expect(beside.filter((name) => existsSync(join(app.userData, name)))).toEqual(beside.slice(0, 3));
  for (const key of ['tasks', 'diaries', 'agentSessions', 'agentChatHistory_s1', 'pomodoroHistory'])
    expect(await load(page, key)).toBeFalsy();

  await app.go('settings', 'data');
  // This system offers no protected storage, and the user is told what stands in for it.
  await page.waitForSelector('#backup-key-file');
  await page.click('.backup-row:has-text("安全副本") button');
  await confirmAndReload(app);
  expect(app.stored('diaries')).toMatchObject([{ content: '今天很好' }]);
  expect(readFileSync(join(app.userData, 'data/diaries.json'), 'utf8')).not.toContain('今天很好');
  expect(await load(page, 'aiConfig')).toMatchObject({ apiKey: 'sk-secret' });
  expect(await page.evaluate(() => window.Store?.read('agentChatHistory_s1'))).toMatchObject([{ content: '一段对话' }]);

  await chooseImport(app, { unrelated: true });
  await page.waitForSelector('text=导入失败：文件格式错误');
  await chooseImport(app, { diaries: [{ id: 'other', date: '2026-03-05', content: 'lwenc:v1:AAAA' }] });
  await page.waitForSelector('text=「日记」是在别的电脑或账户上加密的');
  await page.click('#confirm-cancel');
  await chooseImport(app, { ...exported, tasks: null, diaries: undefined });
  await confirmAndReload(app);
  expect([await load(page, 'tasks'), await load(page, 'diaries')]).toEqual([undefined, undefined]);
  expect(await load(page, 'pomodoroHistory')).toHaveLength(1);
  expect(await load(page, 'aiConfig')).toMatchObject({ apiKey: 'sk-secret' });
  expect(app.errors).toEqual([]);

  // A folder in the place of a data file can't be written like one.
  mkdirSync(join(app.userData, 'data/budgets.json'));
  await chooseImport(app, { tasks: [], budgets: { '2026-03': 100 } });
  await page.click('#confirm-ok');
  // Windows has no word of its own for the reason.
  await page.waitForSelector('text=/「预算」没能导入：.*(同名的文件夹|没有写入权限).*。所有数据都和原来一样/');
  await confirmAndReload(app);
  expect(await load(page, 'pomodoroHistory')).toHaveLength(1);

  await chooseImport(app, { tasks: [{ id: 'a', text: '浇花' }], diaries: '写坏了' });
  await page.click('#confirm-ok');
  await page.waitForSelector('text=「日记」没能导入：内容的格式不对。其他数据都已导入。');
  await confirmAndReload(app);
  expect(await load(page, 'tasks')).toMatchObject([{ text: '浇花' }]);
});

test('who clears the data to give the computer away leaves nothing that comes back', async () => {
  const app = await startApp({
    data: { diaries: [{ id: 'd', date: '2026-03-05', content: '秘密' }] } as never,
    fakeTimers: true,
    now: NOW,
  });
  const { page, userData } = app;
  const task = [
    { type: 'meta', taskId: 't', prompt: '整理秘密' },
    { type: 'turn', turn: 1, ts: NOW.getTime(), messages: [{}] },
  ];
  const ofAgent = {
    'agent-sessions/t.archive.jsonl': task.map((line) => `${JSON.stringify(line)}\n`).join(''),
    'experience/a.md': '秘密',
    'mcp-config.json': '{"mcpServers":{"github":{"command":"npx","env":{"TOKEN":"秘密"}}}}',
    'LORWEN.md': '秘密',
    '.agent-snapshots/files/a': '秘密',
    'logs/agent.old.log': '秘密',
    '.agent-snapshots/history.json': '{"workspaces":{"/秘密":{"snapshots":[]}}}',
  };
  for (const [name, text] of Object.entries(ofAgent)) {
    mkdirSync(dirname(join(userData, name)), { recursive: true });
    writeFileSync(join(userData, name), text);
  }
  const interrupted = () => page.evaluate(() => window.lorwen.ipc.invoke('agent-list-resumable-sessions'));
  expect(await interrupted()).toMatchObject({ sessions: [{ prompt: '整理秘密' }] });
  const port = await page.evaluate(async () => {
    const { ipc } = window.lorwen;
    await ipc.invoke('persona-save', '你是我的秘密朋友');
    await ipc.invoke('security:sensitive-save-entry', { name: '密码', plaintext: 'secret' } as never);
    await ipc.invoke('sync-set-enabled', true);
    return (await ipc.invoke('sync-get-status')).port!;
  });
  const phone = new Phone('小米', port, () => NOW.getTime());
  await phone.pair(await page.evaluate(async () => (await window.lorwen.ipc.invoke('sync-begin-pairing')).code));
  await phone.sync();
  expect(phone.values.get('diaries')?.value).toMatchObject([{ content: '秘密' }]);

  await page.evaluate(() => void window.clearAllData?.());
  await page.check('#confirm-option-box');
  await confirmAndReload(app);
  // The page has started anew, and with it the day's backup.
  const backups = existsSync(join(userData, 'backups')) ? readdirSync(join(userData, 'backups')) : [];
  expect(backups.map((name) => readFileSync(join(userData, 'backups', name), 'utf8')).join()).not.toContain('diaries');
  await expect(phone.sync()).rejects.toThrow('401');
  expect(await load(page, 'diaries')).toBeUndefined();
  const left = await page.evaluate(async () => {
    const { ipc } = window.lorwen;
    const { entries } = (await ipc.invoke('security:sensitive-get-state')) as { entries: unknown[] };
    return { entries, persona: (await ipc.invoke('persona-load')).content };
  });
  expect(left).toEqual({ entries: [], persona: DEFAULT_PERSONA });
  expect(await interrupted()).toMatchObject({ sessions: [] });
  const held = Object.keys(ofAgent).filter((name) => existsSync(join(userData, name)));
  expect(held.map((name) => readFileSync(join(userData, name), 'utf8')).join()).not.toContain('秘密');
});

test('a restore that a kill has cut off is taken back at the next start, which says so once', async () => {
  const first = await startApp({
    data: { diaries: [{ id: 'd', date: '2026-03-05', content: '恢复前', timestamp: 1 }] },
    fakeTimers: true,
    now: NOW,
  });
  const { name } = await first.page.evaluate(() => window.lorwen.ipc.invoke('save-backup-file', 'safety'));
  await first.quit();
  const half = {
    dataReplacement: { name: '恢复', copy: name },
    diaries: [{ id: 'd', date: '2025-03-05', content: '备份里的', timestamp: 1 }],
  } as const;
  for (const notice of [true, false]) {
    const app = await startApp({
      userData: first.userData,
      data: notice ? (half as never) : undefined,
      fakeTimers: true,
      now: NOW,
    });
    const said = app.page.getByText('上次恢复没有完成，已退回恢复前的数据');
    if (notice) await said.waitFor();
    else {
      await app.heard();
      expect(await said.count()).toBe(0);
    }
    expect(await load(app.page, 'diaries')).toMatchObject([{ content: '恢复前' }]);
    await (notice ? app.quit() : app.remove());
  }
});

test('an export takes the pictures of its canvases along', async () => {
  const name = `${'a'.repeat(64)}.png`;
  const node = { id: 'n', type: 'image', content: `wmasset://${name}`, x: 0, y: 0, connections: [] };
  const app = await startApp({ data: { workModeProjects: [{ id: 'p', name: '装修', nodes: [node] }] } as never });
  const path = join(app.userData, 'workmode-assets', name);
  mkdirSync(dirname(path));
  // Longer than one message to the main process may be.
  const picture = 'a picture'.repeat(500_000);
  writeFileSync(path, picture);
  const { text } = await app.page.evaluate(() => window.lorwen.ipc.invoke('export-data', false));
  rmSync(path);
  await chooseImport(app, JSON.parse(text));
  await confirmAndReload(app);
  expect(readFileSync(path, 'utf8') === picture).toBe(true);
});

test('tasks end before other data take the place of those they work on', async () => {
  const server = await startModelServer(held({ text: [''] }).answer);
  const app = await startApp();
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-work-'));
  const request = { apiConfig: apiConfigOf(server), workDir, prompt: '写周报', startMessageId: 'm' };
  const { name } = await app.page.evaluate(() => window.lorwen.ipc.invoke('save-backup-file', 'own'));
  for (const replace of ['restore-backup-file', 'import-data'] as const) {
    const asked = server.requests.length;
    await app.page.evaluate((task) => void window.lorwen.ipc.invoke('agent-run', task as never), request);
    await expect.poll(() => server.requests.length).toBeGreaterThan(asked);
    const refusal = await app.page.evaluate(
      ([channel, name]) =>
        channel === 'import-data'
          ? window.lorwen.ipc.invoke(channel, '{"tasks":[]}')
          : window.lorwen.ipc.invoke(channel, name, 'all'),
      [replace, name] as const,
    );
    expect([refusal, app.main.life.tasks.any]).toEqual([null, false]);
  }
});

test('the copy from before an import holds what a running task has come to', async () => {
  const server = await startModelServer(held({ text: [''] }).answer);
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-work-'));
  const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm' };
  const app = await startApp({ data: { aiConfig, agentCurrentWorkspace: workDir } as never });
  const { page, userData, main } = app;
  await app.go('agent');
  await page.fill('#agent-input', '写周报');
  await page.press('#agent-input', 'Enter');
  await expect.poll(() => server.requests.length).toBeGreaterThan(0);
  await chooseImport(app, { tasks: [] });
  await confirmAndReload(app);
  const copies = readdirSync(join(userData, 'backups')).filter((name) => name.includes('-safety-'));
  const copy = JSON.parse(readFileSync(join(userData, 'backups', copies.sort().at(-1)!), 'utf8'));
  const talk = Object.keys(copy).find((key) => key.startsWith('agentChatHistory_'))!;
  expect(main.secrets.decode(talk, copy[talk])).toContainEqual(
    expect.objectContaining({ type: 'process', left: expect.objectContaining({ isCutOff: true }) }),
  );
  await app.remove();
  await server.close();
});

test('data that cannot be read stop the start, and nothing is written over them', async () => {
  const data = { tasks: [{ id: 'task_1', text: '浇花' }], appTheme: 'journal' } as never;
  const first = await startApp({ data, fakeTimers: true, now: new Date(2026, 2, 5, 9) });
  const { page, userData } = first;
  const tasks = join(userData, 'data/tasks.json');
  const content = readFileSync(tasks);
  rmSync(tasks);
  // A link that Windows lets everybody make.
  symlinkSync(tasks, tasks, 'junction');
  await page.reload();
  await page.waitForSelector('text=你的数据都在，只是现在读不出来');
  expect(await load(page, 'userId')).toBeUndefined();
  await page.evaluate(() => window.Store?.save('userName', '空'));
  // Longer than until the day's backup.
  await page.clock.runFor(6000);
  await first.heard();
  expect(existsSync(join(userData, 'backups'))).toBe(false);
  // The look comes before the data.
  expect(await page.getAttribute('html', 'data-theme')).toBe('journal');

  rmSync(tasks);
  writeFileSync(tasks, content);
  await first.reload(() => page.click('#splash-retry'));
  expect(await load(page, 'tasks')).toMatchObject([{ text: '浇花' }]);
  expect(await load(page, 'userName')).toBeUndefined();

  // Another program damages the file while the application holds what was in it.
  writeFileSync(tasks, '[{"text":');
  await page.evaluate(() =>
    window.Store?.save('tasks', [...window.Store.load('tasks', []), { id: 'b', text: '读书' }] as never),
  );
  expect(first.stored('tasks')).toMatchObject([{ text: '浇花' }, { text: '读书' }]);
  expect(readdirSync(join(userData, 'data')).filter((name) => name.startsWith('tasks.corrupt'))).toHaveLength(1);
});
