/*
 * Plays an agent's questions into the running app and checks how its cards are answered by keys,
 * clicks and typed words. One app and one recorded agent serve all tests in turn: work starts a
 * task from the input box, ask builds the event for a card, and agent.play sends it in. What the
 * app sends back gathers in agent.answers, agent.grants and agent.requests. Nothing here empties
 * these lists, so later tests look at their ends, and each card has an id of its own. Tests also
 * clear words they leave in the input box.
 */
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import type { AgentProgressEvent } from '../../../src/shell/bridge/shared/types';
import { type App, startApp } from '../../harness/app';
import { RecordedAgent } from '../../harness/recorded-agent';
import { begin, finish } from '../../recordings/agent';

let app: App;
const agent = new RecordedAgent();
beforeAll(async () => {
  const aiConfig = { baseUrl: 'http://localhost:9/v1', apiKey: '', model: 'test-model' };
  app = await startApp({ engine: agent.register, data: { agentCurrentWorkspace: '/projects/shop', aiConfig } });
  await app.go('agent');
  await app.page.locator('#agent-input').waitFor();
});

/**
 * Looked up afresh at each use, so it follows from one card to the next. Reading its text fails if
 * two cards match, which also holds the app to showing one at a time.
 */
const card = () => app.page.locator('.agent-confirm');
/**
 * An ordinary terminal command by default. What is in more comes last and so replaces single
 * fields.
 */
const ask = (confirmId: string, more: object = {}): AgentProgressEvent => ({
  type: 'confirm_request',
  confirmId,
  toolName: 'bash',
  args: { command: 'npm test' },
  category: 'exec',
  riskLevel: 'medium',
  reason: '会执行终端命令',
  ...more,
});

async function work(prompt: string): Promise<void> {
  // Taken before Enter, so that the rise by exactly one shows that a new task has begun.
  const count = agent.requests.length;
  // Else it would be a remark to the task before.
  await app.heard();
  await app.page.fill('#agent-input', prompt);
  await app.page.press('#agent-input', 'Enter');
  await expect.poll(() => agent.requests.length).toBe(count + 1);
  agent.play(begin());
  // A failed test leaves no task that takes the next one's words.
  onTestFinished(() => agent.end());
}

test('cards are answered by the keyboard, one after the other, and never by a stray key', async () => {
  const { page } = app;
  await work('跑一遍测试');
  // Card 1 is sent twice and must come up once. Cards 2 and 3 wait behind it.
  agent.play([ask('1'), ask('1'), ask('2', { riskLevel: 'high', category: 'high_exec' }), ask('3')]);
  await expect.poll(() => card().textContent()).toContain('npm test');
  // In the box a letter is a letter.
  await page.keyboard.type('y');
  expect(await page.inputValue('#agent-input')).toBe('y');
  await app.heard();
  expect(agent.answers).toEqual([]);
  // The key hints are hidden as long as the input box has the focus, because keys are typed there
  // and don't answer. Shift+Tab leaves the box and brings them up.
  const keys = card().locator('kbd').first();
  expect(await keys.isVisible()).toBe(false);
  await page.keyboard.press('Shift+Tab');
  expect(await keys.isVisible()).toBe(true);
  await page.keyboard.press('y');
  await expect.poll(() => agent.answers).toEqual([{ confirmId: '1', confirmed: true }]);
  // After an answer the focus is back in the input box, which is why the test has to leave it
  // again for the next card.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('agent-input');
  await expect.poll(() => card().textContent()).toContain('这是高危操作');
  await page.keyboard.press('Shift+Tab');
  // A key that is held down belongs to the card before.
  await page.evaluate(() =>
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'y', repeat: true, bubbles: true })),
  );
  agent.play([{ type: 'confirm_withdrawn', confirmId: '2' }]);
  await expect.poll(() => card().textContent()).not.toContain('这是高危操作');
  await page.keyboard.press('n');
  // The first answer is cut off by slice. That 3 is the only one after it shows that neither the
  // held key nor the withdrawal has produced an answer for card 2.
  await expect.poll(() => agent.answers.slice(1)).toEqual([{ confirmId: '3', confirmed: false }]);
  expect(await card().count()).toBe(0);
  await page.fill('#agent-input', '');
  agent.play(finish('好了'));
  agent.end();
});

test('what is typed into the field of a question that goes away answers no other card', async () => {
  const { page } = app;
  await work('问一下');
  const question = { toolName: 'ask_user', args: { question: '哪一个？' }, askOptions: ['甲', '乙'], allowText: true };
  agent.play([ask('q', question), ask('r')]);
  // Contains an n, which would refuse a card if it weren't typed into a field.
  await card().getByRole('textbox').pressSequentially('an');
  agent.play([{ type: 'confirm_withdrawn', confirmId: 'q' }]);
  await expect.poll(() => card().textContent()).toContain('npm test');
  // The field has gone with its question. The letter must land in the input box and not allow the
  // card that has just come up.
  await page.keyboard.type('y');
  expect(await page.inputValue('#agent-input')).toBe('y');
  await page.fill('#agent-input', '');
  // The exact match keeps out longer texts that contain the same word, such as 取消提问.
  await card().getByText('取消', { exact: true }).click();
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: 'r', confirmed: false });
  agent.end({ result: '好了' });
});

test('a double click answers one card, and the next one waits', async () => {
  await work('都写好');
  agent.play([ask('a'), ask('b', { args: { command: 'npm run build' } })]);
  await card().getByText('✓ 执行').dblclick();
  await expect.poll(() => card().textContent()).toContain('npm run build');
  await card().getByText('取消', { exact: true }).click();
  // Had the second click reached card b, its answer would be a yes.
  await expect
    .poll(() => agent.answers.slice(-2))
    .toEqual([
      { confirmId: 'a', confirmed: true },
      { confirmId: 'b', confirmed: false },
    ]);
  agent.end({ result: '好了' });
});

test('of several calls on one card each can be left out, and a yes to none is a no', async () => {
  const { page } = app;
  await work('删掉多余的');
  // One call in args and one more in alike make a single card with two boxes.
  const deletion = {
    toolName: 'file_delete',
    category: 'delete',
    args: { path: 'a' },
    alike: [{ args: { path: 'b' } }],
  };
  const boxes = card().getByRole('checkbox');
  agent.play([ask('e', deletion)]);
  await boxes.nth(1).click();
  await card().getByText('✕ 删除').click();
  // leftOut counts from 0 with the call in args first, so the second box is 1.
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: 'e', confirmed: true, leftOut: [1] });
  agent.play([ask('f', deletion)]);
  for (const index of [0, 1]) await boxes.nth(index).click();
  // Clicking the boxes has taken the focus out of the input box, so y counts as an answer. With
  // both calls left out it is sent as a plain no.
  await page.keyboard.press('y');
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: 'f', confirmed: false });
  agent.end({ result: '好了' });
});

test('a long card says that it goes on below, and the next one begins at its top', async () => {
  await work('装好');
  const packages = Array.from({ length: 60 }, (_, at) => `p${at}`);
  // Two cards with the same long content, so a difference between them can only come from what is
  // left over from the first.
  agent.play(['c', 'd'].map((id) => ask(id, { toolName: 'package_install', args: { packages } })));
  const rest = card().getByText('下面还有');
  await rest.waitFor();
  const body = card().locator('.agent-confirm-body');
  await body.evaluate((element) => element.scrollTo(0, element.scrollHeight));
  await rest.waitFor({ state: 'hidden' });
  await card().getByText('取消', { exact: true }).click();
  // The notice disappeared at the end of the first card. Its return shows that the second one
  // isn't scrolled down already.
  await rest.waitFor();
  await card().getByText('取消', { exact: true }).click();
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: 'd', confirmed: false });
  agent.end({ result: '好了' });
});

test('a key or click that was on its way when a dangerous card came up allows nothing', async () => {
  const { page } = app;
  await work('删掉它');
  // Moves the focus out of the input box, where the keys below would be typed as letters.
  await page.locator('#agent-messages').focus();
  // A warning sounds lower than a question.
  await page.evaluate(() => {
    const { start } = OscillatorNode.prototype;
    // A function and not an arrow, since the frequency is read from the oscillator it is called
    // on.
    OscillatorNode.prototype.start = function (...when) {
      document.body.dataset.tone = String(Math.round(this.frequency.value));
      start.apply(this, when);
    };
  });
  // The same press comes at once, and again later, as on a busy page.
  await page.evaluate(() => {
    // One event object is sent again and again. Its time stamp is set when it is made, so it stays
    // older than the card however late it arrives.
    const press = new KeyboardEvent('keydown', { key: 'y', bubbles: true });
    document.addEventListener('late-press', () => document.dispatchEvent(press));
    // Runs right after the card has been added, before a person could have seen it. Every button
    // is clicked, so neither a yes nor a no may go through at that moment.
    new MutationObserver((_changes, observer) => {
      if (!document.querySelector('.agent-confirm.delete')) return;
      observer.disconnect();
      document.dispatchEvent(press);
      for (const button of document.querySelectorAll<HTMLElement>('.agent-confirm button')) button.click();
      document.body.dataset.pressed = 'true';
    }).observe(document.body, { childList: true, subtree: true });
  });
  const deletion = { toolName: 'file_delete', category: 'delete', args: { path: 'a' } };
  agent.play([ask('8', { ...deletion, riskLevel: 'high' })]);
  // Waits until the observer has done its work. Otherwise the count below could be right simply
  // because nothing had been pressed yet.
  await expect.poll(() => page.evaluate(() => document.body.dataset.pressed)).toBe('true');
  expect(await card().count()).toBe(1);
  await expect.poll(() => page.evaluate(() => document.body.dataset.tone)).toBe('660');
  // Each round first sends the old y again and then presses a real n, until a press is accepted.
  // If the old one ever counted, the answer would be a yes and this would not come true.
  await expect
    .poll(async () => {
      await page.evaluate(() => document.dispatchEvent(new Event('late-press')));
      await page.keyboard.press('n');
      return agent.answers.at(-1);
    })
    .toEqual({ confirmId: '8', confirmed: false });
  expect(agent.answers.filter(({ confirmId }) => confirmId === '8')).toHaveLength(1);
  // A press of n after the card has gone ends up in the input box.
  await page.fill('#agent-input', '');
  agent.end({ result: '好了' });
});

test('a grant holds for the conversation, for running tasks at once, and ends with the page', async () => {
  const { page } = app;
  await work('再跑一遍');
  agent.play([ask('4')]);
  await card().getByText('本次会话均允许执行').click();
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: '4', confirmed: true, grantSession: 'exec' });
  await expect.poll(() => agent.grants).toEqual([{ category: 'exec', granted: true }]);
  // A stricter level takes back the grant while the task is still running. The level is set to
  // normal again below, so that the tests after this one find it unchanged.
  await page.evaluate(() => window.Store!.save('agentConfig', { autonomyLevel: 'cautious' }));
  await expect.poll(() => agent.grants.at(-1)).toEqual({ category: 'exec', granted: false });
  await page.evaluate(() => window.Store!.save('agentConfig', { autonomyLevel: 'normal' }));
  agent.play([ask('4b', { toolName: 'mcp__a__b', category: 'mcp:my_notes', server: '我的笔记' })]);
  await card().getByText('本次会话均允许 我的笔记').click();
  await expect.poll(() => agent.grants.at(-1)).toEqual({ category: 'mcp:my_notes', granted: true });
  await page.fill('#agent-input', '/permissions ');
  await page.press('#agent-input', 'Enter');
  // Exec doesn't stand before the server here, since its grant was taken back above.
  await page.getByText('本次会话已授权: MCP 服务器 我的笔记').waitFor();
  agent.end({ result: '好了' });

  await page.click('#agent-one-click-auth');
  await page.click('#agent-one-click-confirm');
  await expect.poll(() => page.textContent('#agent-one-click-auth')).toBe('已一键授权');
  await work('还有一遍');
  // The next task carries the three grants of the single button, along with the one given to the
  // server before.
  expect(agent.requests.at(-1)!.sessionPermissions).toEqual({
    write: true,
    exec: true,
    browser: true,
    'mcp:my_notes': true,
  });
  agent.end({ result: '好了' });
  // The reload drops all grants. The next test relies on that when it expects a task without any.
  await app.reload();
  await page.locator('#agent-input').waitFor();
  await expect.poll(() => page.textContent('#agent-one-click-auth')).toBe('一键授权');
});

test('a question takes a choice or a few words; what comes too late is said', async () => {
  await work('选一个');
  const question = { toolName: 'ask_user', args: { question: '速度还是生态？' }, allowText: true };
  // Six options come in and four are shown. The empty one is dropped before counting, else 口碑
  // would be missing, and the last is one too many.
  agent.play([ask('5', { ...question, askOptions: ['速度', '', '生态', '价格', '口碑', '多余的'] })]);
  await expect
    .poll(() => card().locator('footer > button').allTextContents())
    .toEqual(['速度', '生态', '价格', '口碑', '取消提问']);
  const field = card().locator('input');
  await field.fill('  都要  ');
  await field.press('Enter');
  // The spaces around the words are gone.
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: '5', confirmed: true, answer: '都要' });
  expect(await app.page.inputValue('#agent-input')).toBe('');

  // The second of two presses finds the empty box, where Enter stops the task.
  agent.play([ask('7')]);
  await card().getByText('取消', { exact: true }).focus();
  // Both steps run in one go within the page, so Enter goes to whatever has the focus right after
  // the click, which is the input box.
  await app.page.evaluate(() => {
    (document.activeElement as HTMLElement).click();
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  });
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: '7', confirmed: false });
  expect(await app.page.evaluate(() => document.activeElement?.id)).toBe('agent-input');
  await app.heard();
  expect(agent.cancelled).toEqual([]);

  // From here the agent treats an answer as come too late.
  agent.isLate = true;
  agent.play([ask('6')]);
  const granted = agent.grants.length;
  await card().getByText('本次会话均允许执行').click();
  await app.told('这张卡片已经过期');
  agent.end({ result: '好了' });
  // Nor does it hold for the next task.
  await work('再来一遍');
  // The grant given on the expired card was neither passed on to the agent nor kept for the next
  // task.
  expect([agent.grants.length, agent.requests.at(-1)!.sessionPermissions]).toEqual([granted, {}]);
  agent.end({ result: '好了' });
});

test('what is typed while the agent asks is its answer, but for what was begun before and what asks for consent', async () => {
  const { page } = app;
  const box = page.locator('#agent-input');
  await work('导出账本');
  const question = {
    toolName: 'ask_user',
    category: 'read',
    args: { question: '要哪种格式？' },
    askOptions: ['PDF', '网页'],
  };
  // Typed before the question is there, so Enter sends it as a remark although a card is open by
  // then.
  await box.fill('顺便看看上个月');
  agent.play([ask('g', { ...question, takesWords: true })]);
  await card().getByText('要哪种格式？').waitFor();
  await box.press('Enter');
  await page.getByText('插话：顺便看看上个月').waitFor();
  await box.fill('要 Excel');
  // The box was empty when these words were begun, so they belong to the question, and the button
  // says so before they are sent.
  await expect.poll(() => page.textContent('#agent-send-btn')).toBe('回答');
  await box.press('Enter');
  await expect.poll(() => agent.answers.at(-1)).toEqual({ confirmId: 'g', confirmed: true, answer: '要 Excel' });
  // The same question without takesWords. Words from the input box go out as a remark, and the
  // card stays and still waits for its answer.
  agent.play([ask('h', question)]);
  await card().getByText('要哪种格式？').waitFor();
  await box.fill('原样发');
  await box.press('Enter');
  await page.getByText('插话：原样发').waitFor();
  expect(await card().count()).toBe(1);
  expect(await page.evaluate(() => document.documentElement.hasAttribute('data-agent-waits'))).toBe(true);
  agent.end({ result: '好了' });
});
