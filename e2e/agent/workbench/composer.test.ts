/*
 * Drives the Agent's input box in a running app, with a recorded agent taking the requests and a
 * local model server answering when pictures are read. The tests form one chain over a single app,
 * so they must run in order: `started(1)` up to `started(4)` count requests since the start, and a
 * task, draft or picture that one test leaves behind is what the next one begins with. Each test
 * acts by keys, clicks or synthetic events, then polls the page or the recorded requests until the
 * outcome is there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { held, type ModelServer, startModelServer } from '../../../testing/servers/chat-model';
import { type App, startApp } from '../../harness/app';
import { RecordedAgent } from '../../harness/recorded-agent';
import { begin, turn } from '../../recordings/agent';

let app: App;
let server: ModelServer;
const agent = new RecordedAgent();
/**
 * Both presets need a key, and p2 has an empty one, which is why its entry in the model menu can't
 * be chosen.
 */
const preset = { provider: 'custom', model: 'gpt-4o', needsKey: true, createdAt: '', isSeed: false };
beforeAll(async () => {
  server = await startModelServer();
  const now = new Date().toISOString();
  app = await startApp({
    engine: agent.register,
    data: {
      agentCurrentWorkspace: '/projects/shop',
      agentCurrentSession: 'session_1',
      agentSessions: {
        session_1: {
          id: 'session_1',
          name: '会话 1',
          createdAt: now,
          lastActiveAt: now,
          messageCount: 0,
          permissions: {},
        },
      },
      aiConfig: { baseUrl: server.url, apiKey: 'k', model: 'test-model' },
      aiModelPresets: [
        { ...preset, id: 'p1', name: '快的', baseUrl: server.url, apiKey: 'k' },
        { ...preset, id: 'p2', name: '缺钥匙', baseUrl: server.url, apiKey: '' },
      ],
    },
  });
  await app.go('agent');
  await app.page.locator('#agent-input').waitFor();
});
afterAll(async () => {});

const box = () => app.page.locator('#agent-input');
/**
 * Counts over the whole file, not per test. It polls because a key press returns before the
 * request has reached the agent.
 */
const started = (count: number) => expect.poll(() => agent.requests.length).toBe(count);

/** Pictures of that many colours, on the clipboard. `sends`: Enter comes right behind them. */
const paste = (count: number, sends = false): Promise<void> =>
  box().evaluate(
    async (field, [amount, isSent]) => {
      const clipboardData = new DataTransfer();
      for (let at = 0; at < amount; at++) {
        // Widths run 20, 21, 22 and so on, so no two pictures of one paste have the same bytes.
        const canvas = new OffscreenCanvas(20 + at, 10);
        canvas.getContext('2d')!.fillRect(0, 0, 5, 5);
        clipboardData.items.add(new File([await canvas.convertToBlob()], `${at}.png`, { type: 'image/png' }));
      }
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
      const enter = { key: 'Enter', bubbles: true, cancelable: true };
      // Both presses follow the paste without an await between them, so the page can't have
      // finished any asynchronous reading of the files by then.
      if (isSent) for (let press = 0; press < 2; press++) field.dispatchEvent(new KeyboardEvent('keydown', enter));
    },
    [count, sends] as const,
  );
const pictures = () => app.page.locator('#agent-image-queue img').count();

test('an input method keeps its own keys', async () => {
  const { page } = app;
  // Compositions are set over the DevTools protocol, since Playwright's keyboard has no call for a
  // text that is still being composed.
  const method = await page.context().newCDPSession(page);
  await box().focus();
  await method.send('Input.imeSetComposition', { text: 'ni hao', selectionStart: 6, selectionEnd: 6 });
  // Key code 229 is what browsers report for a key the input method is handling. Enter must not
  // send here, nor Escape act on the page.
  for (const key of ['Enter', 'Escape'])
    await method.send('Input.dispatchKeyEvent', { type: 'keyDown', key, windowsVirtualKeyCode: 229 });
  await method.send('Input.insertText', { text: '你好' });
  expect(agent.requests).toHaveLength(0);
  await page.keyboard.press('Enter');
  await started(1);
  expect(agent.requests[0]!.prompt).toBe('你好');
  // The task gets events but no end: the next test needs it running, so that Escape has something
  // to stop.
  agent.play([...begin(), ...turn(3)]);
  await expect.poll(() => page.textContent('#agent-context-ring-pct')).toBe('15%');
});

test('Escape closes the menu on top, and stops the task only when none is open', async () => {
  const { page } = app;
  await box().focus();
  await page.keyboard.type('/co');
  const menu = page.locator('#agent-slash-menu');
  await expect.poll(() => menu.locator('b').allTextContents()).toEqual(['/cost', '/compact']);
  await page.keyboard.press('Escape');
  expect(await menu.isVisible()).toBe(false);
  await page.click('#agent-context-ring');
  await page.locator('#agent-context-ring-menu').waitFor();
  await page.keyboard.press('Escape');
  await app.heard();
  // Two Escapes so far, and each was used up by a menu: the first by the commands, the second by
  // the one under the ring.
  expect(agent.cancelled).toEqual([]);
  await box().fill('');
  await page.keyboard.type('/c');
  // Moves from the first match to the second. Enter then puts that command into the box with a
  // space behind it and sends nothing yet.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await box().inputValue()).toBe('/clear ');
  // An empty box has no command menu, so this Escape reaches the task. Its prompt, sent in the
  // first test, comes back into the box.
  await box().fill('');
  await page.keyboard.press('Escape');
  await expect.poll(() => agent.cancelled.length).toBe(1);
  await expect.poll(() => box().inputValue()).toBe('你好');
});

test('two Enters while pictures are being read send one task; what is typed meanwhile stays', async () => {
  const { page } = app;
  // The answer is held until `give`, so everything up to there happens while the pictures are
  // still being read.
  const seen = held({ text: ['一张发票'] });
  server.answer(seen.answer);
  // Two lots at once keep to the limit.
  await paste(3);
  // Six pictures arrive in two pastes and four stay. A limit checked for each paste alone would
  // let all six through.
  await paste(3);
  await expect.poll(pictures).toBe(4);
  await box().fill('记一下');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  // Puts the caret behind 记一下, so the box holds 记一下，再想想. Once the task goes out, the part that was
  // sent is taken away and ，再想想 remains.
  await page.keyboard.press('End');
  await page.keyboard.type('，再想想');
  await page.click('#agent-toolbar-new-session');
  await app.told('请等待完成后再创建新会话');
  seen.give();
  await started(2);
  // The pictures travel as text: the prompt is the draft, a blank line, a heading with their
  // number and what the model read. `images` is therefore empty.
  expect(agent.requests[1]).toMatchObject({ prompt: '记一下\n\n【附带 4 张图片识别结果】\n一张发票', images: [] });
  await expect.poll(() => box().inputValue()).toBe('，再想想');
  expect(await pictures()).toBe(0);
  agent.end({ result: '好了' });
  await expect.poll(() => page.textContent('#agent-send-btn')).toBe('发送');

  // Now the reading fails. No request goes out, so the count stays at 2, and the picture and the
  // draft stay for another try; the next test starts from both.
  server.answer({ status: 500, body: {} });
  await paste(1);
  await expect.poll(pictures).toBe(1);
  await box().fill('再看一张');
  await page.keyboard.press('Enter');
  await app.told('图片识别失败');
  expect([agent.requests.length, await pictures(), await box().inputValue()]).toEqual([2, 1, '再看一张']);
});

test('the reading of pictures can be stopped, and leaves everything in the box', async () => {
  const { page } = app;
  server.answer({ silent: true });
  const progress = page.locator('#agent-progress');
  // With no answer coming, the reading lasts until it is stopped, by Escape in the first round and
  // by the button in the second. The second round can start at all because the first left draft
  // and picture in place.
  for (const stop of [() => page.keyboard.press('Escape'), () => page.click('#agent-send-btn')]) {
    await box().click();
    await box().press('Enter');
    await expect.poll(() => progress.textContent()).toContain('正在识别图片…');
    await expect.poll(() => page.textContent('#agent-send-btn')).toBe('停止');
    await box().click();
    await stop();
    await expect.poll(() => page.textContent('#agent-send-btn')).toBe('发送');
    await expect.poll(() => progress.isVisible()).toBe(false);
  }
  await app.heard();
  expect([agent.requests.length, await pictures(), await box().inputValue()]).toEqual([2, 1, '再看一张']);
});

test('a conversation chooses its model', async () => {
  const { page } = app;
  await page.click('#agent-model-pill');
  const menu = page.locator('#agent-model-pill-menu');
  expect(await menu.getByText('缺钥匙').isEnabled()).toBe(false);
  await menu.getByText('快的').click();
  await expect.poll(() => page.textContent('#agent-model-pill-label')).toBe('快的');
  // What is known of one model's memory means nothing to another.
  expect(await page.textContent('#agent-context-ring-pct')).toBe('0%');
  // With this setting off, the picture isn't turned into text first but goes along in `images`,
  // one entry where the earlier request had none. It was pasted as PNG and arrives as JPEG.
  await page.evaluate(() => window.Store!.save('visionConfig', { enabled: false } as never));
  await box().press('Enter');
  await started(3);
  expect(agent.requests[2]).toMatchObject({ apiConfig: { model: 'gpt-4o' }, images: [{ mediaType: 'image/jpeg' }] });
  // Both commands are answered on the page while the third task still runs. Neither becomes a
  // request, or the next test would not find its own as the fourth.
  for (const [command, line] of [
    ['/model ', '当前模型: gpt-4o'],
    ['/status ', '模型: gpt-4o\n'],
  ] as const) {
    await box().fill(command);
    await box().press('Enter');
    await expect
      .poll(() => page.locator('#agent-messages .system').allTextContents())
      .toContainEqual(expect.stringContaining(line));
  }
});

test('a picture goes along with the Enter right behind it', async () => {
  // Ends the task left running by the model test; the picture below has to start one of its own.
  agent.end({ result: '好了' });
  await expect.poll(() => app.page.textContent('#agent-send-btn')).toBe('发送');
  await box().fill('看这张');
  await paste(1, true);
  await started(4);
  expect(agent.requests[3]).toMatchObject({ prompt: '看这张', images: [{ mediaType: 'image/jpeg' }] });
  await expect.poll(pictures).toBe(0);
  await app.heard();
  // Counted again after the queue is empty, because the second Enter could still have sent a fifth
  // request.
  expect(agent.requests).toHaveLength(4);
});
