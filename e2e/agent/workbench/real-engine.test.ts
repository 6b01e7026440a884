/*
 * Runs the app with its real engine and tools in a temporary folder, while a local model server
 * plays the model and asks for a fixed list of tool calls. The tool cards are compared with what
 * the tools really gave. Then the user's message is rolled back, and the files on disk show what
 * was restored and what was left alone.
 */
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { held, startModelServer } from '../../../testing/servers/chat-model';
import type { AppOptions } from '../../harness/app';
import { startApp } from '../../harness/app';
import { useRealClock } from '../../harness/clock';
import { DATA } from '../../harness/recorded-agent';

// The agent asks by their times whether files have changed since it read them.
useRealClock();

const BEFORE = 'export const total = 1;\n';
/**
 * The order matters: the first three calls only read and the last two change files, and the
 * results are split at index 3 accordingly.
 */
const CALLS = [
  { name: 'file_list', args: { dir_path: 'src' } },
  { name: 'file_search', args: { query: 'total', dir_path: 'src' } },
  { name: 'glob', args: { pattern: '**/*.mjs' } },
  { name: 'bash', args: { command: 'echo hello | tee 周报.md' } },
  { name: 'file_edit', args: { file_path: 'src/total.mjs', old_string: 'total = 1', new_string: 'total = 3' } },
];

test('the cards show what the real tools give, and a message takes back what they changed', async () => {
  // The temporary folder can lie behind a symbolic link, so its real path is taken.
  const workDir = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-page-')));
  const file = join(workDir, 'src/total.mjs');
  mkdirSync(join(workDir, 'src'));
  writeFileSync(file, BEFORE);
  // The closing answer is held until reply.give(), so the cards are read while the task is still
  // open.
  const reply = held({ text: ['改好了。\n\n=== 任务完成 ===\n做了什么：改了 src/total.mjs'] });
  const server = await startModelServer({ thinking: ['先看看'], calls: CALLS }, reply.answer);
  const aiConfig = { baseUrl: server.url, apiKey: 'key', model: 'test-model' };
  const agentConfig = { autonomyLevel: 'auto' };
  const data = { ...DATA, agentCurrentWorkspace: workDir, agentConfig, aiConfig } as AppOptions['data'];
  const app = await startApp({ data });
  app.main.life.workspacePicked.emit(workDir);
  const { page } = app;
  await app.go('agent');
  await page.locator('#agent-input').fill('改');
  await page.locator('#agent-input').press('Enter');

  const cards = page.locator('.agent-tool-details');
  await expect.poll(() => cards.locator('.agent-tool-mark').allTextContents()).toEqual(CALLS.map(() => '✓'));
  for (const head of await cards.locator('summary').all()) await head.click();
  // A card that isn't filled yet has no “OUT” in its text, so its entry is undefined. The poll
  // below waits for that to go.
  const read = () => cards.evaluateAll((all) => all.map((card) => card.textContent!.split('OUT')[1]));
  // A card is filled a moment after it opens.
  await expect.poll(read).not.toContain(undefined);
  const results = await read();
  // What only reads runs side by side, and may begin in any order.
  expect(results.slice(0, 3)).toEqual(
    expect.arrayContaining([
      expect.stringContaining('"total.mjs"'),
      'src/total.mjsexport const total = 1;',
      'src/total.mjs',
    ]),
  );
  expect(results.slice(3)).toEqual(['bashhello\n', expect.stringMatching(/1 处/)]);
  reply.give();
  // The edit replaces one line (+1 -1) and the shell command writes a new file of one line (+1),
  // which makes 2 files, +2 -1.
  await expect.poll(() => page.locator('.agent-done > summary').textContent()).toContain('2 个文件已更改 +2 -1');
  await expect.poll(() => page.locator('#agent-send-btn').textContent()).toBe('发送');
  expect(readFileSync(file, 'utf8')).not.toBe(BEFORE);
  const report = join(workDir, '周报.md');
  // The report is changed after the task has ended. The rollback must name it and leave it as it
  // is, so only one file is restored.
  writeFileSync(report, '# 周报\n自己写的\n');
  await page.locator('#agent-messages .user').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '对话和代码回退到此处' }).click();
  await page.locator('#confirm-message', { hasText: '周报.md 后来又改过' }).waitFor();
  await page.click('#confirm-ok');
  await app.told('已恢复 1 个文件。周报.md 后来又改过');
  expect([file, report].map((path) => readFileSync(path, 'utf8'))).toEqual([BEFORE, '# 周报\n自己写的\n']);
  await app.remove();
  await server.close();
  await rm(workDir, { recursive: true });
});
