/*
 * Checks the agent's settings through the real page and what is stored behind it. The first two
 * tests share one application, started with a seeded configuration and a replaced status handler
 * for the coding tool; what one test changes there stays for the next. The last starts an
 * application of its own, because it compares the whole stored configuration and puts a backup on
 * the disk.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { addDays, localDateStr } from '../../../src/base/data/shared/dates';
import type { CcState } from '../../../src/shell/bridge/shared/types';
import { type App, startApp } from '../../harness/app';
import { RecordedAgent } from '../../harness/recorded-agent';

let app: App;
/**
 * Read by the handler below at each call, so a test changes the answer by assigning here.
 */
let cliStatus: CcState['status'] = 'installing';
const agent = new RecordedAgent();
/**
 * Values set before the start, so that a save which drops or overwrites other fields shows up in
 * the comparison with the whole object.
 */
const KEPT = { maxTurns: 77, systemPrompt: '说中文', fileBackupMaxTotalBytes: 5, securityRulesEnabled: false };
beforeAll(async () => {
  app = await startApp({
    engine: agent.register,
    data: { agentConfig: KEPT },
    outside({ bridge }) {
      bridge.handle('cc-get-status', () => ({ status: cliStatus, lastAttempt: 1, attempts: 1 }));
    },
  });
});

const config = () => app.page.evaluate(() => window.Store!.load('agentConfig'));

test('the switch of the coding tool says what it does, and that Node is missing only to whoever wants the tool', async () => {
  const { page } = app;
  const toast = (text: string) => page.locator('.toast', { hasText: text });
  await app.go('agent');
  // Waits for the element to be attached, not visible, since it is expected to be hidden.
  await page.locator('.agent-cc-status').waitFor({ state: 'attached' });
  // The application had ended during an installation, long ago.
  await app.heard();
  expect(await page.locator('.agent-cc-status').isVisible()).toBe(false);
  cliStatus = 'no-node';
  // The handler answers only when asked, so the new status needs a page that asks afresh.
  await app.reload();
  await app.go('agent');
  await page.click('#agent-cc-toggle');
  await toast('已开启超级工具').waitFor();
  await toast('未检测到 Node.js').waitFor();
  await expect.poll(() => app.stored('agentForceClaudeCode')).toBe(true);
  // Else the user would take the agent's own work for that of the tool.
  app.main.bridge.broadcast('cc-install-progress', { status: 'failed', message: '' });
  await toast('超级工具没能装上').waitFor();
  await page.click('#agent-cc-toggle');
  await toast('已关闭超级工具').waitFor();
});

test('settings are there before they can be changed, and a change keeps the others', async () => {
  const { page } = app;
  await app.go('settings', 'agent-run');
  await expect.poll(() => page.inputValue('#agent-max-turns')).toBe('77');
  await page.getByText('写文件、跑命令都逐一问你').click();
  // One choice sets three fields. Comparing everything proves that the seeded four are still as
  // they were.
  await expect.poll(config).toEqual({
    ...KEPT,
    autonomyLevel: 'cautious',
    requireConfirmWrite: true,
    requireConfirmExec: true,
  });
  // The rows work on one field in turn, so their order counts: the empty field stores 20, 一百
  // brings 100, the next two end at 100 as well, and 60轮 stores 60.
  for (const [typed, stored] of [
    ['', 20],
    ['一百', 100],
    ['12abc', 100],
    ['1000', 100],
    ['60轮', 60],
  ] as const) {
    await page.fill('#agent-max-turns', typed);
    await expect.poll(async () => (await config())?.maxTurns).toBe(stored);
  }
  await page.click('#agent-prompt-example');
  // The example goes behind the user's own prompt, after a blank line, and doesn't replace it.
  expect(await page.inputValue('#agent-system-prompt')).toMatch(/^说中文\n\n# 语气与方式/);
  await page.click('#agent-config-reset');
  await page.getByText('系统提示词也会被清空').waitFor();
  // Escape answers the question with no, so the prompt must still be there. The second round
  // confirms and gets the defaults.
  await page.keyboard.press('Escape');
  expect(await page.inputValue('#agent-system-prompt')).toMatch(/^说中文/);
  await page.click('#agent-config-reset');
  await page.click('#confirm-ok');
  await expect.poll(() => page.inputValue('#agent-max-turns')).toBe('200');
  expect(await page.isChecked('input[value="normal"][name="agent-autonomy-level"]')).toBe(true);
  await app.go('settings', 'agent-backup');
  await expect.poll(() => page.innerText('#file-backup-list')).not.toContain('自动加载');
});

test('copies of files go only when the user has heard how many', async () => {
  const kept = await startApp();
  const { page, userData } = kept;
  // Backups lie in folders named by day. This one is two days old: a range of three days, today
  // included, still covers it, while keeping today alone does not.
  const copy = join(userData, 'backups', localDateStr(addDays(new Date(), -2)), 'notes.txt');
  mkdirSync(dirname(copy), { recursive: true });
  writeFileSync(copy, 'before');
  await kept.go('settings', 'agent-backup');
  const isChosen = (days: number) => page.isChecked(`input[name="file-backup-retention"][value="${days}"]`);
  await page.getByText('只留当天备份').click();
  await page.getByText('更早的 1 份备份会被删除').waitFor();
  await page.click('#confirm-cancel');
  // Cancelling puts the choice back to 7 and leaves the copy alone.
  await expect.poll(() => isChosen(7)).toBe(true);
  expect(existsSync(copy)).toBe(true);
  await page.getByText('可回退到前天').click();
  // No confirmation is clicked here, as this range costs no copy.
  await expect.poll(() => kept.stored('agentConfig')).toEqual({ fileBackupRetention: 3 });
  expect(existsSync(copy)).toBe(true);
  await page.getByText('只留当天备份').click();
  await page.click('#confirm-ok');
  // The file goes some time after the click, so its absence is polled.
  await expect.poll(() => existsSync(copy)).toBe(false);
});
