/*
 * Sends, stops, resumes, queues and reloads tasks on the agent's page of a running app, and checks
 * what the page asks of its engine and what it shows. Each test calls open(), which starts the app
 * with a fresh RecordedAgent as engine and returns helpers for the box, the button and the
 * messages. What the page asks for gathers in `agent.requests`; a test answers with `play` and
 * closes a run with `end`. The page reacts in its own time, so tests poll, and use started() to
 * wait for a request before they look into it or answer it.
 */
import { renameSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Dialog } from 'playwright-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type App, type AppOptions, startApp } from './harness/app';
import { DATA, RecordedAgent, SESSION } from './harness/recorded-agent';
import { begin, call, finish, PLAN_AND_EDITS, turn } from './recordings/agent';

let agent: RecordedAgent;
let app: App | undefined;

beforeEach(() => {
  // Requests, cancelled ids and archives gather in the agent, so every test needs one of its own.
  agent = new RecordedAgent();
});
afterEach(async () => {
  await app?.remove();
  // If the next test fails before its app has started, the old one isn't removed a second time.
  app = undefined;
});

async function open(options: AppOptions = {}) {
  // `data` stands behind `...options` because it merges key by key: a test that gives only a draft
  // keeps the rest of DATA. An `engine` among the options would replace the agent.
  app = await startApp({ engine: agent.register, ...options, data: { ...DATA, ...options.data } });
  const { page } = app;
  await page.evaluate(() => window.Router!.navigateTo('agent'));
  const box = page.locator('#agent-input');
  await box.waitFor();
  const send = async (text: string): Promise<void> => {
    // Replaces whatever stood in the box, including a prompt that a stop has put back.
    await box.fill(text);
    await box.press('Enter');
  };
  // Counts all requests since the test began, not those still running. The number must fit
  // exactly, so a task started twice is noticed too.
  const started = (count: number) => expect.poll(() => agent.requests.length).toBe(count);
  const button = page.locator('#agent-send-btn');
  // Reads what is there at this moment without waiting, hence the polling around it.
  const messages = () => page.locator('#agent-messages .ai-message').allTextContents();
  return { page, box, send, started, button, messages, app };
}

const CONVERSATION = `agentChatHistory_${SESSION}`;
/**
 * Read anew at each call. The position is that of the request, so `ids()[1]` belongs to
 * `agent.requests[1]`, and a task that goes on shows the same id twice.
 */
const ids = () => agent.requests.map(({ startMessageId }) => startMessageId);

test('a task goes out with what was said before, works, and answers', async () => {
  const { send, started, button, messages, box } = await open();
  await send('把总价算对');
  await started(1);
  // The history already ends with the prompt itself, also for the first task of a conversation.
  expect(agent.requests[0]).toMatchObject({
    prompt: '把总价算对',
    workDir: '/projects/shop',
    maxTurns: 200,
    timeout: 4_200_000,
    sessionId: SESSION,
    history: [{ role: 'user', content: '把总价算对' }],
  });
  // The button's text tells whether the open conversation is at work: 停止 while a task runs, 发送
  // when a press would send.
  await expect.poll(() => button.textContent()).toBe('停止');
  agent.play(PLAN_AND_EDITS);
  await expect.poll(messages).toEqual(['把总价算对', expect.stringContaining('改好了')]);
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await box.inputValue()).toBe('');
  await send('再看看运费');
  await started(2);
  // The first prompt, its answer and the new prompt. What the agent did in between is no entry of
  // its own.
  expect(agent.requests[1]!.history!.map(({ role }) => role)).toEqual(['user', 'assistant', 'user']);
});

/** Two tasks run, and a third waits. */
async function openWithThree() {
  const opened = await open();
  const { page, send, started } = opened;
  const quote = () => page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  await send('第一件');
  await started(1);
  // Words sent while a task runs are a remark to it. A quote makes them a task of their own, so
  // each of the next two gets one.
  await quote();
  await send('第二件');
  await started(2);
  await quote();
  await send('第三件');
  // Two tasks at once are the limit here, so the third goes into the queue and keeps its quote
  // there.
  await expect.poll(() => page.locator('#agent-task-queue-bar').textContent()).toContain('排队1：第三件 · 引×1');
  return opened;
}

test('of two tasks one is stopped and the other works on; remarks and waiting tasks follow in their turn', async () => {
  const { page, send, started, box, messages, app } = await openWithThree();
  // Neither hears of the other.
  expect(agent.requests[1]!.history!.map(({ content }) => content)).toEqual(['> 引用的话\n\n第二件']);

  await box.click();
  // Enter in an empty box stops the task that was sent last, and its prompt comes back without the
  // quote.
  await box.press('Enter');
  await expect.poll(() => box.inputValue()).toBe('第二件');
  expect(agent.cancelled).toEqual([ids()[1]]);
  await box.fill('顺便看看第四件');
  // The first task is still at work, so this becomes a remark to it and starts nothing.
  await box.press('Enter');
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('顺便看看第四件');
  await box.fill('正在打的字');
  // Only the first part of finish() is played: the task has answered, but its run isn't over. The
  // id sends the events to the first task, not to the latest.
  agent.play([...begin(), ...turn(1), finish('第一件好了')[0]!], ids()[0]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第一件好了'));
  // Its memory work holds nobody up.
  await started(3);
  // The remark came too late for the first task and becomes a task itself, ahead of the one in the
  // queue.
  expect(agent.requests[2]!.prompt).toBe('顺便看看第四件');
  agent.end({ success: false, error: '模型没有给出回答' });
  // Also after a failure, and without touching the box.
  await started(4);
  expect(agent.requests[3]!.prompt).toBe('> 引用的话\n\n第三件');
  // What was being typed has survived two starts that nobody pressed a key for.
  expect(await box.inputValue()).toBe('正在打的字');
  const records = () => app.stored(CONVERSATION) as { type: string; messageId: string; timestamp: number }[];
  // Each of the four tasks must leave one such record, the stopped and the failed one too. Both
  // sides are sorted, as the order isn't what is checked.
  const worked = () => records().filter(({ type }) => type === 'process');
  await expect
    .poll(() =>
      worked()
        .map(({ messageId }) => messageId)
        .sort(),
    )
    .toEqual(ids().sort());
  // No two records of a conversation may share a timestamp: the set would then be smaller than the
  // list.
  expect(new Set(records().map(({ timestamp }) => timestamp)).size).toBe(records().length);

  // Two that still do their memory work leave no place: the older one ends.
  agent.play([finish('第三件好了')[0]!], ids()[3]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第三件好了'));
  // The first and the third task have answered, but neither run has ended, so both places are
  // taken when this one comes.
  await send('第五件');
  await started(5);
  expect(agent.cancelled.at(-1)).toBe(ids()[0]);
});

const PROMPT = '整理下载文件夹';
/**
 * What the agent has kept of a task that was broken off. Tests add the `taskId`, which is known
 * only once the task has started, and `turns` comes back in the request's `resume`.
 */
const ARCHIVE = {
  prompt: PROMPT,
  messages: [{ role: 'user' as const, content: PROMPT }],
  turns: 3,
  workDir: '/projects/shop',
};

test('a stopped task goes on at once, from where it was, whatever its old run still says', async () => {
  const { send, started, box, button, messages } = await open();
  // The old run doesn't end with the stop. The test ends it by hand further down, when the new run
  // is under way.
  agent.stopsLate = true;
  await send(PROMPT);
  await started(1);
  const [id] = ids() as [string];
  agent.play([...begin(), ...turn(1), ...call('glob', { pattern: '*' }, { files: ['a.txt'] })]);
  // Has to be there before the task goes on, or the request would have nothing to resume.
  agent.archives = [{ ...ARCHIVE, taskId: id }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await box.click();
  await box.press('Enter');
  await started(2);
  // The same id and the archive's turns: the task goes on under its own name instead of beginning
  // again.
  expect(agent.requests[1]).toMatchObject({ startMessageId: id, prompt: PROMPT, resume: { taskId: id, turns: 3 } });
  // The end belongs to the first request, though both have the same id. It must not finish the
  // second run, so the button still says 停止.
  agent.end({ success: false, error: '任务已取消' }, agent.requests[0]);
  expect(await button.textContent()).toBe('停止');
  agent.play(finish('整理好了'));
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
});

// Each row gives what is typed, whether an archive exists, and how the new prompt has to begin. A
// bare 继续 repeats the old prompt. With more words the archive makes those enough; without one the
// old prompt goes along, with a note on resuming. Other words are a new task.
test.each([
  ['继续', true, PROMPT],
  ['继续 但只改图片', true, '继续 但只改图片'],
  ['继续 但只改图片', false, `${PROMPT}\n\n继续 但只改图片\n\n【任务恢复提示】`],
  ['换一件事', true, '换一件事'],
])('after a stop "%s" means what it says', async (text, hasArchive, prompt) => {
  const { send, started, box } = await open();
  await send(PROMPT);
  await started(1);
  agent.play([...begin(), ...turn(1), ...call('glob', { pattern: '*' }, { files: ['a.txt'] })]);
  if (hasArchive) agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await send(text);
  await started(2);
  // Only the beginning is compared, since more may follow, as it does after the note on resuming.
  expect(agent.requests[1]!.prompt.startsWith(prompt)).toBe(true);
  // Compares two truths: the id is the old one in every row but the last.
  expect(ids()[1] === ids()[0]).toBe(text !== '换一件事');
});

test('a task that a weak network broke off is gone on with, not begun again', async () => {
  const { send, started, page } = await open();
  await send(PROMPT);
  await started(1);
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  // Nothing is sent after this, so the second request is the page's own new try.
  agent.end({ success: false, error: 'HTTP 503' });
  await started(2);
  expect(agent.requests[1]).toMatchObject({ startMessageId: ids()[0], resume: { turns: 3 }, images: [] });
  // A refused key is no weak network. The button goes back to 发送 and the number of requests stays
  // at two.
  agent.end({ success: false, error: '401 Unauthorized' });
  await expect.poll(() => page.locator('#agent-send-btn').textContent()).toBe('发送');
  expect(agent.requests).toHaveLength(2);
  // A failed task can be gone on with like a stopped one, and still under its own name.
  const failures = [
    { error: '401 Unauthorized' },
    { error: '网络连接失败：connect ECONNREFUSED', retried: true as const },
  ];
  for (const [index, failure] of failures.entries()) {
    await send('继续');
    // Two requests came before, so the rounds wait for the third and the fourth. The exact count
    // also shows that no further try slipped in between.
    await started(index + 3);
    expect(agent.requests.at(-1)).toMatchObject({ startMessageId: ids()[0], prompt: PROMPT, resume: { turns: 3 } });
    agent.end({ success: false, ...failure });
    await expect.poll(() => page.locator('#agent-send-btn').textContent()).toBe('发送');
  }
});

test('a task that ran out of money goes on from where it was, with what was typed meanwhile', async () => {
  const { page, send, started, box } = await open();
  // Used three times, each time for the run started last, so that every way of going on meets the
  // same failure.
  const fail = () => agent.end({ success: false, error: '模型服务说没有余额了（402）' });
  await send(PROMPT);
  await started(1);
  const [id] = ids() as [string];
  agent.archives = [{ ...ARCHIVE, taskId: id }];
  const resume = { taskId: id, turns: 3 };
  fail();
  // `exact` matters, because a name is otherwise found in longer ones as well.
  await page.getByRole('button', { name: '继续', exact: true }).click();
  await started(2);
  expect(agent.requests[1]).toMatchObject({ startMessageId: id, prompt: PROMPT, resume });
  fail();
  await box.fill('图片先放着');
  await page.getByRole('button', { name: '继续', exact: true }).click();
  await started(3);
  // The typed words take the place of the prompt, while id and archive stay the same: a remark for
  // the old task, not a new one.
  expect(agent.requests[2]).toMatchObject({ startMessageId: id, prompt: '图片先放着', resume });
  // The words have left the box, and going on hasn't thrown the archive away.
  expect([await box.inputValue(), agent.discarded]).toEqual(['', []]);
  // Typed words go on with it, too; then nothing is left that would do so again.
  fail();
  await page.getByRole('button', { name: '继续', exact: true }).waitFor();
  await send('继续');
  await started(4);
  // Going on by typing has to take the button away too, or one more press would go on with the
  // same task again.
  expect(await page.getByRole('button', { name: '继续', exact: true }).count()).toBe(0);
});

test('a task that was stopped in alarm isn’t started by the presses that follow', async () => {
  // With `now` the page runs on a clock that the test can move, so the pauses below take no real
  // time.
  const { page, send, started, box, button } = await open({ now: new Date() });
  const pass = (ms: number) => page.clock.fastForward(ms);
  const enter = () => box.press('Enter');
  const byEscape = () => box.press('Escape');
  const click = () => button.click();
  let count = 0;
  // Each pair is a way to stop and the press that is then repeated. A nervous user repeats the
  // same key or click, or goes from Escape to Enter.
  for (const [stop, again] of [
    [enter, enter],
    [byEscape, enter],
    [click, click],
  ] as const) {
    await send(PROMPT);
    await started(++count);
    await expect.poll(() => button.textContent()).toBe('停止');
    await pass(600);
    await stop();
    await expect.poll(() => box.inputValue()).toBe(PROMPT);
    expect(agent.cancelled).toHaveLength(count);
    // The presses come 30, 730 and 3230 ms after the stop. The prompt is back in the box, so each
    // could send it again, and none may.
    for (const wait of [30, 700, 2500]) {
      await pass(wait);
      await again();
    }
    expect([await button.textContent(), await box.inputValue()]).toEqual(['发送', PROMPT]);
    expect(agent.requests).toHaveLength(count);
  }
  // After five quiet seconds Enter means sending again, so the protection doesn't last for good.
  await pass(5000);
  await enter();
  await started(++count);
});

test('Escape right behind a second task stops that one; sent again with more words, it says its quote once', async () => {
  const { page, send, started, box, button } = await open();
  await send('第一件');
  await started(1);
  await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  await box.fill('第二件');
  await box.evaluate((field) => {
    // Both keys come in one go inside the page, so Escape arrives before the start of the task can
    // have got anywhere.
    for (const key of ['Enter', 'Escape']) field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  });
  // The task has still gone out, and the stop must then reach it and not the first one, which has
  // been running for longer.
  await started(2);
  await expect.poll(() => box.inputValue()).toBe('第二件');
  expect(agent.cancelled).toEqual([ids()[1]]);
  agent.end({ result: '第一件好了' }, agent.requests[0]);
  await expect.poll(() => button.textContent()).toBe('发送');
  await send('第二件，再仔细些');
  await started(3);
  // The box gave back only the words. The quote was kept beside them and goes in front of the
  // changed prompt once, not twice.
  expect(agent.requests[2]!.prompt).toBe('> 引用的话\n\n第二件，再仔细些');
});

test('two quick presses of Escape stop one task, not the one that has waited behind it', async () => {
  const { page, started, box, messages } = await openWithThree();
  // The first task's end makes room for the waiting one, which thereby becomes what a second
  // Escape could hit.
  agent.end({ result: '第一件好了' }, agent.requests[0]);
  // Both presses fall into one moment.
  await page.evaluate(() => {
    const now = performance.now();
    // The page's clock stands still from here on. However slowly the test runs, no time lies
    // between the two presses.
    performance.now = () => now;
  });
  await box.press('Escape');
  await started(3);
  await box.press('Escape');
  agent.play([...begin(), ...turn(1), finish('第三件好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第三件好了'));
  // One id was cancelled, and the box holds the prompt of the stopped task.
  expect([agent.cancelled, await box.inputValue()]).toEqual([[ids()[1]], '第二件']);
});

test('a reloaded page takes up its task, and says what was typed', async () => {
  const { page, send, started, messages, button, box } = await open();
  await send(PROMPT);
  await started(1);
  await box.fill('别忘了图片');
  // A task is running and there is no quote, so this is a remark that waits for it.
  await box.press('Enter');
  // Set up before the reload, which asks whether to leave while a task is running and waits for
  // the answer.
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  // The remark comes back as text in the box, where the user can send it again.
  expect(await box.inputValue()).toBe('别忘了图片');
  // The agent outlives the page. Its events now reach the reloaded one, without a second request.
  agent.play(finish('整理好了'));
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await page.locator('#agent-stranded-prompt').count()).toBe(0);
  // That it was still running belongs to this start alone.
  expect(JSON.stringify(app!.stored(CONVERSATION))).not.toContain('仍在运行');
});

test('a task does not hold back the new start that replaced data need', async () => {
  const { page, send, started } = await open();
  await send(PROMPT);
  await started(1);
  // A page that stayed would go on with the old data, and save nothing.
  const stay = (dialog: Dialog): void => void dialog.dismiss();
  page.on('dialog', stay);
  // Begins to listen before the click that sets off the reload, or the event could be missed.
  const reloaded = page.waitForEvent('load', { timeout: 10_000 });
  // `void` keeps evaluate() from waiting for the whole deletion, which itself waits for the click
  // on the confirmation.
  await page.evaluate(() => void window.clearAllData?.());
  await page.click('#confirm-ok');
  await reloaded;
  page.off('dialog', stay);
});

test('a task that has answered is done, also when the page is reloaded during its memory work', async () => {
  const { page, send, started, messages, button } = await open();
  await send(PROMPT);
  await started(1);
  // The answer is there, but the run has neither played its last event nor ended.
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await page.reload();
  await expect.poll(() => button.textContent()).toBe('发送');
  await send('继续');
  await started(2);
  // 继续 finds nothing to go on with, so it is an ordinary prompt with an id of its own.
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('the memory work of a task is nothing to another conversation, also after a reload there', async () => {
  const { page, send, started, messages, button, app } = await open();
  await send(PROMPT);
  await started(1);
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await page.click('#agent-toolbar-new-session');
  await expect.poll(messages).toEqual([]);
  await page.reload();
  await send('别的事');
  await started(2);
  // Only its own prompt: nothing of the other conversation, whose task is still doing its memory
  // work.
  expect(agent.requests[1]!.history).toEqual([{ role: 'user', content: '别的事' }]);
  // The rest of the first task arrives while the second one works. It is sent by id and ended by
  // request, so that it can't be taken for the second task's end.
  agent.play([finish('')[1]!], ids()[0]);
  agent.end({}, agent.requests[0]);
  agent.play(finish('也好了'));
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await messages()).toEqual(['别的事', expect.stringContaining('也好了')]);
  expect(await page.locator('.agent-offer').count()).toBe(0);
  // The first conversation, which isn't open, holds its own three records and nothing of the
  // second.
  expect(app.stored(CONVERSATION)).toHaveLength(3);
});

test('a reload finds both tasks again, and what waited behind them in the conversation', async () => {
  const { page, send, started, messages, button } = await open();
  await send('第一件');
  await started(1);
  for (const text of ['第二件', '第三件']) {
    await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
    await send(text);
    // Only the second one starts. The third has no free place, so waiting for a request would
    // fail.
    if (text === '第二件') await started(2);
  }
  await expect.poll(() => page.locator('#agent-task-queue-bar').textContent()).toContain('第三件');
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  // The queue itself doesn't outlive the page. What waited in it stands in the conversation as a
  // message instead.
  expect(await messages()).toContainEqual(expect.stringContaining('第三件'));
  // Both old tasks are answered by their own ids, which shows that the reloaded page has taken up
  // both and not just the latest.
  for (const [index, id] of ids().entries()) {
    agent.play(finish(`好了 ${index}`), id);
    agent.end({}, agent.requests[index]);
  }
  await expect.poll(() => button.textContent()).toBe('发送');
  for (const reply of ['好了 0', '好了 1']) await expect.poll(messages).toContainEqual(expect.stringContaining(reply));
  await send('接下来呢');
  // The third prompt is in the history although nobody worked on it. This note behind it keeps the
  // model from doing it unasked.
  await started(3);
  expect(agent.requests[2]!.history!.map(({ content }) => content)).toContain(
    '（这个任务没有做，用户再提起之前不用管它。）',
  );
});

test('stopped after its answer a task is done, and the box stays as it is', async () => {
  const { send, started, messages, box, button } = await open();
  await send(PROMPT);
  await started(1);
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  // With the answer given, the stop ends only what was left of the run. The prompt therefore
  // doesn't come back, and there is nothing to resume.
  await box.press('Escape');
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await box.inputValue()).toBe('');
  await send('继续');
  await started(2);
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('in another folder the same prompt is another task', async () => {
  const { page, send, started, box, app } = await open();
  await send(PROMPT);
  await started(1);
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // Takes the place of the system's folder dialog and chooses the folder of this test, hence the
  // `e2e` below.
  app.main.host.dialog.open = async () => import.meta.dirname;
  await page.click('#agent-workspace-badge');
  await page.click('#confirm-ok');
  // Enter must not come before the new folder is in use, or the request would go out with the old
  // one.
  await expect.poll(() => page.textContent('#agent-workspace-path')).toBe('e2e');
  await box.press('Enter');
  await started(2);
  expect(agent.requests[1]).toMatchObject({ workDir: import.meta.dirname, prompt: PROMPT });
  // There is an archive for this prompt, but it belongs to work in the other folder.
  expect(agent.requests[1]!.resume).toBeUndefined();
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('a restored task that can’t begin waits in its own conversation, which keeps all that was said', async () => {
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', sessionId: SESSION }];
  const { aiConfig } = DATA;
  const history = [{ type: 'message' as const, role: 'user' as const, content: '早上好', timestamp: 1 }];
  // Without an address for the model no task can begin, so restoring gets stuck after the offer
  // was taken.
  const data = { aiConfig: { ...aiConfig!, baseUrl: '' }, [CONVERSATION]: history };
  const { page, send, started, messages } = await open({ data });
  await page.locator('.agent-offer').getByText('恢复任务').click();
  await page.getByText('任务未完成').waitFor();
  expect(await messages()).toContainEqual('早上好');
  // From now on tasks could begin. The restored one must not use the chance in a conversation that
  // isn't its own.
  await page.evaluate((config) => window.Store!.save('aiConfig', config!), aiConfig);
  await page.click('#agent-toolbar-new-session');
  await expect.poll(messages).toEqual([]);
  await send('你好');
  await started(1);
  expect(agent.requests[0]).toMatchObject({ prompt: '你好' });
  // Only the new prompt has gone out; the restored task still waits where it belongs.
  expect(ids()).not.toContain('msg_1');
});

test('a cut off task whose conversation can’t be read waits, and the open one stays as it is', async () => {
  const other = 'session_2';
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', sessionId: other }];
  const agentSessions = {
    ...DATA.agentSessions,
    [other]: { ...DATA.agentSessions![SESSION]!, id: other, name: '下载', archived: true },
  };
  const history = (content: string) => [{ type: 'message' as const, role: 'user' as const, content, timestamp: 1 }];
  const data = { agentSessions, [CONVERSATION]: history('早上好'), [`agentChatHistory_${other}`]: history('下载太乱') };
  const { page, messages, started, app } = await open({ data });
  const restore = page.locator('.agent-offer').getByText('恢复任务');
  const file = join(app.userData, 'data', `agentChatHistory_${other}.json`);
  // The real file is set aside, and a link to itself takes its name: it exists but every attempt
  // to read it fails, which isn't the same as a conversation without history.
  renameSync(file, `${file}.kept`);
  symlinkSync(file, file, 'junction'); // can't be followed
  // Makes the page start afresh, with the file already unreadable.
  await page.reload();
  await restore.click();
  await page.getByText('这个会话没能读出来').waitFor();
  expect(await messages()).toEqual(['早上好']);
  // Puts the file back over the link, so the second try with the same offer can read it.
  renameSync(`${file}.kept`, file);
  await restore.click();
  await started(1);
  expect(agent.requests[0]).toMatchObject({ prompt: PROMPT, sessionId: other, resume: { taskId: 'msg_1' } });
  // The archived conversation has been opened with what was said in it.
  expect(await messages()).toContain('下载太乱');
  // Who goes on with a conversation finds it again.
  await expect.poll(() => page.locator('.agent-session.active').textContent()).toContain('下载');
});

test('what is sent before the page knows what runs is a remark to it, not another task', async () => {
  const { page, send, started, box } = await open();
  await send(PROMPT);
  await started(1);
  let tell = (): void => {};
  // The agent's word on what is running waits for this promise, so the test decides when the page
  // learns it.
  agent.tells = new Promise((done) => {
    tell = done;
  });
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  // The conversation is shown already, but the page doesn't know yet whether its task still runs.
  await expect.poll(() => page.locator('#agent-messages .user').count()).toBe(1);
  await send('别忘了图片');
  // Nothing is sent on a guess. The words stay in the box until tell() settles whether they are a
  // remark or a task.
  expect(await box.inputValue()).toBe('别忘了图片');
  tell();
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('别忘了图片');
  expect(agent.requests).toHaveLength(1);
});

test('a stopped task is offered in its own conversation, and Enter goes on with it', async () => {
  const { page, send, started, box } = await open();
  await send(PROMPT);
  await started(1);
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // Emptied, so that the prompt can only get back into the box through the offer.
  await box.fill('');
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => page.locator('.agent-session').count()).toBe(2);
  const offer = page.locator('.agent-offer');
  expect(await offer.count()).toBe(0);
  await page.locator('.agent-session', { hasText: '会话 1' }).click();
  await expect.poll(() => offer.textContent()).toMatch(/发现未完成的任务.*前中断/);
  await offer.getByText('恢复任务').press('Enter');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // Goes to whatever has the focus, not to the box by name: taking the offer has to put the focus
  // there.
  await page.keyboard.press('Enter');
  await started(2);
  expect(ids()[1]).toBe(ids()[0]);
});

test('a stopped prompt that is taken along into another conversation is a new task there', async () => {
  const { page, send, started, box } = await open();
  await send(PROMPT);
  await started(1);
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => page.locator('.agent-session').count()).toBe(2);
  await box.press('Enter');
  await started(2);
  expect(ids()[1]).not.toBe(ids()[0]);
  // The archive fits the prompt, but not the conversation, so nothing of the old work goes along.
  expect(agent.requests[1]!.resume).toBeUndefined();
});

test('what is sent before the chosen conversation is there waits for it', async () => {
  const { page, box, started, messages } = await open();
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => page.locator('.agent-session').count()).toBe(2);
  await box.fill('你好');
  // Both clicks happen in one step inside the page, so the conversation has no time to load
  // between them.
  await page.locator('.agent-session', { hasText: '会话 1' }).evaluate((session: HTMLElement) => {
    session.click();
    document.getElementById('agent-send-btn')!.click();
  });
  await started(1);
  // The prompt goes to the conversation that was chosen, not to the one that was still shown at
  // the click.
  expect(agent.requests[0]).toMatchObject({ sessionId: SESSION, history: [{ content: '你好' }] });
  expect(await messages()).toEqual(['你好']);
});

test('what was cut off is offered, one after the other, and goes on without touching the box', async () => {
  const cut = (taskId: string, prompt: string) => ({ ...ARCHIVE, taskId, prompt, sessionId: 'session_gone' });
  agent.archives = [cut('msg_2', '新的'), cut('msg_1', '旧的')];
  const { page, box, started } = await open({ data: { agentInputDraft: '写到一半' } });
  const offer = page.locator('.agent-offer');
  await expect.poll(() => offer.textContent()).toContain('新的');
  // The second click lands when the next offer may already stand in the same place, and must not
  // dismiss that one too.
  await offer.getByText('忽略').dblclick({ delay: 50 });
  await expect.poll(() => offer.textContent()).toContain('旧的');
  expect(agent.discarded).toEqual(['msg_2']);
  await offer.getByText('恢复任务').click();
  await started(1);
  expect(agent.requests[0]).toMatchObject({ startMessageId: 'msg_1', prompt: '旧的', resume: { taskId: 'msg_1' } });
  // The restored task brings its own prompt, so the draft isn't needed for sending and stays.
  expect(await box.inputValue()).toBe('写到一半');
});

test('a confirmation that nobody gave pauses its own task; what was said to it stands behind its prompt', async () => {
  const { page, send, started, box, messages } = await open();
  await send(PROMPT);
  await started(1);
  await send('别漏了图片');
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('别漏了图片');
  expect(await page.textContent('#agent-send-btn')).toBe('停止');
  await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  // The quote alone changes what the button does: from stopping the task to sending another one.
  expect(await page.textContent('#agent-send-btn')).toBe('发送');
  await send('另一件');
  await started(2);
  // Carries the id of the first task, while the second was started last. Only the first may be
  // paused.
  agent.play([{ type: 'confirm_timeout', confirmId: 'c', toolName: 'bash' }], ids()[0]);
  await expect.poll(() => agent.cancelled).toEqual([ids()[0]]);
  // The remark never reached the task, so it comes back under the prompt instead of being lost.
  await expect.poll(() => box.inputValue()).toBe(`${PROMPT}\n别漏了图片`);
  await expect.poll(messages).toContainEqual(expect.stringContaining('任务已暂停'));
  agent.end({ result: '另一件好了' });
  await expect.poll(messages).toContainEqual(expect.stringContaining('另一件好了'));
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.click();
  await box.press('Enter');
  await started(3);
  // An empty object fits any object here, so this checks only that the task is resumed. The prompt
  // now differs from the archive's, and it is still the same task.
  expect(agent.requests[2]).toMatchObject({ startMessageId: ids()[0], prompt: `${PROMPT}\n别漏了图片`, resume: {} });
});

test('whoever comes back after hours sees how long ago a conversation was used', async () => {
  const { page, send, started } = await open({ now: new Date() });
  await send(PROMPT);
  await started(1);
  const conversation = page.locator('.agent-session');
  await expect.poll(() => conversation.textContent()).toContain('刚刚');
  await page.evaluate(() => window.Router!.navigateTo('memo'));
  // Moves the page's clock on while another page is open, so the time shown has to be worked out
  // again on the way back. Three and a half hours count as three.
  await page.clock.fastForward('03:30:00');
  await page.evaluate(() => window.Router!.navigateTo('agent'));
  await expect.poll(() => conversation.textContent()).toContain('3小时前');
});
