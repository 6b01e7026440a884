/*
 * Runs the real agent against a scripted model and checks what is kept or dropped when a task is
 * stopped, the application quits, or a conversation is cleared, taken back or shortened. Each test
 * gets a fresh workspace and model server, and `open` puts the started application into the shared
 * `app`. A test may open it twice on the same user data, so the helpers look `app` up at each
 * call. Held answers let a test act while a request is still under way.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { held, type ModelServer, type Script, startModelServer } from '../../../testing/servers/chat-model';
import { type App, type AppOptions, startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';
import { CONVERSATION, DATA } from '../../harness/recorded-agent';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

let workDir: string;
let server: ModelServer;
let app: App;

beforeEach(async () => {
  // The temporary folder can lie behind a symbolic link, as on macOS, so the resolved path is used
  // throughout.
  workDir = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-keeps-')));
  server = await startModelServer();
});
afterEach(async () => {
  // The application goes first, while the server it talks to is still up.
  await app.remove();
  await server.close();
  await rm(workDir, { recursive: true });
});

/** The real agent on its page, with a scripted model behind it. */
async function open(options: AppOptions = {}): Promise<void> {
  const aiConfig = { baseUrl: server.url, apiKey: 'key', model: 'test-model' };
  // At this level the agent writes files without asking, which the tests that write files rely on.
  const data = { ...DATA, agentCurrentWorkspace: workDir, agentConfig: { autonomyLevel: 'auto' }, aiConfig };
  // Starting data is given only to a new profile. With `userData` from an earlier run, it would
  // get in the way of what that run had stored.
  app = await startApp({ ...(!options.userData && { data: data as AppOptions['data'] }), ...options });
  await app.go('agent');
  await app.page.locator('#agent-input').waitFor();
}

async function send(text: string): Promise<void> {
  await app.page.locator('#agent-input').fill(text);
  await app.page.locator('#agent-input').press('Enter');
}

const messages = () => app.page.locator('#agent-messages .ai-message').allTextContents();
/**
 * Any message on the page will do, also an older one. Waiting for a new answer therefore needs
 * words that haven't been shown yet.
 */
const says = (text: string) => expect.poll(messages).toContainEqual(expect.stringContaining(text));
/**
 * Reads 停止 while a task runs and 发送 once the agent is free.
 */
const button = () => app.page.locator('#agent-send-btn').textContent();

test('an answer is there while a sub-agent goes on, and stays whatever follows', async () => {
  const usage = { prompt_tokens: 10, completion_tokens: 5, total_tokens: 15 };
  const [first, second] = [held({ text: ['找到三处'], usage }), held({ text: ['没有了'], usage })];
  const research = [first.answer, second.answer];
  // Requests are told apart by the text they carry, and the first match wins. The order matters,
  // because a conversation sends its earlier messages along. The reply to 那就修吧 is 修好了 only if the
  // request still holds the first exchange, in which 能修 occurs; otherwise the model asks what to
  // fix.
  server.answer(({ body }) => {
    const sent = JSON.stringify(body.messages);
    if (sent.includes('只负责一个子任务')) return research.shift()!;
    if (sent.includes('那就修吧')) return { text: [sent.includes('能修') ? '修好了' : '修什么？'], usage };
    if (sent.includes('找到三处')) return { text: ['后来查到：一共三处'], usage };
    // A tool result as the last message means that the sub-agent has been started, so the main
    // agent can answer without its findings.
    if (body.messages.at(-1)!.role === 'tool') return { text: ['先说结论：能修'], usage };
    return { calls: [{ name: 'run_subagent', args: { mode: 'single', prompt: '数一数', wait: false } }], usage };
  });
  await open();
  await send('能修吗');
  await says('先说结论');
  await expect.poll(button).toBe('停止');
  // Whoever answers it doesn't wait for the sub-agent.
  await send('那就修吧');
  await says('修好了');
  first.give();
  await says('一共三处');
  await says('先说结论');
  await expect.poll(button).toBe('发送');
  // Sub-agents cost as well.
  await expect.poll(() => app.stored('agentCostStats')).toMatchObject({ totalTokens: 15 * server.requests.length });

  await send('/clear ');
  await expect.poll(messages).toEqual([]);
  await send('还有吗');
  await says('先说结论');
  // The answer is complete by now, so Escape has only the sub-agent in the background left to
  // stop. Its request is still open, since `second` hasn't been given.
  await app.page.locator('#agent-input').press('Escape');
  await says('后台的子任务已经停下');
  expect(await app.page.inputValue('#agent-input')).toBe('');
  await app.page.reload();
  // The page has lost its memory with the reload, so the answer must come from what was stored.
  await says('先说结论');
  // Lets the request that is still open end before the server is closed.
  second.give();
});

const PLANS = '我下个月要搬去杭州，新家离公司很近，想在阳台上种满绣球花，还打算每天早上沿着运河跑半小时再去上班。';

test('what was said right before quitting is in the diary of its day after the next start', async () => {
  server.answer({ text: ['记下了，祝你搬家顺利'] });
  server.remember({ silent: true });
  await open();
  await send(PLANS);
  await says('搬家顺利');
  const { userData } = app;
  await app.quit();
  // The summary is offered only from here on, so the diary line has to be made after the second
  // start, from what the first run left behind.
  server.remember({ text: ['- 用户要搬去杭州'] });
  await open({ userData });
  const diary = (): string => {
    const folder = join(userData, 'memory/daily');
    // The folder may not exist yet; the diary then counts as empty and the poll goes on.
    const days = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.md')) : [];
    return days.map((name) => readFileSync(join(folder, name), 'utf8')).join('');
  };
  await expect.poll(diary).toContain('搬去杭州');
  // Once the diary has been written, nothing may be left waiting to be told.
  await expect.poll(() => readdirSync(join(userData, 'memory/untold'))).toEqual([]);
});

test('of a conversation that is emptied right behind its answer, neither diary nor journal nor log keeps a word', async () => {
  server.answer({ text: ['记下了，祝你搬家顺利'] });
  const diary = held({ text: ['- 用户要搬去杭州'] });
  server.remember(diary.answer);
  await open();
  await send(PLANS);
  await says('搬家顺利');
  // The diary request has to be on its way before the conversation is cleared. Otherwise there
  // would be no late answer to drop.
  await expect.poll(() => server.memoryRequests.length).toBe(1);
  await send('/clear ');
  await app.told('会话已清空');
  // The summary arrives after its conversation is gone, so it must not be written down.
  diary.give();
  server.remember({ text: ['- 用户周末想带孩子出去玩'] });
  await send(
    '帮我想想周末带孩子去哪里玩比较好，他喜欢恐龙和火车，最好离家不要太远，下雨天也能去，中午还能找到吃饭的地方。',
  );
  const textIn = (folder: string): string => {
    const path = join(app.userData, folder);
    // Reads each entry as a file, so the folders given to it must not contain folders.
    return readdirSync(path)
      .map((name) => readFileSync(join(path, name), 'utf8'))
      .join('');
  };
  // This entry proves that the diary still works. Without it, the check for 杭州 could pass just
  // because nothing had been written.
  await expect.poll(() => textIn('memory/daily')).toContain('带孩子');
  expect(['memory/daily', 'agent-sessions', 'logs'].map(textIn).join('')).not.toContain('杭州');
});

test('whoever turns to a careful level is asked by the task that runs already', async () => {
  const call = held({ calls: [{ name: 'file_write', args: { file_path: 'a.txt', content: 'x' } }] });
  server.answer(call.answer, { text: ['好的'] });
  await open();
  await send('写一个文件');
  // The task is now under way at the level 'auto', and its first answer is held back. The level is
  // changed before the tool call arrives, so the call has to be judged by the new one.
  await expect.poll(() => server.requests.length).toBe(1);
  await app.page.evaluate(() => window.Store!.save('agentConfig', { autonomyLevel: 'cautious' }));
  call.give();
  await app.page.locator('.agent-confirm').getByText('取消', { exact: true }).click();
  await says('好的');
  expect(existsSync(join(workDir, 'a.txt'))).toBe(false);
});

test('files are taken back right after the reply; what can’t come back is said before anything is cut', async () => {
  // The file is named after the message, so 一 writes 一.txt. Once the tool's result is the last
  // message, the model ends the task.
  server.answer(({ body }) => {
    const { role, content } = body.messages.at(-1)!;
    if (role === 'tool') return { text: ['写好了'] };
    return { calls: [{ name: 'file_write', args: { file_path: `${content}.txt`, content: '新的' } }] };
  });
  server.remember({ silent: true });
  await open();
  await send('一');
  await says('写好了');
  const takeBack = async (): Promise<void> => {
    // Going back to the first message of the user undoes the whole conversation. That is why 二 is
    // the first one when this is called again.
    await app.page.locator('#agent-messages .user').first().click({ button: 'right' });
    await app.page.getByRole('menuitem', { name: '对话和代码回退到此处' }).click();
  };
  await takeBack();
  await app.told('已恢复 1 个文件');
  expect(readdirSync(workDir)).not.toContain('一.txt');

  await send('二');
  await says('写好了');
  // A month later.
  const { userData } = app;
  await app.quit();
  // 31 days of 86,400,000 milliseconds each.
  const now = new Date(Date.now() + 31 * 86_400_000);
  // The application was used all the while: the date is no leap.
  writeFileSync(join(userData, 'data/trashClock.json'), JSON.stringify({ usedAt: now.getTime(), keptUntil: 0 }));
  await open({ userData, now });
  await takeBack();
  await app.page.locator('#confirm-message', { hasText: '改过的文件恢复不了' }).waitFor();
  // Compared after cancelling: the warning has to come while the stored conversation is still
  // whole.
  const before = app.stored(CONVERSATION);
  await app.page.click('#confirm-cancel');
  expect(app.stored(CONVERSATION)).toEqual(before);
});

/** One red pixel; the page makes a JPEG of it. */
const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

const paste = () =>
  app.page.evaluate((data) => {
    // atob gives one character per byte, and their codes rebuild the PNG. The event is made inside
    // the page, where DataTransfer exists.
    const bytes = Uint8Array.from(atob(data), (sign) => sign.charCodeAt(0));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([bytes], 'a.png', { type: 'image/png' }));
    const box = document.getElementById('agent-input')!;
    box.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  }, PIXEL);
const waiting = () => app.page.locator('#agent-image-queue img').count();
/**
 * One number per request, 0 for a request without pictures.
 */
const pictureCounts = () =>
  server.requests.map(({ body }) => JSON.stringify(body.messages).match(/"image_url":/g)?.length ?? 0);

test('a picture belongs to what is said later, after a stop and after a restart; a model that can’t see does without', async () => {
  const stopped = held({ text: ['迟了'] });
  server.answer(stopped.answer, { text: ['一只猫'] }, { text: ['红色'] });
  await open();
  // With the separate vision model off, pictures go to the chat model itself.
  await app.page.evaluate(() => window.Store!.save('visionConfig', { enabled: false } as never));
  await paste();
  await expect.poll(waiting).toBe(1);
  await send('这是什么');
  await expect.poll(() => server.requests.length).toBe(1);
  await app.page.locator('#agent-input').press('Escape');
  // Stopping puts the picture back into the queue, so the next message takes it along without
  // another paste.
  await expect.poll(waiting).toBe(1);
  await send('图里是什么动物');
  await says('一只猫');
  expect(await waiting()).toBe(0);
  const { userData } = app;
  await expect.poll(button).toBe('发送');
  await app.quit();
  await open({ userData });
  // One with the message that was stopped and one with the message that took the picture over.
  await expect.poll(() => app.page.locator('#agent-messages .agent-pictures img').count()).toBe(2);
  await send('左下角是什么颜色');
  await says('红色');
  // The third request came after the restart and had no new picture, so it must have carried one
  // from the stored conversation.
  expect(pictureCounts().map((count) => count > 0)).toEqual([true, true, true]);

  // Any request with a picture is now refused. The answer can appear only if the agent tries again
  // without the pictures.
  server.answer(({ body }) =>
    JSON.stringify(body.messages).includes('"image_url":')
      ? { status: 400, body: { error: { message: 'unknown variant image_url, expected text' } } }
      : { text: ['我看不了图'] },
  );
  await send('右上角呢');
  await says('我看不了图');
  stopped.give();
});

test('for a model that can’t see, the one that can looks again at what is asked', async () => {
  // Both models share one server and are told apart by name. The chat model says 红色 only if the
  // words of `eyes` about the red dot have reached it.
  server.answer(({ body }) => {
    const sent = JSON.stringify(body.messages);
    if (body.model !== 'eyes') return { text: [sent.includes('左下角有个红点') ? '红色' : '是猫'] };
    return { text: [sent.includes('左下角') ? '左下角有个红点' : sent.includes('谢谢') ? '无关' : '一只猫'] };
  });
  await open();
  const eyes = { enabled: true, baseUrl: server.url, apiKey: 'key', model: 'eyes' };
  await app.page.evaluate((config) => window.Store!.save('visionConfig', config as never), eyes);
  await paste();
  await expect.poll(waiting).toBe(1);
  await send('这是什么');
  await says('是猫');
  await expect.poll(button).toBe('发送');
  await send('左下角是什么颜色');
  await says('红色');
  await expect.poll(button).toBe('发送');
  for (const text of ['谢谢', '早点睡']) {
    await send(text);
    // The button still reads 发送 just after sending, so the message has to be on the page before
    // the button says anything about this round.
    await expect.poll(messages).toContainEqual(text);
    await expect.poll(button).toBe('发送');
  }
  // Once they speak of something else, nobody looks any more.
  expect(server.requests.filter(({ body }) => body.model === 'eyes')).toHaveLength(3);
});

test('a task that waited when the application ended begins at the next start, with its picture', async () => {
  const running = held({ text: ['好了'] });
  server.answer(running.answer);
  await open();
  await app.page.evaluate(() => window.Store!.save('visionConfig', { enabled: false } as never));
  await send('第一件');
  await expect.poll(() => server.requests.length).toBe(1);
  for (const text of ['第二件', '第三件']) {
    await paste();
    // The queue has to fill and empty again in each round, or a picture could end up with the
    // wrong task.
    await expect.poll(waiting).toBe(1);
    await send(text);
    await expect.poll(waiting).toBe(0);
  }
  await app.page.locator('#agent-task-queue-bar', { hasText: '第三件 · 图×1' }).waitFor();
  const { userData } = app;
  await app.quit();
  // Emptied in place, so that index 0 below is the first request after the restart.
  server.requests.length = 0;
  server.answer({ text: ['第三件好了'] });
  await open({ userData });
  await says('第三件好了');
  expect(JSON.stringify(server.requests[0]!.body)).toContain('第三件');
  // With that of the second one, which was cut off.
  expect(pictureCounts()[0]).toBe(2);
  await expect.poll(() => app.page.locator('.agent-offer').textContent()).toContain('恢复任务');
  running.give();
});

test('a log that no model could read as a whole comes back with a way on, and the next message goes out', async () => {
  const error = { message: "This model's maximum context length is 32768 tokens" };
  // Makes a script that refuses a request of more than 80,000 characters with the error above and
  // answers a shorter one with `text`.
  const answer =
    (text: string): Script =>
    ({ body }) =>
      JSON.stringify(body).length > 80_000 ? { status: 400, body: { error } } : { text: [text] };
  server.answer(answer('看完了'));
  await open();
  // 5000 lines of up to 27 characters make over 130,000, well beyond what the script accepts.
  const lines = Array.from({ length: 5000 }, (_, line) => `12:00:01 ERROR 服务 ${line} 连接失败`);
  const box = app.page.locator('#agent-input');
  // So many lines would be typed one by one.
  await box.evaluate(
    (element: HTMLTextAreaElement, text) => {
      element.value = text;
      // Setting the value from code raises no event, so the page has to be told of the input.
      element.dispatchEvent(new Event('input', { bubbles: true }));
    },
    `看看日志\n${lines.join('\n')}`,
  );
  await box.press('Enter');
  await says('存成文件放进工作区');
  await expect.poll(button).toBe('发送');
  server.answer(answer('不客气'));
  // This goes through only if the whole log isn't sent along again, since the limit still holds.
  await send('谢谢');
  await says('不客气');
});

test('a shortened conversation keeps what the user wanted, and stays whole on the page', async () => {
  // Five characters 200 times, so each task is over 1000 characters long.
  const long = '，其余照旧'.repeat(200);
  server.answer({ text: ['好的，记下了'] });
  await open();
  for (const task of ['标题都用蓝色', '按钮放右边', '三', '四']) {
    await send(task + long);
    // Before the request is out, the button still reads 发送 from the round before. Without this
    // wait the loop could run ahead of the agent.
    await expect.poll(() => server.requests.length).toBeGreaterThan(0);
    await expect.poll(button).toBe('发送');
    server.requests.length = 0;
  }
  const before = (await messages()).length;
  // A failed attempt comes first: the conversation must stay as it was, and shortening must work
  // afterwards.
  server.answer({ status: 500, body: { error: { message: 'Internal error' } } });
  await send('/compact ');
  await says('对话保持原样：供应商那边出了问题');
  const summary = held({ text: ['- 标题用蓝色，按钮放右边'] });
  server.answer(summary.answer, { text: ['接着做'] });
  // Cleared so that the count of 1 below means the request for the summary, which is then held
  // while the next message is sent.
  server.requests.length = 0;
  await send('/compact ');
  await expect.poll(() => server.requests.length).toBe(1);
  // What is sent meanwhile follows by itself.
  await send('接下来呢');
  await says('> /compact');
  summary.give();
  await says('已整理成摘要');
  // The page must gain messages and lose none, though the model gets a shorter conversation.
  expect((await messages()).length).toBeGreaterThan(before);
  await says('标题都用蓝色');
  await says('接着做');
  // The last request shows what the model still gets. 标题用蓝色 is the summary's wording and 标题都用蓝色
  // the user's own, so the one character tells them apart. The latest task, 四, is kept word for
  // word.
  const sent = JSON.stringify(server.requests.at(-1)!.body.messages);
  expect(sent).toContain('标题用蓝色，按钮放右边');
  expect(sent).not.toContain('标题都用蓝色');
  expect(sent).toContain('四，其余照旧');
});
