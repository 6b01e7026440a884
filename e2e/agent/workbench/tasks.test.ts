/*
 * Follows tasks from the box to the agent and back: sending, queueing, remarks, stopping, resuming
 * and failing. Each test opens a page, sends words, waits until the request has reached the
 * scripted agent, and then plays events or an end for it. What the page did is read from the
 * requests, cancellations and archives that the agent object holds, and from the box, the button
 * and the messages. Task ids exist once a task has started, so each test waits for the start
 * before it reads them.
 */
import { expect, test } from 'vitest';
import { ARCHIVE, CONVERSATION, PROMPT, SESSION, STOPPED } from '../../harness/recorded-agent';
import { agent, ids, openAgentPage } from '../../harness/recorded-page';
import { begin, call, finish, PLAN_AND_EDITS, turn } from '../../recordings/agent';

test('a task goes out with what was said before, works, and answers', async () => {
  const { send, started, button, messages, box } = await openAgentPage();
  await send('把总价算对');
  // Starts are counted from 1 and requests are indexed from 0, so started(1) belongs to
  // requests[0].
  await started(1);
  expect(agent.requests[0]).toMatchObject({
    prompt: '把总价算对',
    workDir: '/projects/shop',
    maxTurns: 200,
    timeout: 4_200_000,
    sessionId: SESSION,
    history: [{ role: 'user', content: '把总价算对' }],
  });
  await expect.poll(() => button.textContent()).toBe('停止');
  agent.play(PLAN_AND_EDITS);
  // The answer is shown while the run is still open; the button changes back after the end below.
  await expect.poll(messages).toEqual(['把总价算对', expect.stringContaining('改好了')]);
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await box.inputValue()).toBe('');
  await send('再看看运费');
  await started(2);
  // Behind the answer stands which files were changed.
  expect(agent.requests[1]!.history!.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'user']);
});

test('without its folder a task does not begin: what was typed stays, and the user may choose another', async () => {
  const { page, send, started, box, messages } = await openAgentPage();
  agent.isWorkspaceThere = false;
  await send('写一份报告');
  // The dialog may carry either role, so it is found by both and narrowed by its text.
  const dialog = page
    .getByRole('alertdialog')
    .or(page.getByRole('dialog'))
    .filter({ hasText: '/projects/shop」不在了' });
  await dialog.waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'hidden' });
  // Nothing may have left the box: no message in the list and no request to the agent.
  expect([await box.inputValue(), await messages(), agent.requests.length]).toEqual(['写一份报告', [], 0]);
  agent.isWorkspaceThere = true;
  // Enter alone is enough, because the words are still in the box.
  await box.press('Enter');
  await started(1);
});

/** Two tasks run, and a third waits. */
async function openWithThree() {
  const opened = await openAgentPage();
  const { page, send, started } = opened;
  // A quote makes the next words a task of their own. Without one they would be a remark to the
  // task that runs.
  const quote = () => page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  await send('第一件');
  await started(1);
  await quote();
  await send('第二件');
  await started(2);
  await quote();
  await send('第三件');
  // Two tasks are at work, so the third is queued, together with its one quote.
  await expect.poll(() => page.locator('#agent-task-queue-bar').textContent()).toContain('排队1：第三件 · 引×1');
  return opened;
}

test('of two tasks one is stopped and the other works on; remarks and waiting tasks follow in their turn', async () => {
  const { page, send, started, box, messages, app } = await openWithThree();
  // Neither hears of the other.
  expect(agent.requests[1]!.history!.map(({ content }) => content)).toEqual(['> 引用的话\n\n第二件']);

  // Enter in the empty box stops the later of the two tasks and gives its words back. The first
  // must not notice.
  await box.click();
  await box.press('Enter');
  await expect.poll(() => box.inputValue()).toBe('第二件');
  expect(agent.cancelled).toEqual([ids()[1]]);
  // What was quoted is there again, too.
  await page.getByRole('button', { name: '移除这条引用' }).click();
  // With the quote removed, these words are a remark again. They wait in the bar until the first
  // task has answered.
  await box.fill('顺便看看第四件');
  await box.press('Enter');
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('顺便看看第四件');
  // Stands in the box while two tasks start by themselves, and has to be there unchanged at the
  // end.
  await box.fill('正在打的字');
  // Only the first event of finish is played: the answer is there, but the run has not ended.
  agent.play([...begin(), ...turn(1), finish('第一件好了')[0]!], ids()[0]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第一件好了'));
  // Its memory work holds nobody up.
  await started(3);
  // The remark goes ahead of 第三件, which was queued earlier and becomes the fourth request.
  expect(agent.requests[2]!.prompt).toBe('顺便看看第四件');
  agent.end({ success: false, error: '模型没有给出回答' });
  // Also after a failure, and without touching the box.
  await started(4);
  expect(agent.requests[3]!.prompt).toBe('> 引用的话\n\n第三件');
  expect(await box.inputValue()).toBe('正在打的字');
  const records = () => app.stored(CONVERSATION) as { type: string; messageId: string; timestamp: number }[];
  // Each of the four tasks leaves one such record under its id, whether it answered, failed or was
  // stopped.
  const worked = () => records().filter(({ type }) => type === 'process');
  await expect
    .poll(() =>
      worked()
        .map(({ messageId }) => messageId)
        .sort(),
    )
    .toEqual(ids().sort());
  // No two records may share a timestamp, even where several are written in quick succession. A
  // set drops duplicates, so its size would fall short.
  expect(new Set(records().map(({ timestamp }) => timestamp)).size).toBe(records().length);

  // Two that still do their memory work leave no place: the older one ends.
  agent.play([finish('第三件好了')[0]!], ids()[3]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第三件好了'));
  await send('第五件');
  await started(5);
  expect(agent.cancelled.at(-1)).toBe(ids()[0]);
});

test('behind an answer nobody waits for the sub-agents that go on', async () => {
  const { send, started, messages, box, button } = await openAgentPage();
  await send('能修吗');
  await started(1);
  agent.play([...begin(), ...turn(1)]);
  // Typed without a quote while a task runs, so this is a remark that waits for the answer.
  await send('顺便看看日志');
  // An answer event doesn't end the run, yet it lets the remark start as the second request, with
  // the answer already in its history.
  agent.play([{ type: 'answer', message: '能修', turns: 1 }]);
  await started(2);
  expect(agent.requests[1]!.history).toEqual([
    { role: 'user', content: '能修吗' },
    { role: 'assistant', content: '能修' },
    { role: 'user', content: '顺便看看日志' },
  ]);
  agent.play(finish('看过了'));
  agent.end();
  await expect.poll(messages).toContainEqual(expect.stringContaining('看过了'));
  await box.fill('慢慢来');
  // The first run is still open, but as it is silent the button offers a normal sending.
  await expect.poll(() => button.textContent()).toBe('发送');
  // The first one has something to say again.
  agent.play(turn(2), ids()[0]);
  await expect.poll(() => button.textContent()).toBe('插话');
  // Whatever Enter and Escape do with these words, they must end up in the box and start no third
  // task.
  await box.press('Enter');
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe('慢慢来');
  expect(agent.requests).toHaveLength(2);
});

test('a stopped task goes on at once, from where it was, whatever its old run still says', async () => {
  const { send, started, box, button, messages, app } = await openAgentPage();
  // Keeps the first run open after its cancellation, until the test ends it by hand further down.
  agent.stopsLate = true;
  await send(PROMPT);
  await started(1);
  const [id] = ids() as [string];
  agent.play([...begin(), ...turn(1), ...call('glob', { pattern: '*' }, { files: ['a.txt'] })]);
  // The archive has to be there before the second start, as the resumed request is expected to
  // point to it.
  agent.archives = [{ ...ARCHIVE, taskId: id }];
  await box.press('Escape');
  // The words coming back show that the stop has been dealt with. Sending them unchanged means
  // going on.
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await box.click();
  await box.press('Enter');
  await started(2);
  // Same message id as before, so it is the same task and not a new one. The three turns are not
  // what was played here, which was a single one.
  expect(agent.requests[1]).toMatchObject({ startMessageId: id, prompt: PROMPT, resume: { taskId: id, turns: 3 } });
  // The late end belongs to the first request. Were it taken for the new run, the button would
  // read 发送 although that run is still working.
  agent.end(STOPPED, agent.requests[0]);
  await app.heard();
  expect(await button.textContent()).toBe('停止');
  agent.play(finish('整理好了'));
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
});

// Each row has the typed text, whether an archive exists, and how the next prompt must begin. The
// bare word brings back the old prompt. Added words stand alone when an archive holds the earlier
// work; without one, the old prompt, the words and a hint are joined. Other words are a new task.
test.each([
  ['继续', true, PROMPT],
  ['继续 但只改图片', true, '继续 但只改图片'],
  ['继续 但只改图片', false, `${PROMPT}\n\n继续 但只改图片\n\n【任务恢复提示】`],
  ['换一件事', true, '换一件事'],
])('after a stop "%s" means what it says', async (text, hasArchive, prompt) => {
  const { send, started, box } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  agent.play([...begin(), ...turn(1), ...call('glob', { pattern: '*' }, { files: ['a.txt'] })]);
  if (hasArchive) agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await send(text);
  await started(2);
  // Only the beginning is compared, because more text may follow, as behind the hint in the third
  // row.
  expect(agent.requests[1]!.prompt.startsWith(prompt)).toBe(true);
  // Going on keeps the id of the stopped task, whereas 换一件事 gets a new one.
  expect(ids()[1] === ids()[0]).toBe(text !== '换一件事');
});

test('a failed task is gone on with like a stopped one, under its own name; settings are offered where they help', async () => {
  const { send, started, page, button } = await openAgentPage();
  await send(PROMPT);
  // Two rounds on one task: the first 继续 makes the second request, which the next round then fails
  // in another way. That is why the round's first wait is already fulfilled the second time.
  for (const [index, end] of (['failed', 'refused'] as const).entries()) {
    await started(index + 1);
    agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
    agent.end({ success: false, error: '网络连接失败：connect ECONNREFUSED', end });
    await expect.poll(() => button.textContent()).toBe('发送');
    const settings = page.getByRole('button', { name: '检查模型设置' });
    // Only a refusal brings the button for the model settings; a plain failure counts zero of
    // them.
    await expect.poll(() => settings.count()).toBe(end === 'refused' ? 1 : 0);
    await send('继续');
    await started(index + 2);
    // Still the first id after the second failure, so a chain of resumptions remains one task.
    expect(agent.requests.at(-1)).toMatchObject({ startMessageId: ids()[0], prompt: PROMPT, resume: { turns: 3 } });
  }
});

test('a task that goes on may do what the user allows by then', async () => {
  const { page, send, started } = await openAgentPage();
  const oneClick = page.locator('#agent-one-click-auth');
  await oneClick.click();
  await page.click('#agent-one-click-confirm');
  await expect.poll(() => oneClick.textContent()).toBe('已一键授权');
  await send(PROMPT);
  await started(1);
  // All three categories were granted before the start and travel with the request.
  expect(agent.requests[0]!.sessionPermissions).toEqual({ write: true, exec: true, browser: true });
  await oneClick.click();
  // Waits until the withdrawal has reached the agent, so that the retry below happens after it.
  // The retry must then carry no permission, though the first request had all.
  await expect.poll(() => agent.grants.at(-1)).toEqual({ category: 'browser', granted: false });
  agent.end({ success: false, error: 'HTTP 503' });
  await page.getByRole('button', { name: '重试' }).click();
  await started(2);
  expect(agent.requests[1]!.sessionPermissions).toEqual({});
});

test('a task that ran out of money goes on from where it was, with what was typed meanwhile', async () => {
  const { page, send, started, box } = await openAgentPage();
  const fail = () => agent.end({ success: false, error: '模型服务说没有余额了（402）' });
  await send(PROMPT);
  await started(1);
  const [id] = ids() as [string];
  // Set once, as the task keeps its id through each resumption that follows.
  agent.archives = [{ ...ARCHIVE, taskId: id }];
  const resume = { taskId: id, turns: 3 };
  fail();
  await page.getByRole('button', { name: '继续', exact: true }).click();
  await started(2);
  // With an empty box the button sends the original prompt again.
  expect(agent.requests[1]).toMatchObject({ startMessageId: id, prompt: PROMPT, resume });
  fail();
  await box.fill('图片先放着');
  await page.getByRole('button', { name: '继续', exact: true }).click();
  await started(3);
  // Now the typed words are the prompt, without the original, since the resumed run has its
  // earlier work. The box is emptied and no task is discarded.
  expect(agent.requests[2]).toMatchObject({ startMessageId: id, prompt: '图片先放着', resume });
  expect([await box.inputValue(), agent.discarded]).toEqual(['', []]);
  // Typed words go on with it, too; then nothing is left that would do so again.
  fail();
  // The offer must be there before the word is typed, otherwise its absence at the end would prove
  // nothing.
  await page.getByRole('button', { name: '继续', exact: true }).waitFor();
  await send('继续');
  await started(4);
  expect(await page.getByRole('button', { name: '继续', exact: true }).count()).toBe(0);
});

test('a task that was stopped in alarm isn’t started by the presses that follow', async () => {
  // The page's clock is under the test's control, so seconds pass without real waiting.
  const { page, send, started, box, button, app } = await openAgentPage({ fakeTimers: true, now: new Date() });
  const pass = (ms: number) => page.clock.fastForward(ms);
  const enter = () => box.press('Enter');
  const byEscape = () => box.press('Escape');
  const click = () => button.click();
  // Counts tasks over all rounds. Since each is stopped once, it is also the expected number of
  // cancellations.
  let count = 0;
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
    // The waits add up: the presses come about 30, 730 and 3,230 ms after the stop, and none of
    // them may start the task again.
    for (const wait of [30, 700, 2500]) {
      await pass(wait);
      await again();
    }
    await app.heard();
    expect([await button.textContent(), await box.inputValue()]).toEqual(['发送', PROMPT]);
    expect(agent.requests).toHaveLength(count);
  }
  // After five more seconds without a press, Enter counts again and the task starts.
  await pass(5000);
  await enter();
  await started(++count);
});

test('Escape right behind a second task stops that one; sent again with more words, it says its quote once', async () => {
  const { page, send, started, box, button } = await openAgentPage();
  await send('第一件');
  await started(1);
  await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  await box.fill('第二件');
  // Both keys are dispatched within one call, so the page gets no time between them. Escape
  // arrives before the second task has reached the agent.
  await box.evaluate((field) => {
    for (const key of ['Enter', 'Escape']) field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  });
  await started(2);
  await expect.poll(() => box.inputValue()).toBe('第二件');
  // The stop must hit the task that was just sent, not the first one, which is already at work.
  expect(agent.cancelled).toEqual([ids()[1]]);
  agent.end({ result: '第一件好了' }, agent.requests[0]);
  await expect.poll(() => button.textContent()).toBe('发送');
  await send('第二件，再仔细些');
  await started(3);
  // The quote came back with the words of the stopped task. Sent again, it must not be there
  // twice.
  expect(agent.requests[2]!.prompt).toBe('> 引用的话\n\n第二件，再仔细些');
});

test('two quick presses of Escape stop one task, not the one that has waited behind it', async () => {
  const { page, started, box, messages, app } = await openWithThree();
  // Once the first has ended, the second is the only one at work and the third still waits for it.
  agent.end({ result: '第一件好了' }, agent.requests[0]);
  // Both presses fall into one moment.
  await page.evaluate(() => {
    // From here on the page's performance clock stands still, so both presses read the same time.
    const now = performance.now();
    performance.now = () => now;
  });
  await box.press('Escape');
  // The first Escape stopped the second task, which lets the third begin. The next press would hit
  // that one if it counted.
  await started(3);
  await box.press('Escape');
  agent.play([...begin(), ...turn(1), finish('第三件好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('第三件好了'));
  await app.heard();
  // One cancellation, that of the second task, and its words in the box: the second press had no
  // effect.
  expect([agent.cancelled, await box.inputValue()]).toEqual([[ids()[1]], '第二件']);
});

test('stopped after its answer a task is done, and the box stays as it is', async () => {
  const { send, started, messages, box, button } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  // The answer without the rest of finish: the reply is shown while the run is still open.
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await box.press('Escape');
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await box.inputValue()).toBe('');
  // Nothing was interrupted, so even this word begins a new task with an id of its own.
  await send('继续');
  await started(2);
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('a confirmation that nobody gave pauses its own task; what was said to it stands behind its prompt', async () => {
  const { page, send, started, box, messages } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  await send('别漏了图片');
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('别漏了图片');
  // With an empty box the button would stop the task; a waiting quote turns it into a sending.
  expect(await page.textContent('#agent-send-btn')).toBe('停止');
  await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
  expect(await page.textContent('#agent-send-btn')).toBe('发送');
  await send('另一件');
  await started(2);
  // The event goes to the first task while the second is running, so just the first may be
  // cancelled.
  agent.play([{ type: 'confirm_timeout', confirmId: 'c', toolName: 'bash' }], ids()[0]);
  await expect.poll(() => agent.cancelled).toEqual([ids()[0]]);
  // The remark had not been delivered. It comes back on a line of its own behind the prompt, so
  // both are sent together later.
  await expect.poll(() => box.inputValue()).toBe(`${PROMPT}\n别漏了图片`);
  await expect.poll(messages).toContainEqual(expect.stringContaining('任务已暂停'));
  agent.end({ result: '另一件好了' });
  await expect.poll(messages).toContainEqual(expect.stringContaining('另一件好了'));
  await page.locator('.agent-offer').getByText('恢复任务').waitFor();
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.click();
  await box.press('Enter');
  await started(3);
  // An empty object matches any resume object, so this asks whether the task resumes and not from
  // which turn.
  expect(agent.requests[2]).toMatchObject({ startMessageId: ids()[0], resume: {} });
  // Behind what else was said meanwhile.
  expect(agent.requests[2]!.prompt).toMatch(new RegExp(`另一件好了\n\n${PROMPT}\n别漏了图片$`));
});
