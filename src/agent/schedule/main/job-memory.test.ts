/*
 * Drives the append tool against a real temporary folder, then checks the file itself and what
 * readJobMemory makes of it. The steps build on one another: the first line written is also the
 * first to be pushed out later.
 */
import { existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { readJobMemory } from './job-memory';
import { JobMemoryAppendTool } from './job-memory-append-tool';

test('a scheduled job keeps a line of each run, the newest for longest', async () => {
  const appDataDir = mkdtempSync(join(tmpdir(), 'lorwen-job-'));
  const now = () => new Date('2026-03-05T08:00:00');
  const note = (text: string, jobId = 'cj_1') =>
    new JobMemoryAppendTool(jobId).call({ text }, toolContext({ appDataDir, now }));
  const kept = () => readFileSync(join(appDataDir, 'cron-job-memory/cj_1.md'), 'utf8');
  // 42 bytes: 13 for "- 2026-03-05 ", 9 and 18 for the Chinese text, one space between and the
  // line break.
  expect(await note(' 推荐：\n 迷路的小狐狸 ')).toMatchObject({
    success: true,
    data: { jobId: 'cj_1', totalBytes: 42 },
  });
  expect(kept()).toBe('- 2026-03-05 推荐： 迷路的小狐狸\n');
  // 683 characters of 3 bytes make 2049, one over the limit.
  expect(await note('长'.repeat(683))).toMatchObject({
    success: false,
    error: expect.stringContaining('单条记忆过长'),
  });
  expect(await note(' ')).toMatchObject({ message: '记忆写入失败：记忆内容不能为空' });
  for (let i = 0; i < 16; i++) await note(`${i}`.padEnd(2048, 'x'));
  expect(Buffer.byteLength(kept())).toBeLessThanOrEqual(32_768);
  expect(kept()).toMatch(/^- 2026-03-05 1x/);
  expect(kept()).toMatch(/15x+\n$/);
  // Two lines take 4124 bytes; a third would make 6186, over the 6144 that are read.
  expect(readJobMemory(appDataDir, 'cj_1')).toMatch(/^- 2026-03-05 14x+\n- 2026-03-05 15x+$/);
  expect([readJobMemory(appDataDir, 'cj_2'), readJobMemory(appDataDir, '../cj_1')]).toEqual(['', '']);
  for (const jobId of ['', '../x', 'x'.repeat(65)])
    expect(await note('x', jobId)).toMatchObject({ error: '本会话未绑定有效的任务 ID，无法写记忆' });
  expect(existsSync(join(appDataDir, 'x.md'))).toBe(false);
});
