/*
 * Follows scheduled jobs from the form where they are made, through their runs, to the
 * conversations and notices they leave behind, and adds a check of the question asked about a note
 * in the workspace. Jobs and runs are mostly seeded into the store at start: one whose nextRunAt
 * has passed runs by itself, one planned far ahead stays quiet. The tests act through the page and
 * compare with the store and the files on disk, sometimes changing the store from the main process
 * to see the page follow.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import type { AgentSessionRecord, CronJob, CronRun } from '../../../src/shell/store/shared/records';
import { startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';

/**
 * Holds the app that is running now. A test that restarts it must quit the first one itself and
 * put the second one here, since the hook below quits only the current one.
 */
let app: App;
afterEach(async () => {
  await app.quit();
});

/**
 * The default plan lies 1e9 ms ahead, about eleven and a half days, so it doesn't come due during
 * a test. What is passed in wins, and a payload replaces the whole default payload, workspace
 * included.
 */
const job = (more: Partial<CronJob>) =>
  ({
    id: 'cj_1',
    name: '电影',
    type: 'cron',
    spec: '0 20 * * *',
    enabled: true,
    executor: 'agent_run',
    payload: { prompt: '推荐一部电影', workspace: tmpdir() },
    createdAt: 1,
    lastRunAt: null,
    nextRunAt: Date.now() + 1e9,
    runningSince: null,
    ...more,
  }) as CronJob;

async function openPage(options: AppOptions) {
  app = await startApp(options);
  await app.go('settings', 'cron');
  await app.page.waitForSelector('.cron-template');
  return app.page;
}
const jobs = () => app.stored('cronJobs') as CronJob[];

test('a job is made from a template, changed without losing what the form does not show, and switched off', async () => {
  // The null body has to show as an empty field when this job is opened for editing further down.
  const payload = { title: '歇一会儿', body: null } as unknown as { title: string };
  const coffee = job({ id: 'cj_2', name: '喝咖啡', type: 'every', spec: '120', executor: 'notify', payload });
  const page = await openPage({ data: { cronJobs: [job({}), coffee] } });
  await page.click('#cron-templates-all');
  await page.click('.cron-template:has-text("每日 5 个英语单词")');
  await page.click('#cron-modal button:text-is("每周")');
  await page.click('#cron-modal button:text-is("周三")');
  await page.fill('#cron-time', '07:15');
  await page.press('#cron-name', 'Enter');
  await expect.poll(() => jobs().length).toBe(3);
  // Minute 15, hour 7, days 1 and 3: Monday was already chosen when the click added Wednesday. The
  // new job stands last, after the two seeded ones.
  expect(jobs()[2]).toMatchObject({ name: '每日 5 个英语单词', executor: 'agent_run', spec: '15 7 * * 1,3' });

  await page.click('.cron-job >> nth=0 >> text=编辑');
  await page.fill('#cron-name', '今晚的电影');
  await page.click('#cron-save');
  // The form changed only the name; the workspace, which it doesn't show, has to come through the
  // save.
  await expect.poll(() => jobs()[0]).toMatchObject({ name: '今晚的电影', payload: { workspace: tmpdir() } });
  // Makes every write to the store fail until mockRestore, so that the switch has a failure to
  // report.
  const full = vi.spyOn(app.main.store, 'update').mockImplementation(() => {
    throw new Error('磁盘满了');
  });
  await page.click('.cron-job >> nth=0 >> .switch');
  await page.waitForSelector('text=更新失败：磁盘满了');
  full.mockRestore();
  // The switch must have gone back to on before it is clicked again, or the next click would start
  // from the wrong state.
  await expect.poll(() => page.isChecked('.cron-job >> nth=0 >> input')).toBe(true);
  await page.click('.cron-job >> nth=0 >> .switch');
  await expect.poll(() => jobs()[0]?.enabled).toBe(false);
  // No plan holds while it is off.
  await page.click('.cron-job >> nth=0 >> text=编辑');
  await page.fill('#cron-name', '今晚的电影呀');
  await page.click('#cron-save');
  // Matched exactly, so a toast that added anything, such as a next run, would not do.
  await page.locator('.toast').getByText('任务已更新', { exact: true }).waitFor();

  await page.click('#cron-add');
  await page.fill('#cron-name', '喝水');
  await page.click('#cron-save');
  await page.waitForSelector('#confirm-message:has-text("请输入提醒标题")');

  // Closes the message alone. The form stays open behind it, and the next steps go on in it.
  await page.click('#confirm-ok');
  await page.click('#cron-modal button:text-is("每月")');
  await page.click('#cron-modal button:text-is("31")');
  await page.waitForSelector('#cron-modal >> text=没有 31 日的月份会跳过');
  await page.click('#cron-modal button:text-is("单次")');
  // A year with its digits mixed up still makes a valid date, so it has to be refused by a check
  // of its own.
  await page.fill('#cron-date', '2612-03-31');
  await page.click('#cron-save');
  await page.waitForSelector('.field-word:has-text("日期写成了 2612 年")');
  // What was chosen for a job that was given up doesn't stay for the next one.
  await page.click('#cron-modal button:text-is("间隔")');
  // Choosing 60 first makes 1 a real change whichever unit was preset. The form is given up at 1,
  // so a leftover would differ from the 60 expected for the next job.
  for (const unit of ['60', '1']) await page.selectOption('#cron-modal [aria-label="单位"]', unit);
  await page.click('#cron-modal [data-close]');
  await page.click('#confirm-ok');
  await page.click('.cron-job:has-text("喝咖啡") >> text=编辑');
  await expect.poll(() => page.inputValue('#cron-name')).toBe('喝咖啡');
  // The stored interval of 120 is shown in units of 60, as two of them.
  expect(await page.inputValue('#cron-modal [aria-label="单位"]')).toBe('60');
  expect(await page.inputValue('#cron-body')).toBe('');
  // Nothing was changed this time, so closing asks for no confirmation.
  await page.click('#cron-modal [data-close]');

  // A one-time job runs, and is over, while the user looks at it.
  const run = { id: 'run_1', jobId: 'cj_1', jobName: '今晚的电影', executor: 'notify', status: 'success' } as const;
  app.main.store.update('cronRuns', () => [{ ...run, result: '', startedAt: 1, finishedAt: 2 }]);
  // Drops cj_1, which stands first, from the main process; the open page must follow without being
  // touched.
  app.main.store.update('cronJobs', (stored) => stored!.slice(1));
  await page.waitForSelector('.cron-run:has-text("今晚的电影")');
  await page.waitForSelector('.cron-job:has-text("今晚的电影")', { state: 'detached' });
  expect(app.errors).toEqual([]);
});

test('a run that nobody watched becomes a conversation, and one that was deleted stays away', async () => {
  const server = await startModelServer({ text: ['看《天堂电影院》'] });
  const old: CronRun = {
    id: 'run_1',
    jobId: 'cj_1',
    jobName: '电影',
    executor: 'agent_run',
    status: 'failed',
    result: '没有网络',
    startedAt: Date.now() - 9 * 864e5,
    finishedAt: Date.now() - 9 * 864e5,
  };
  const aiConfig = { baseUrl: server.url, apiKey: '', model: 'lorwen-chat' };
  // Due a minute before the start, so the app runs it without anyone asking.
  const due = job({ nextRunAt: Date.now() - 60_000 });
  app = await startApp({
    data: { aiConfig, cronJobs: [due], cronRuns: [old, { ...old, id: 'run_0', status: 'missed' }] },
  });
  const sessions = () => Object.values((app.stored('agentSessions') ?? {}) as Record<string, AgentSessionRecord>);
  // Three runs, two conversations: run_1 and the run of the due job get one each, the missed run_0
  // gets none.
  await expect.poll(() => sessions().filter(({ source }) => source === 'cron').length).toBe(2);
  const isOld = ({ cronRunId }: AgentSessionRecord) => cronRunId === 'run_1';
  expect(sessions().find(isOld)).toMatchObject({ name: '⏰ 电影', archived: true, cronStatus: 'failed' });
  const session = sessions().find((each) => each.source === 'cron' && !isOld(each))!;
  expect(app.stored(`agentChatHistory_${session.id}`)).toMatchObject([
    { role: 'user', content: '【定时任务】电影\n推荐一部电影' },
    { role: 'assistant', content: '看《天堂电影院》' },
  ]);
  await expect.poll(() => (app.stored('cronSessionRuns') as string[]).length).toBe(2);
  const loaded = await app.page.evaluate(() => window.lorwen.ipc.invoke('store-load-all'));
  expect(Object.keys(loaded.data)).toContain('cronJobs');
  // The page gets the jobs when it loads everything, but not the list of runs.
  expect(Object.keys(loaded.data)).not.toContain('cronRuns');

  // Deletes the conversation by saving the list without it. The function runs inside the page, so
  // the id has to be handed over as an argument.
  await app.page.evaluate((id) => {
    const { [id]: _gone, ...others } = window.Store!.load('agentSessions')!;
    return window.Store!.save('agentSessions', others);
  }, session.id);
  await app.quit();
  await server.close();
  const { userData } = app;
  // One new run is put in front of those already stored, so the second start has something to turn
  // into a conversation.
  const cronRuns = [{ ...old, id: 'run_2' }, ...(app.stored('cronRuns') as CronRun[])];
  app = await startApp({ userData, data: { cronRuns } });
  const runs = () => sessions().flatMap(({ cronRunId = [] }) => cronRunId);
  // Once run_2 has arrived the second start has been at work, and only then does it mean something
  // that the deleted conversation is still absent.
  await expect.poll(runs).toContain('run_2');
  expect(runs()).toEqual(['run_1', 'run_2']);
});

test('the notice of a job leads to all that the job has made', async () => {
  // The ending 它走了很远。 with its full stop occurs once, after 200 repeats, so finding it in the
  // conversation shows that the text of 1207 characters was not cut.
  const story = `从前有一只猫${'，它走了很远'.repeat(200)}。`;
  const server = await startModelServer(
    { calls: [{ name: 'notify', args: { title: '睡前故事', body: story } }] },
    { text: ['故事发给你啦'] },
  );
  const aiConfig = { baseUrl: server.url, apiKey: '', model: 'lorwen-chat' };
  const payload = { prompt: '讲个故事，再用 notify 发给我' };
  const due = job({ payload, nextRunAt: Date.now() - 60_000 });
  // The policy is never, yet the notice inside the page has to appear.
  app = await startApp({ data: { aiConfig, notificationPolicy: 'never', cronJobs: [due] } });
  const notice = app.page.locator('.toast', { hasText: '睡前故事' });
  await notice.getByText('查看').click();
  await app.page.locator('#agent-messages .assistant', { hasText: '它走了很远。' }).waitFor();
  await server.close();

  // Whoever deletes it wants those words nowhere.
  const filesWith = (words: string): string[] =>
    ['data', 'logs', 'agent-sessions', 'memory'].flatMap((folder) => {
      const path = join(app.userData, folder);
      // A folder that was never made counts as one without files.
      const names = existsSync(path)
        ? readdirSync(path, { recursive: true }).map((name) => join(path, String(name)))
        : [];
      // The recursive listing names folders too, and those can't be read as text, so isFile has to
      // be asked first.
      return names.filter((name) => statSync(name).isFile() && readFileSync(name, 'utf8').includes(words));
    });
  // Shows that the search does find the words; without this the empty result below would prove
  // nothing.
  expect(filesWith('它走了很远').length).toBe(2);
  await app.page.click('#agent-toolbar-new-session');
  await app.told('新会话已创建');
  await app.page.locator('.agent-session', { hasText: '电影' }).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: '删除' }).click();
  await app.page.click('#confirm-ok');
  await expect.poll(() => filesWith('它走了很远')).toEqual([]);
  // The record of the run stays with its name and status, but its result is emptied.
  expect(app.stored('cronRuns')).toMatchObject([{ jobName: '电影', status: 'success', result: '' }]);
});

test('nothing is done with a note in the workspace until the user says yes', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-note-'));
  const note = join(folder, 'jian.md');
  writeFileSync(note, '整理照片');
  // The folder is trusted already, and even so the note must wait for an answer.
  app = await startApp({ data: { agentCurrentWorkspace: folder, workspaceTrust: [folder] } });
  await app.page.waitForSelector('.note-question >> text=整理照片');
  expect(readFileSync(note, 'utf8')).toBe('整理照片');

  // A press that was meant for this text agrees to no other.
  const ask = (text: string): void => {
    // The id is the hash of the text, so another text gets another id, and the same text gets the
    // same one again.
    const id = createHash('sha256').update(text).digest('hex');
    app.main.bridge.broadcast('note-found', { workspace: folder, text, id });
  };
  await app.page.evaluate(() => {
    const box = document.querySelector<HTMLElement>('.note-question')!;
    const look = (): void => {
      // Keeps whether the box was inert when the new text was first seen; ??= leaves later changes
      // out. That state may be too short for polling from outside, hence the observer.
      if (box.textContent?.includes('删掉照片')) box.dataset.held ??= String(box.inert);
    };
    // Attributes aren't observed, so writing data-held doesn't set the observer off again.
    new MutationObserver(look).observe(box, { subtree: true, childList: true, characterData: true });
  });
  ask('删掉照片');
  await expect.poll(() => app.page.getAttribute('.note-question', 'data-held')).toBe('true');
  // Back to the text that is really in the file before the user agrees to it.
  ask('整理照片');
  await app.page.click('.note-question >> text=照着做 >> nth=-1');
  // No model is set up, which the note then tells.
  await expect.poll(() => readFileSync(note, 'utf8')).toContain('AI 未配置');
  rmSync(folder, { recursive: true });
});
