/*
 * Reads a real temporary folder with 2 folders and 51 files, one more than the tool lists, and
 * compares the message and the data. Three cases without a listing follow: a missing path, no
 * workspace and a path that is a file.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { scriptedPool, toolContext } from '../../../../../testing/agent-run';
import type { ToolContext } from '../../main/context';
import { CurrentStatusTool } from './current-status-tool';

const status = (parts: Partial<ToolContext>) => new CurrentStatusTool().call({}, toolContext(parts));

test('the present in one line: time, workspace, sub-agents', async () => {
  const workDir = mkdtempSync(join(tmpdir(), 'lorwen-status-'));
  // Created in reverse, so that the expected a, b shows the sorting.
  for (const name of ['b', 'a']) mkdirSync(join(workDir, name));
  for (let i = 0; i < 51; i++) writeFileSync(join(workDir, `${i}.txt`), '');
  const { message, data } = await status({ workDir, subAgentPool: scriptedPool(() => ({})) });
  expect(message).toMatch(
    /^当前时间 \d{4}-\d\d-\d\d \d\d:\d\d:\d\d \(周.\)；工作区共 2 个目录、51 个文件；（列表过长已截断）；子代理：运行中 0，已完成 0$/,
  );
  expect(data).toMatchObject({
    files: { dirs: ['a', 'b'], files: { length: 50 }, totalFiles: 51, truncated: true },
    subAgents: { running: 0, completed: 0, total: 0 },
  });
  expect((await status({ workDir: join(workDir, 'gone') })).message).toMatch(/；工作区 .*gone 不存在$/);
  expect((await status({ workDir: undefined })).message).toMatch(/；未设置工作区$/);
  // Reading a file as a folder fails with ENOTDIR: the path exists, so the reason goes into
  // filesError.
  expect((await status({ workDir: join(workDir, '1.txt') })).data).toMatchObject({
    files: null,
    filesError: expect.stringContaining('ENOTDIR'),
  });
});
