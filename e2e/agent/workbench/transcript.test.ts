/*
 * Compares what the conversation shows with what the agent reports, event by event. Tests play
 * recorded events for one or two tasks through the scripted agent and read cards, progress line,
 * status panel, command answers and replies from the page. One of them keeps its own small account
 * of each task from the same events and checks the page against it after each step. Others look at
 * scrolling, long conversations, plans, commands and taking messages back. The helpers at the top
 * open a page with a given history and start tasks, returning the id that later events are
 * addressed to.
 */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { toolLabel } from '../../../src/agent/tools/shared/tool-card';
import type { AgentProgressEvent } from '../../../src/shell/bridge/shared/types';
import type { AgentHistoryEntry } from '../../../src/shell/store/shared/records';
import type { AppOptions } from '../../harness/app';
import { CONVERSATION } from '../../harness/recorded-agent';
import { agent, openAgentPage } from '../../harness/recorded-page';
import { begin, call, finish, HELPERS_WITH_QUESTION, longWork, PLAN_AND_EDITS, turn } from '../../recordings/agent';

async function open(history: readonly AgentHistoryEntry[] = [], options: AppOptions = {}) {
  const opened = await openAgentPage({ ...options, data: { [CONVERSATION]: history } });
  const { page, box } = opened;
  const start = async (text: string): Promise<string> => {
    // Taken before anything is sent, so the wait below ends with this task's own request and the
    // id returned is its own.
    const count = agent.requests.length + 1;
    // While a task runs, words alone would be a remark.
    if (agent.taskIds.length > 0) await page.evaluate(() => window.AgentScope!.addAgentQuote!('引用的话'));
    await box.fill(text);
    await box.press('Enter');
    await expect.poll(() => agent.requests.length).toBe(count);
    return agent.requests.at(-1)!.startMessageId!;
  };
  // Reads what is there at this moment without waiting, so callers poll where the page may still
  // be changing.
  const texts = (selector: string) =>
    page.locator(`#agent-messages ${selector}`).evaluateAll((all) => all.map((one) => one.textContent!.trim()));
  return { ...opened, start, texts };
}

const said = (role: 'user' | 'assistant', content: string, timestamp: number): AgentHistoryEntry => ({
  type: 'message',
  role,
  content,
  timestamp,
});
/**
 * Even numbers are the user's, odd ones the assistant's. Timestamps rise by one from 1000, so no
 * two messages share one.
 */
const longTalk = (count: number): AgentHistoryEntry[] =>
  Array.from({ length: count }, (_, index) =>
    said(index % 2 ? 'assistant' : 'user', `第 ${index} 句。`.repeat(12), 1000 + index),
  );

/** Where a message stands, in px from the top of the list. */
const placeOf = (page: Page, id: number): Promise<number> =>
  page
    .locator(`#agent-messages [data-id="${id}"]`)
    .evaluate((message) => Math.round(message.getBoundingClientRect().top));

test('two tasks and their helpers think, work and end each in cards of its own', async () => {
  const { start, texts, page } = await open();
  const first = await start('第一件');
  // Third turn of twenty, which the line later shows as 第 3/20 步. The three characters of thought
  // become 3 字 in the settled card.
  agent.play([...begin(), ...turn(3, 20), { type: 'reasoning_delta', content: '甲在想' }], first);
  // Start and result are kept apart: the start is played now, which also ends the thinking, and
  // the result after the second task's cards.
  const [call1, result1] = call('bash', { command: 'sleep 9' }, { output: '甲好了' });
  agent.play([call1!], first);
  await expect.poll(() => texts('.agent-thinking-settled')).toEqual(['✓ 已思考 1s · 3 字']);

  const second = await start('第二件');
  agent.play(HELPERS_WITH_QUESTION, second);
  // Whoever asks has thought.
  await expect.poll(() => texts('.agent-thinking-settled')).toEqual(Array(2).fill('✓任务B 已思考 1s · 7 字'));
  await expect.poll(() => texts('.agent-inline-text')).toEqual(['第 1/200 步 · Lorwen想问你：更看重速度还是生态？']);
  expect(await texts('.agent-line')).toEqual(['💬 Lorwen有个问题要问你（见下方提问卡）']);
  // Badges appear now that two tasks run: one card belongs to the first and two to the second.
  expect(await texts('.agent-tool-summary .agent-badge')).toEqual(['任务A', '任务B', '任务B']);

  // Its result comes after the cards of others, and a second time.
  agent.play([result1!, result1!, ...call('file_read', {}, 'x').slice(1)], first);
  // The line follows whoever reported last, here the first task again. The result of file_read was
  // played without its start.
  await expect.poll(() => texts('.agent-inline-text')).toEqual(['第 3/20 步 · 读取文件完成']);
  const [card] = await page.locator('.agent-tool-details').all();
  await card!.locator('summary').click();
  // The result arrived twice but is shown once, in the card of its own call and next to its
  // command.
  expect(await card!.locator('pre').allTextContents()).toEqual(['sleep 9', '甲好了']);

  agent.play(finish('第一件好了'), first);
  agent.end({}, agent.requests[0]);
  await expect.poll(() => texts('.assistant')).toContainEqual(expect.stringContaining('第一件好了'));
  // Finished work is put away when the list stands at its end; further up it stays, as the test
  // about reading there shows.
  await page.locator('#agent-messages').press('End');
  // The reply takes its own cards with it, and the line goes on with the other task.
  await expect.poll(() => texts('.agent-tool-summary b')).toEqual(['分派子任务', '网络搜索']);
  await expect.poll(() => texts('.agent-inline-text')).toEqual(['第 1/200 步 · Lorwen想问你：更看重速度还是生态？']);
  // With one task left there is nothing to tell apart, so the badges are emptied.
  expect(await texts('.agent-badge:not(:empty)')).toEqual([]);

  agent.end({ success: false, error: '模型服务没有响应\n细节' }, agent.requests[1]);
  // The failure of the task closes its call that was still open, and this card says so.
  await expect.poll(() => texts('.agent-tool-note')).toEqual(['已取消']);
  expect(await texts('.agent-thinking-live-body')).toEqual([]);
  await expect.poll(() => page.locator('#agent-progress').isVisible()).toBe(false);
  await page.getByRole('button', { name: '重试' }).click();
  await expect.poll(() => agent.requests.length).toBe(3);
  // The retry sends the quote again along with the words. It counts as a new task, with another
  // id.
  expect(agent.requests[2]).toMatchObject({ prompt: '> 引用的话\n\n第二件' });
  expect(agent.requests[2]!.startMessageId).not.toBe(second);
});

/** What is known of a task from its events alone. */
interface Told {
  id: string;
  badge: string;
  /**
   * Counts results, so a result without a known start is counted, too.
   */
  done: number;
  failed: number;
  /**
   * Zero until the first turn begins. The panel then shows no turn at all.
   */
  turn: number;
  /**
   * The latest running total from the agent, not a sum made here.
   */
  tokens: number;
  /**
   * Worded as the panel words it: 空闲, then 运行中, then 完成.
   */
  status: string;
  /** Names of calls by their id. */
  open: Map<string, string>;
}

/**
 * Applies one event to the account, independent of the page. It must be called once for each event
 * played, in the same order, or the account and the page drift apart.
 */
function tell(task: Told, event: AgentProgressEvent): void {
  if (event.type === 'start') task.status = '运行中';
  if (event.type === 'turn_start') task.turn = event.turns;
  if (event.type === 'token_usage') task.tokens = event.cumulativeTotal!;
  if (event.type === 'complete') task.status = '完成';
  // A plan is shown as it stands.
  if (event.type === 'tool_start' && event.toolName !== 'todo_write')
    task.open.set(event.toolCallId, toolLabel(event.toolName));
  if (event.type !== 'tool_complete' && event.type !== 'tool_error') return;
  task.open.delete(event.toolCallId);
  if (event.type === 'tool_complete') task.done++;
  else task.failed++;
}

const REPLY_CARD = '✓ 任务完成 1 个文件已更改 +1 -1';

test('stopped at any event, cards, line, panel, reports and replies tell the truth about two tasks', async () => {
  const { start, page, texts, box, app } = await open();
  // The entries are awaited from left to right, so the first task has started before the second is
  // sent. That order gives them the letters A and B.
  const ids = [await start('第一件'), await start('第二件')];
  const told = ids.map((id, index): Told => {
    return { id, badge: `任务${'AB'[index]}`, done: 0, failed: 0, turn: 0, tokens: 0, status: '空闲', open: new Map() };
  });
  await page.click('#agent-toolbar-trigger');
  await page.locator('#agent-toolbar-dropdown').getByText('状态', { exact: true }).click();
  /** A command's answer stands there at once. */
  const ask = (command: string): Promise<string> =>
    box.evaluate((field: HTMLTextAreaElement, text) => {
      // Value, key and reading happen in one call inside the page, so the answer has to be there
      // before the key event returns. The commands end with a blank to keep their menu closed.
      field.value = text;
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
      return [...document.querySelectorAll('#agent-messages > .system')].at(-1)!.textContent!;
    }, command);
  // Tasks that still count as running. The last one stays in even when complete, so check has a
  // task to look at to the end.
  let running = told;
  // Changed once below, when the user allows commands for the session; check reads the current
  // value.
  let granted = '无';
  // A badge is expected only while two tasks run.
  const badgeOf = ({ badge }: Told) => (running.length > 1 ? badge : '');

  // Compares calls, panel, both reports and replies with the account. It reads the variables above
  // at the time of the call, so they must be updated first.
  const check = async (): Promise<void> => {
    const calls = running.flatMap((task) => [...task.open.values()].map((name) => `${badgeOf(task)}${name}`));
    const shownCalls = () =>
      page
        .locator('.agent-tool-details:has(.agent-tool-running-dot)')
        .evaluateAll((all) =>
          all.map((card) => ['.agent-badge', 'b'].map((part) => card.querySelector(part)!.textContent)),
        );
    // Both sides are sorted, since the order of cards is not what is checked here.
    await expect.poll(async () => (await shownCalls()).map((parts) => parts.join('')).sort()).toEqual(calls.sort());
    const panel = () => page.locator('#agent-status-panel section:has(dl)').allTextContents();
    for (const { done, failed, status, turn } of running) {
      // [^]* spans anything, line breaks included. The part about the turn is left out while no
      // turn has begun.
      const line = new RegExp(
        `当前状态${status}[^]*（成功 ${done} / 失败 ${failed}）${turn ? `[^]*当前轮次${turn}/200` : ''}`,
      );
      await expect.poll(panel).toContainEqual(expect.stringMatching(line));
    }
    // The command reports on the running task that started last. At turn 3, for example, 197 of
    // 200 remain.
    const { turn, tokens } = running.at(-1)!;
    const report = await ask('/cost ');
    expect(report).toContain(tokens > 0 ? `累计消耗: ~${tokens} tokens` : '累计消耗: 暂无数据');
    expect(report).toContain(`剩余轮次: ${200 - turn}/200`);
    expect(await ask('/permissions ')).toContain(`本次会话已授权: ${granted}\n`);
    // One card for each completed task; both play the same recording, so the cards read alike.
    const replies = told.filter(({ status }) => status === '完成').map(() => REPLY_CARD);
    await expect.poll(() => texts('.agent-done')).toEqual(replies);
  };

  // The second is five events ahead of the first.
  for (let at = 0; at < PLAN_AND_EDITS.length + 5; at++)
    for (const [index, task] of told.entries()) {
      // In step 5 the first task gets event 0 and the second event 5. An index below zero or past
      // the end gives undefined and is skipped, so the longer loop brings both to their last
      // event.
      const event = PLAN_AND_EDITS[at - (index === 0 ? 5 : 0)];
      if (!event) continue;
      agent.play([event], task.id);
      await app.heard();
      tell(task, event);
      // Leaves the list when complete, unless it is the last one. From then on the other task
      // loses its badge.
      if (event.type === 'complete' && running.length > 1) running = running.filter((other) => other !== task);
      await check();
      // After events of these kinds the line must speak of the task they came from, with its badge
      // if two run.
      if (/^(tool_|turn_)/.test(event.type)) {
        const line = () => texts('#agent-progress > :is(.agent-badge, .agent-inline-text)');
        const badge = running.length > 1 ? [task.badge] : [];
        await expect.poll(line).toEqual([...badge, expect.stringContaining(`第 ${task.turn}/200 步`)]);
      }
      if (event.type === 'stats') {
        agent.end({}, agent.requests[index]);
        await expect.poll(() => texts('.agent-badge:not(:empty)')).toEqual([]);
        await check();
      }
      // Happens once, in the second task's third turn. Allowing it for the session changes what
      // /permissions answers from then on.
      if (index === 1 && event.type === 'turn_start' && event.turns === 3) {
        const request = { confirmId: 'c', toolName: 'bash', args: { command: 'node total.test.mjs' }, reason: '' };
        agent.play([{ type: 'confirm_request', ...request, category: 'exec', riskLevel: 'medium' }], task.id);
        await page.getByText('本次会话均允许执行').click();
        await app.heard();
        granted = '执行';
        await check();
      }
    }
  expect(await texts('.agent-tool-details')).toEqual([]);
});

test('whoever reads further up keeps their line in place, whatever comes in', async () => {
  const { start, page, texts, app } = await open(longTalk(60));
  await start('看看');
  const list = page.locator('#agent-messages');
  await list.hover();
  // Leaves the end of the list, which the button leading to the newest message confirms.
  await page.mouse.wheel(0, -900);
  await page.locator('#agent-to-newest').waitFor();
  // Picks the first message whose top edge lies below that of the list, so its start is in view
  // and its position can be followed.
  const read = await list.evaluate((element) => {
    const { top } = element.getBoundingClientRect();
    const messages = [...element.querySelectorAll<HTMLElement>('[data-id]')];
    return Number(messages.find((message) => message.getBoundingClientRect().top > top)!.dataset.id);
  });
  const place = await placeOf(page, read);
  // Collects each position seen. A jump of even one rounded pixel adds a second entry, also if the
  // message returns to its place later.
  const places = new Set<number>();
  // Sixty more pieces of work are pushed in before the last two events, so the list grows a lot
  // before the reply comes.
  for (const event of [...PLAN_AND_EDITS.slice(0, -2), ...longWork(60), ...PLAN_AND_EDITS.slice(-2)]) {
    agent.play([event]);
    await app.heard();
    places.add(await placeOf(page, read));
  }
  agent.end();
  await expect.poll(() => texts('.assistant')).toContainEqual(expect.stringContaining('改好了'));
  places.add(await placeOf(page, read));
  expect([...places]).toEqual([place]);
  // Back at the end, the work is put away.
  await page.locator('#agent-to-newest').click();
  await expect.poll(() => page.locator('.agent-tool-details').count()).toBe(0);
});

test('a long conversation opens at its end and comes in whole; what was folded comes back', async () => {
  const { page, texts, start } = await open(longTalk(130));
  const more = page.locator('#agent-load-more');
  // Of 130 messages the last 30 are there at first, which leaves 100 to load.
  await expect.poll(() => more.textContent()).toBe('加载更早的 100 条消息');
  await more.click();
  await expect.poll(() => page.locator('#agent-messages .ai-message').count()).toBe(130);
  expect((await texts('.ai-message'))[0]).toContain('第 0 句');
  expect(await more.isVisible()).toBe(false);
  await start('再问一句');
  // The new question makes 131. With 51 folded away again, 80 remain in view.
  await expect.poll(() => more.textContent()).toBe('加载更早的 51 条消息');
  await more.click();
  // Counts visible messages, unlike the count above, because folded ones may still be in the
  // document.
  expect(await page.locator('#agent-messages .ai-message:visible').count()).toBe(131);
});

const REPLY = `好了 ✅，见 docs/a.md。

\`\`\`js
check('✓');


done();
\`\`\`

=== 任务完成 ===
做了什么：改了两行`;

test('a reply keeps its code, opens its files and sums up; an item of a plan goes into the user’s list once', async () => {
  const { page, texts, start, app } = await open();
  await start('改');
  // This part of the recording brings the plan with its three items.
  agent.play([...begin(), ...PLAN_AND_EDITS.slice(8, 12)]);
  const plan = page.locator('.agent-todo-details');
  await plan.getByRole('button', { name: '转备忘', exact: true }).first().click();
  await expect.poll(() => texts('.agent-todo-transfer')).toEqual(['已转入', '转备忘', '转备忘']);
  // The first item was transferred singly before. Taking over all must add the other two and not
  // repeat it.
  await plan.getByRole('button', { name: /全部/ }).click();
  await expect.poll(() => texts('.agent-todo-actions > button')).toEqual(['已全部转入备忘']);
  const tasks = app.stored('tasks') as { text: string; source: string }[];
  expect(tasks.map(({ text, source }) => [text, source])).toEqual(
    ['找出错误', '改正', '再测一遍'].map((text) => [text, 'agent-plan']),
  );

  // Nothing was deleted, so the card shows +2 and no minus part.
  agent.play(finish(REPLY, 1, { count: 1, added: 2, deleted: 0, files: [] }));
  agent.end();
  await expect.poll(() => texts('.agent-done > summary')).toEqual(['✓ 任务完成 1 个文件已更改 +2']);
  // The summary has moved into its card, and the sentence before it stays as it is, emoji
  // included.
  expect(await texts('.assistant > .prose > p')).toEqual(['好了 ✅，见 docs/a.md。']);
  // The check mark and both blank lines inside the code must survive whatever is done to the text
  // around it.
  expect(await texts('.assistant pre')).toEqual(["check('✓');\n\n\ndone();"]);
  await page.locator('.agent-file-link').click();
  await app.told('无法打开 docs/a.md');

  await start('用一个表情回答');
  // A reply that is just an emoji must not end up empty.
  agent.end({ result: '👍' });
  await expect.poll(async () => (await texts('.assistant > .prose')).at(-1)).toBe('👍');

  await start('部署');
  // The question behind the summary concerns the user and has to stay visible, outside the folded
  // card.
  agent.end({ result: '好了。\n\n=== 任务完成 ===\n做了什么：部署\n\n要通知大家吗？' });
  await page.getByText('要通知大家吗？').waitFor();
});

test('a service that doesn’t answer is told, until anything else comes', async () => {
  const { texts, start } = await open();
  await start('你好');
  agent.play([...begin(), ...turn(1)]);
  const waiting = { type: 'api_waiting', turns: 1 } as const;
  const reason = '网络连接失败：connect ECONNREFUSED';
  // Played in this order on one line. Waiting shows its seconds, a failed try shows its reason,
  // and a piece of thought replaces either. In the last row, zero seconds without a try also lead
  // back to thinking.
  const told: [AgentProgressEvent, string][] = [
    [{ ...waiting, waited: 5 }, '模型还没有回应，已经等了 5 秒'],
    [{ ...waiting, waited: 0, tries: 1, reason }, `模型服务没能回答，正在重试（${reason}）`],
    [{ type: 'thinking_delta', content: '你' }, '正在思考...'],
    [{ ...waiting, waited: 15 }, '模型还没有回应，已经等了 15 秒'],
    [{ ...waiting, waited: 0 }, '正在思考...'],
  ];
  for (const [event, text] of told) {
    agent.play([event]);
    await expect.poll(() => texts('.agent-inline-text')).toEqual([`第 1/200 步 · ${text}`]);
  }
});

test('commands run at once, also beside a task, and never reach the model', async () => {
  const { page, texts, start, box, app } = await open(longTalk(12));
  await start('慢慢来');
  // Twelfth turn of forty, so /cost must report 28 left. The 1,280 tokens are 1,200 in and 80 out.
  agent.play([...begin(), ...turn(12, 40)]);
  await app.heard();
  const command = async (text: string, said: string | RegExp): Promise<void> => {
    // The blank closes the menu of commands.
    await box.fill(`${text} `);
    await box.press('Enter');
    await expect.poll(async () => (await texts('.system')).at(-1)).toMatch(said);
  };
  await command('/cost', /~1280 tokens（入 1200 \+ 出 80）[\s\S]*剩余轮次: 28\/40/);
  await command('/auth', /已开启一键授权/);
  // Changes the stored level directly, behind the settings page, and the next /auth has to take it
  // into account.
  await page.evaluate(() => window.Store!.save('agentConfig', { autonomyLevel: 'auto' }));
  await command('/auth', /已是自动模式/);
  await command('/permissions', /已授权: 写入、执行/);
  // The name is answered in lower case, and the unknown command still gets its line in the
  // conversation.
  await command('/Nothing', '· 未知命令: /nothing。输入 /help 查看可用命令。');
  // Shows the last command that was carried out, so /nothing must not appear here.
  await expect.poll(() => page.locator('#agent-status-bar').textContent()).toBe('命令 /permissions 已执行');
  // What was refused hasn't run.
  await expect.poll(() => page.locator('#agent-status-bar').textContent()).toBe('');
  await command('/compact', '· > /compact');
  await app.told('请等待完成后再压缩');
  // A refused command is told in a toast and leaves the bar empty.
  expect(await page.locator('#agent-status-bar').textContent()).toBe('');
  await command('/clear', '· > /clear');
  await app.told('请等待完成后再清空会话');
  expect(await texts('.user')).toContain('慢慢来');
  // The refused command is back in the box, ready for later.
  await expect.poll(() => box.inputValue()).toBe('/clear');
  await box.fill('');
  // From the list, Escape leads back to the box and no further.
  await box.press('ArrowUp');
  await page.keyboard.press('Escape');
  expect(await box.evaluate((element) => element === document.activeElement)).toBe(true);
  // Escape would stop the running task if it were pressed in the box. From the list it moves the
  // focus and nothing more.
  expect(agent.cancelled).toEqual([]);
  agent.end({ result: '好' });
  await expect.poll(() => page.locator('#agent-send-btn').textContent()).toBe('发送');
  await command('/compact', /对话还不长/);
  await command('/cost', /上下文用量: 60%/);
  await command('/model local-one', '· 模型已切换为: local-one');
  await command('/review', /已填入审查任务/);
  // The command writes a task into the box but doesn't send it, so the number of requests below
  // stays at one.
  expect(await box.inputValue()).toContain('审查当前工作区');
  await app.heard();
  expect(agent.requests).toHaveLength(1);
});

test('a message takes back the conversation and the files, unless the files can’t be had', async () => {
  const { page, texts, start, app } = await open();
  const asked: string[] = [];
  // The handler returns whatever stands here when it is called, so the test can turn failure into
  // success between two attempts.
  let answer: { success: boolean; error?: string; filesChanged: string[] } = {
    success: false,
    error: '磁盘已满',
    filesChanged: [],
  };
  app.main.bridge.handle('agent-rewind-files', (id) => {
    asked.push(id);
    return answer;
  });
  for (const text of ['第一件', '第二件']) {
    await start(text);
    agent.end({ result: `${text}好了` });
    await expect.poll(() => texts('.assistant')).toContainEqual(expect.stringContaining(`${text}好了`));
  }
  // Works on the last message of the user, and by keyboard throughout.
  const takeBack = async (entry: string): Promise<void> => {
    await page.locator('#agent-messages .user').last().focus();
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem', { name: entry }).press('Enter');
  };
  const [, second] = agent.requests.map(({ startMessageId }) => startMessageId);
  await takeBack('对话和代码回退到此处');
  await app.told('文件恢复失败: 磁盘已满');
  // Files come first: as they could not be restored, the conversation keeps its four messages.
  expect(await texts('.ai-message')).toHaveLength(4);

  answer = { success: true, filesChanged: ['/projects/shop/a'] };
  await takeBack('对话和代码回退到此处');
  // The chosen message stays and what followed it goes, so the four become three.
  await expect.poll(() => texts('.ai-message')).toHaveLength(3);
  await app.told('已恢复 1 个文件');
  expect(agent.discarded).toEqual([second]);
  // The agent was asked on both attempts, while the task was discarded once, after the files had
  // been restored.
  expect(asked).toEqual([second, second]);

  await page.locator('#agent-messages .user').first().focus();
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: '对话回退到此处' }).press('Enter');
  // Back to the first message, which remains alone. Undo then restores the three from before, not
  // the four from the beginning.
  await expect.poll(() => texts('.ai-message')).toHaveLength(1);
  await page.click('.toast >> text=撤销');
  await expect.poll(() => texts('.ai-message')).toHaveLength(3);

  await start('第三件');
  await takeBack('对话回退到此处');
  await app.told('Agent 正在运行中，请等待完成');
  // The second question is still in the history, but its answer was taken back. A note in its
  // place tells the model to leave that task alone.
  expect(agent.requests[2]!.history!.map(({ content }) => content).slice(-3)).toEqual([
    '第二件',
    '（这个任务没有做，用户再提起之前不用管它。）',
    '第三件',
  ]);
});
