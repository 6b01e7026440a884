/*
 * Checks what becomes of agent tasks that a page has left behind: reloaded over, stopped, cut off
 * earlier or still queued. A test opens a page, sends through the input box, waits with started
 * for the request of that number, and then feeds the recorded agent events with play and end.
 * Whether a task went on or a new one began is read from the requests, by their id, prompt, resume
 * and history. The agent is shared by the tests, and its archives stand for the cut off tasks that
 * the page may offer.
 */
import { renameSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import type { Dialog } from 'playwright-core';
import { expect, test } from 'vitest';
import { ARCHIVE, CONVERSATION, DATA, PROMPT, SESSION } from '../../harness/recorded-agent';
import { agent, ids, openAgentPage } from '../../harness/recorded-page';
import { begin, finish } from '../../recordings/agent';

test('a reloaded page takes up its task, and says what was typed', async () => {
  const { page, send, started, messages, button, box, app } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  // The task is still running, so this text is a remark that has not reached it when the page
  // goes. It has to be back in the box after the reload.
  await box.fill('别忘了图片');
  await box.press('Enter');
  // The handler has to be there before the reload, which can't go on until the question about
  // leaving is answered.
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  expect(await box.inputValue()).toBe('别忘了图片');
  agent.play(finish('整理好了'));
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await page.locator('#agent-stranded-prompt').count()).toBe(0);
  expect(await page.getByText('点击下方按钮').count()).toBe(0);
  // That it was still running belongs to this start alone.
  const kept = () => JSON.stringify(app.stored(CONVERSATION));
  // The store is first polled for the answer. Without that, the check below could pass on a
  // conversation that has not been written yet.
  await expect.poll(kept).toContain('整理好了');
  expect(kept()).not.toContain('仍在运行');
});

test('a task does not hold back the new start that replaced data need', async () => {
  const { page, send, started } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  // A page that stayed would go on with the old data, and save nothing.
  const stay = (dialog: Dialog): void => void dialog.dismiss();
  page.on('dialog', stay);
  // The wait begins before the click, since the page could otherwise have loaded before anyone
  // listens.
  const reloaded = page.waitForEvent('load');
  // With void, evaluate gets nothing to wait for, so the test can go on to click the confirm
  // button.
  await page.evaluate(() => void window.clearAllData?.());
  await page.click('#confirm-ok');
  await reloaded;
  page.off('dialog', stay);
});

test('a task that has answered is done, also when the page is reloaded during its memory work', async () => {
  const { page, send, started, messages, button } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  // Only the first event of finish is played, which is the answer. The rest is held back and end
  // is not called, so the task has answered while its request is still open.
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await page.reload();
  await expect.poll(() => button.textContent()).toBe('发送');
  await send('继续');
  await started(2);
  // A second id shows that “继续” began a new task here and did not take up the answered one.
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('the memory work of a task is nothing to another conversation, also after a reload there', async () => {
  const { page, send, started, messages, button, app } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  agent.play([...begin(), finish('整理好了')[0]!]);
  await expect.poll(messages).toContainEqual(expect.stringContaining('整理好了'));
  await page.click('#agent-toolbar-new-session');
  await expect.poll(messages).toEqual([]);
  await page.reload();
  await send('别的事');
  await started(2);
  // The history holds the new message alone, so nothing of the first conversation has come along.
  expect(agent.requests[1]!.history).toEqual([{ role: 'user', content: '别的事' }]);
  // The rest of the first task arrives late and under its own id, while the second task is
  // running. If the page mixed them up, the notice would appear among the messages here, or the
  // end of the first would pass for the end of the second.
  agent.play([{ type: 'notice', message: '这个模型记不下整段对话' }, finish('')[1]!], ids()[0]);
  agent.end({}, agent.requests[0]);
  agent.play(finish('也好了'));
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  expect(await messages()).toEqual(['别的事', expect.stringContaining('也好了')]);
  expect(await page.locator('.agent-offer').count()).toBe(0);
  expect(app.stored(CONVERSATION)).toHaveLength(3);
});

test('a reload finds both tasks again, and what waited behind them goes out at their end', async () => {
  const { page, send, started, messages, button } = await openAgentPage();
  await send('第一件');
  await started(1);
  for (const text of ['第二件', '第三件']) {
    // Each message gets its own quote. That of the third has to outlast both the queue and the
    // reload, and is looked for in the third request.
    await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
    await send(text);
    // Only the second message gets a request at once. The third waits behind the two running
    // tasks, so waiting for started(3) here would never end.
    if (text === '第二件') await started(2);
  }
  await expect.poll(() => page.locator('#agent-task-queue-bar').textContent()).toContain('第三件');
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  expect(await messages()).toContainEqual(expect.stringContaining('第三件'));
  // The place in ids() is also the place in agent.requests, so “好了 0” and the end after it go to
  // the first task, “好了 1” to the second.
  for (const [index, id] of ids().entries()) {
    agent.play(finish(`好了 ${index}`), id);
    agent.end({}, agent.requests[index]);
  }
  for (const reply of ['好了 0', '好了 1']) await expect.poll(messages).toContainEqual(expect.stringContaining(reply));
  await started(3);
  expect(agent.requests[2]!.prompt).toMatch(/引用的话[\s\S]*第三件/);
  // This answer comes with the end itself and not as a played event, and still has to be in the
  // conversation after the reload.
  agent.end({ result: '也好了' });
  await expect.poll(() => button.textContent()).toBe('发送');
  await page.reload();
  await expect.poll(messages).toContainEqual(expect.stringContaining('也好了'));
  // Still three after another reload: a queued message that has gone out is not sent a second
  // time.
  expect(agent.requests).toHaveLength(3);
});

test('“继续” means what stands right above it; an older task that was cut off goes on by its card alone', async () => {
  const old = '把旧文件都清理掉';
  // The archive belongs to msg_1, the older of the two tasks in the history below. The newer one,
  // msg_2, was answered with a question, and that is what “继续” replies to.
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', prompt: old, sessionId: SESSION }];
  const message = (role: 'user' | 'assistant', content: string, timestamp: number) => {
    return { type: 'message' as const, role, content, timestamp };
  };
  const work = (messageId: string, timestamp: number) => {
    return { type: 'process' as const, prompt: '', messageId, steps: [], timestamp };
  };
  const history = [
    ...[message('user', old, 1), work('msg_1', 2)],
    ...[message('user', '写两首诗', 3), work('msg_2', 4), message('assistant', '写好了。要继续写下去吗？', 5)],
  ];
  const { page, send, started } = await openAgentPage({ data: { [CONVERSATION]: history } });
  // The card must be there before anything is sent. Otherwise the missing resume would prove
  // nothing, as the page might not know of the old task yet.
  await page.locator('.agent-offer', { hasText: old }).waitFor();
  await send('继续');
  await started(1);
  expect(agent.requests[0]).toMatchObject({ prompt: '继续' });
  expect(agent.requests[0]!.resume).toBeUndefined();
  // Stopping puts the prompt back into the box and makes this task the newest one that was cut
  // off.
  await page.locator('#agent-input').press('Escape');
  // The card is there again.
  await page.locator('.agent-offer', { hasText: '把旧文件都清理掉' }).waitFor();
  // Now that one is the newest.
  await expect.poll(() => page.inputValue('#agent-input')).toBe('继续');
  // Other words with the same meaning go on with the stopped task as well, so the second request
  // carries the id of the first.
  await page.locator('#agent-input').fill('接着');
  await page.locator('#agent-input').press('Enter');
  await started(2);
  expect(ids()[1]).toBe(ids()[0]);
});

test('what was stopped goes on from its own message, and is over once something else was answered', async () => {
  const { page, send, started, button, box, messages } = await openAgentPage();
  const own = () => page.locator('#agent-messages .user').allTextContents();
  await send(PROMPT);
  await started(1);
  // The archive needs the id of the running task, so it can't be set before the request is there.
  // It is in place before Escape stops the task.
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]!, sessionId: SESSION }];
  // However quickly somebody stops, sends and stops again, the second press means the new task.
  await page.evaluate(() => {
    // The page's clock stands still until the reload, so both presses of Escape come at the same
    // moment. A page that told a repeated press from a new one by time alone would not stop the
    // second task.
    const now = performance.now();
    performance.now = () => now;
  });
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // The same prompt sent unchanged means the stopped task. The request resumes it from its first
  // message, and the conversation still shows one message of the user, not two.
  await send(PROMPT);
  await started(2);
  expect(agent.requests[1]).toMatchObject({ startMessageId: ids()[0], resume: { taskId: ids()[0] } });
  expect(await own()).toHaveLength(1);
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // Another prompt starts a task of its own. Once that is answered, the stopped one is over: “继续”
  // no longer resumes it, and no card offers it.
  await send('写两首诗');
  await started(3);
  agent.play(finish('写好了'));
  agent.end();
  await expect.poll(() => button.textContent()).toBe('发送');
  await page.reload();
  await expect.poll(messages).toContainEqual(expect.stringContaining('写好了'));
  await send('继续');
  await started(4);
  expect(agent.requests[3]!.resume).toBeUndefined();
  expect(await page.locator('.agent-offer').count()).toBe(0);
});

test('a task that was taken back is neither offered nor gone on with', async () => {
  const cut = { ...ARCHIVE, taskId: 'msg_1', sessionId: SESSION };
  // One task belongs to the open conversation, the other to session_2. When the first is taken
  // back, the second shows that cards still work and only msg_1 has gone.
  agent.archives = [cut, { ...cut, taskId: 'msg_2', prompt: '别处的事', sessionId: 'session_2' }];
  const history = [
    { type: 'message' as const, role: 'user' as const, content: '早上好', timestamp: 1 },
    { type: 'message' as const, role: 'user' as const, content: PROMPT, timestamp: 2 },
    { type: 'process' as const, prompt: PROMPT, messageId: 'msg_1', steps: [], timestamp: 3 },
  ];
  const { page, send, started, box } = await openAgentPage({ data: { [CONVERSATION]: history } });
  await page.locator('.agent-offer', { hasText: PROMPT }).waitFor();
  await send('删掉旧照片');
  await started(1);
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe('删掉旧照片');
  // Going back to “早上好” takes away what came after it: the prompt of msg_1 and the task that was
  // just stopped.
  await page.locator('#agent-messages .user').first().focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: '对话回退到此处' }).press('Enter');
  await page.locator('.agent-offer', { hasText: '别处的事' }).waitFor();
  await send('继续');
  await started(2);
  expect(agent.requests[1]!.prompt).toBe('继续');
  // Neither the archived task nor the stopped one may lend its id to the new request.
  expect(['msg_1', ids()[0]]).not.toContain(ids()[1]);
});

test('in another folder the same prompt is another task', async () => {
  const { page, send, started, box, app } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // The folder picker of the main process is replaced and gives the folder of this test. Its last
  // part, “workbench”, is what the badge shows below.
  app.main.host.dialog.open = async () => import.meta.dirname;
  await page.click('#agent-workspace-badge');
  await page.click('#confirm-ok');
  await expect.poll(() => page.textContent('#agent-workspace-path')).toBe('workbench');
  // The prompt is still in the box, unchanged. Only the folder differs now, and that alone has to
  // make it a new task.
  await box.press('Enter');
  await started(2);
  expect(agent.requests[1]).toMatchObject({ workDir: import.meta.dirname, prompt: PROMPT });
  expect(agent.requests[1]!.resume).toBeUndefined();
  expect(ids()[1]).not.toBe(ids()[0]);
});

test('nothing of a conversation that was emptied or deleted is offered again', async () => {
  const other = 'session_other';
  const cut = (taskId: string, sessionId: string) => ({ ...ARCHIVE, taskId, prompt: `做 ${taskId}`, sessionId });
  agent.archives = [cut('msg_1', SESSION), cut('msg_2', other)];
  const agentSessions = {
    ...DATA.agentSessions,
    [other]: { ...DATA.agentSessions![SESSION]!, id: other, name: '别的' },
  };
  const { page, box, app } = await openAgentPage({ data: { agentSessions } });
  await page.locator('.agent-offer:has-text("做 msg_1")').waitFor();
  await box.fill('/clear ');
  await box.press('Enter');
  // Emptying the open conversation removes the card of msg_1, and the task of the other
  // conversation moves up. Deleting that conversation must then remove msg_2.
  await page.locator('.agent-offer:has-text("做 msg_2")').waitFor();
  await page.locator('#agent-session-list .agent-session:has-text("别的")').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '删除' }).click();
  await page.click('#confirm-ok');
  await app.told('会话已删除');
  // Both archives have to be gone from the agent itself, not just from the page, or a later start
  // could offer them again.
  expect([agent.archives, await page.locator('.agent-offer').count()]).toEqual([[], 0]);
});

test('a restored task that can’t begin waits in its own conversation, which keeps all that was said', async () => {
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', sessionId: SESSION }];
  const { aiConfig } = DATA;
  const history = [{ type: 'message' as const, role: 'user' as const, content: '早上好', timestamp: 1 }];
  const data = { aiConfig: { ...aiConfig!, baseUrl: '' }, [CONVERSATION]: history };
  const { page, send, started, messages } = await openAgentPage({ data });
  await page.locator('.agent-offer').getByText('恢复任务').click();
  await page.getByText('任务未完成').waitFor();
  // The restore has failed, yet the earlier message must still be there.
  expect(await messages()).toContainEqual('早上好');
  // Now a task could begin. The waiting one must still not go out in the new conversation, so the
  // first request has to be “你好” and msg_1 must not turn up.
  await page.evaluate((config) => window.Store!.save('aiConfig', config!), aiConfig);
  await page.click('#agent-toolbar-new-session');
  await expect.poll(messages).toEqual([]);
  await send('你好');
  await started(1);
  expect(agent.requests[0]).toMatchObject({ prompt: '你好' });
  expect(ids()).not.toContain('msg_1');
});

test('a restored task whose folder is gone says nothing of going on', async () => {
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', sessionId: SESSION }];
  agent.isWorkspaceThere = false;
  const { page, messages, started } = await openAgentPage();
  // A locator looks the button up anew at each use, so the same one serves for the second click.
  // That click also shows that the card outlasts a failed restore.
  const restore = page.locator('.agent-offer').getByText('恢复任务');
  await restore.click();
  await page.getByText('找不到工作区').waitFor();
  await page.keyboard.press('Escape');
  // The failed try leaves neither the prompt nor a note about going on. The second try then adds
  // exactly these two.
  expect(await messages()).toEqual([]);
  agent.isWorkspaceThere = true;
  await restore.click();
  await started(1);
  await expect.poll(messages).toEqual([PROMPT, expect.stringContaining('已从断点恢复')]);
});

test('the folder in which the user works stays when that of a restored task is gone', async () => {
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', workDir: '/projects/gone' }];
  agent.isWorkspaceThere = false;
  const { page, app } = await openAgentPage();
  await page.locator('.agent-offer').getByText('恢复任务').click();
  await app.told('/projects/gone」不在了');
  // The badge shows the last part of the path and the store keeps all of it. Both must still name
  // the folder that was open before the restore.
  expect(await page.textContent('#agent-workspace-path')).toBe('shop');
  expect(app.stored('agentCurrentWorkspace')).toBe('/projects/shop');
});

test('a restored task works in its own folder, also when the disk doesn’t take that as the chosen one', async () => {
  agent.archives = [{ ...ARCHIVE, taskId: 'msg_1', workDir: '/projects/photos' }];
  const { page, app, started } = await openAgentPage();
  // The request is awaited inside the callback, so the task has to start while the chosen folder
  // can't be stored. Its workDir must therefore come from the archive.
  await app.without('agentCurrentWorkspace', async () => {
    await page.locator('.agent-offer').getByText('恢复任务').click();
    await started(1);
  });
  expect(agent.requests[0]).toMatchObject({ workDir: '/projects/photos', resume: { taskId: 'msg_1' } });
});

test('answers that a reloaded page hears twice stand once', async () => {
  const { page, send, started, messages } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  await page.locator('#agent-stranded-prompt').waitFor();
  const first = { type: 'answer', message: '先说结论', turns: 1 } as const;
  const [last] = finish('都好了', 2);
  // The notice comes last and marks the end: once it is shown, the repeated answers before it have
  // been dealt with. The whole list is compared, so a doubled answer would make it too long.
  agent.play([first, first, last!, last!, { type: 'notice', message: '记好了' }]);
  const said = [PROMPT, '先说结论', '都好了', '记好了'].map((text) => expect.stringContaining(text));
  await expect.poll(messages).toEqual(said);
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
  const { page, messages, started, app } = await openAgentPage({ data });
  const restore = page.locator('.agent-offer').getByText('恢复任务');
  const file = join(app.userData, 'data', `agentChatHistory_${other}.json`);
  // The file is moved aside and a link to itself takes its place. Reading then fails with an
  // error, which differs from a missing file that could pass for an empty conversation.
  renameSync(file, `${file}.kept`);
  symlinkSync(file, file, 'junction'); // can't be followed
  // The reload makes the page read its data anew, so it can't go on with anything it held in
  // memory.
  await page.reload();
  await restore.click();
  await page.getByText('这个会话没能读出来').waitFor();
  expect(await messages()).toEqual(['早上好']);
  // With the file back in place, the same card must work. The failed try may not have used up the
  // task or written over its conversation.
  renameSync(`${file}.kept`, file);
  await restore.click();
  await started(1);
  expect(agent.requests[0]).toMatchObject({ prompt: PROMPT, sessionId: other, resume: { taskId: 'msg_1' } });
  expect(await messages()).toContain('下载太乱');
  // Who goes on with a conversation finds it again.
  await expect.poll(() => page.locator('.agent-session.active').textContent()).toContain('下载');
});

test('what is sent before the page knows what runs is a remark to it, not another task', async () => {
  const { page, send, started, box } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  let tell = (): void => {};
  // The executor runs at once, so tell is the real resolver before the reload. Until it is called,
  // the agent holds back what is running.
  agent.tells = new Promise((done) => {
    tell = done;
  });
  page.once('dialog', (dialog) => void dialog.accept());
  await page.reload();
  // The old message is already shown while the page doesn't yet know about the task. This is the
  // gap in which the next message is sent.
  await expect.poll(() => page.locator('#agent-messages .user').count()).toBe(1);
  await send('别忘了图片');
  // The text stays in the box until the page knows. Then it moves to the bar of the running task,
  // and the count of requests stays at one.
  expect(await box.inputValue()).toBe('别忘了图片');
  tell();
  await expect.poll(() => page.locator('#agent-interrupt-bar').textContent()).toContain('别忘了图片');
  expect(agent.requests).toHaveLength(1);
});

test('a stopped task is offered in its own conversation, and Enter goes on with it', async () => {
  const { page, send, started, box, app } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  // The box is emptied because a stopped prompt would be taken along into the new conversation, as
  // a later test shows.
  await box.fill('');
  await page.click('#agent-toolbar-new-session');
  await app.told('新会话已创建');
  const offer = page.locator('.agent-offer');
  expect(await offer.count()).toBe(0);
  await page.locator('.agent-session', { hasText: '会话 1' }).click();
  await expect.poll(() => offer.textContent()).toMatch(/发现未完成的任务.*前中断/);
  // Here the button only puts the prompt back into the box. The next Enter goes to whatever has
  // the focus, so it sends only if the box has received that too.
  await offer.getByText('恢复任务').press('Enter');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await page.keyboard.press('Enter');
  await started(2);
  expect(ids()[1]).toBe(ids()[0]);
});

test('a stopped prompt that is taken along into another conversation is a new task there', async () => {
  const { page, send, started, box } = await openAgentPage();
  await send(PROMPT);
  await started(1);
  agent.archives = [{ ...ARCHIVE, taskId: ids()[0]! }];
  await box.press('Escape');
  await expect.poll(() => box.inputValue()).toBe(PROMPT);
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => page.locator('.agent-session').count()).toBe(2);
  // The prompt came along into the new conversation and is sent unchanged. An archive with its id
  // exists, but the conversation is another one, so nothing is resumed.
  await box.press('Enter');
  await started(2);
  expect(ids()[1]).not.toBe(ids()[0]);
  expect(agent.requests[1]!.resume).toBeUndefined();
});

test('what is sent before the chosen conversation is there waits for it', async () => {
  const { page, box, started, messages } = await openAgentPage();
  await page.click('#agent-toolbar-new-session');
  await expect.poll(() => page.locator('.agent-session').count()).toBe(2);
  await box.fill('你好');
  // Both clicks happen in one script, so nothing that loads asynchronously can finish between
  // them. The message is sent while the chosen conversation is still on its way.
  await page.locator('.agent-session', { hasText: '会话 1' }).evaluate((session: HTMLElement) => {
    session.click();
    document.getElementById('agent-send-btn')!.click();
  });
  await started(1);
  // The request must name the chosen conversation, not the new one that was open at the click.
  expect(agent.requests[0]).toMatchObject({ sessionId: SESSION, history: [{ content: '你好' }] });
  expect(await messages()).toEqual(['你好']);
});

test('whoever goes back while a new conversation is still being opened is back', async () => {
  const { page, app } = await openAgentPage();
  await page.evaluate(() => {
    // The second click follows in the same script, before an asynchronous opening could end. The
    // new conversation must not take the page back when it is ready.
    document.getElementById('agent-toolbar-new-session')!.click();
    const sessions = [...document.querySelectorAll<HTMLElement>('.agent-session')];
    sessions.find(({ textContent }) => textContent?.includes('会话 1'))!.click();
  });
  await app.told('已切换到：会话 1');
  expect(await page.locator('.agent-session.active').textContent()).toContain('会话 1');
  await app.keeps('agentCurrentSession', SESSION);
});

test('what was cut off is offered, one after the other, and goes on without touching the box', async () => {
  const cut = (taskId: string, prompt: string) => ({ ...ARCHIVE, taskId, prompt, sessionId: 'session_gone' });
  agent.archives = [cut('msg_2', '新的'), cut('msg_1', '旧的')];
  const { page, box, started } = await openAgentPage({ data: { agentInputDraft: '写到一半' } });
  const offer = page.locator('.agent-offer');
  await expect.poll(() => offer.textContent()).toContain('新的');
  // The second click may land on the card that has moved up. It must not dismiss that one too, so
  // msg_2 alone is discarded.
  await offer.getByText('忽略').dblclick({ delay: 50 });
  await expect.poll(() => offer.textContent()).toContain('旧的');
  expect(agent.discarded).toEqual(['msg_2']);
  await offer.getByText('恢复任务').click();
  await started(1);
  expect(agent.requests[0]).toMatchObject({ startMessageId: 'msg_1', prompt: '旧的', resume: { taskId: 'msg_1' } });
  // The prompt goes straight from the archive into the request, and the half-written draft stays
  // in the box.
  expect(await box.inputValue()).toBe('写到一半');
});

test('whoever comes back after hours sees how long ago a conversation was used', async () => {
  const { page, app, send, started } = await openAgentPage({ fakeTimers: true, now: new Date() });
  await send(PROMPT);
  await started(1);
  const conversation = page.locator('.agent-session');
  await expect.poll(() => conversation.textContent()).toContain('刚刚');
  await app.go('memo');
  // The time passes while another view is open, so the label must be renewed on return. Three and
  // a half hours are shown as 3, since only full hours count.
  await page.clock.fastForward('03:30:00');
  await app.go('agent');
  await expect.poll(() => conversation.textContent()).toContain('3小时前');
});

test('entries of other versions keep no conversation from being read and gone on with', async () => {
  // Besides two sound messages there is one without content, an entry of an unknown type, a
  // process without steps and a meta of null. None of them may stop the reading.
  const entries = [
    { type: 'message', role: 'user', content: '在吗', timestamp: 1 },
    { type: 'message', role: 'user', timestamp: 2 },
    { type: 'note', timestamp: 3 },
    { type: 'process', timestamp: 4 },
    { type: 'message', role: 'assistant', content: '在', meta: null, timestamp: 5 },
  ];
  const { send, started, messages, app } = await openAgentPage({ data: { [CONVERSATION]: entries } });
  await expect.poll(messages).toEqual(['在吗', expect.anything(), '在\n']);
  await send('写周报');
  await started(1);
  // Sending writes the conversation again. The entry that the page can't show must still be in it
  // afterwards.
  expect(app.stored(CONVERSATION)).toContainEqual(expect.objectContaining({ type: 'note' }));
});
