/*
 * Runs whole scans over archives written to temporary folders, with a scripted model and a clock
 * that the tests move. A test writes archives with chosen ages, scans, and then checks the result,
 * the questions the model was asked and the fact store. Ages matter because a scan takes the
 * newest archives first and compares their times with that of the last scan. Parsing of model
 * answers is tested on its own.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { scriptedUtility } from '../../../../../testing/utility-model';
import { _resetThrottle, runDeepMemoryScan } from './deep-memory';
import { parseFactsFromLLM } from './extract-facts';
import { getFactStore } from './fact-store';

// The time of the last scan belongs to the module. Each test starts at the same NOW, so without
// this the scans after the first would be throttled.
beforeEach(_resetThrottle);

const NOW = new Date('2026-03-05T10:00:00').getTime();
const MINUTE = 60_000;

/**
 * The answers are used up in order, one for each question to the model; null makes that call fail.
 */
function sessions(...answers: (string | null)[]) {
  const root = mkdtempSync(join(tmpdir(), 'lorwen-scan-'));
  const [memoryDir, sessionsDir] = [join(root, 'memory'), join(root, 'agent-sessions')];
  mkdirSync(sessionsDir);
  const model = scriptedUtility(answers);
  // An object, so that a test can move the time between scans of the same folder.
  const clock = { now: NOW };
  const path = (taskId: string): string => join(sessionsDir, `${taskId}.archive.jsonl`);
  return {
    clock,
    asked: model.asked,
    store: getFactStore(memoryDir),
    path,
    /** `age`: how many minutes before the first scan it was written. */
    archive(taskId: string, said: string, age = 1): void {
      const lines = [{ type: 'meta' }, { type: 'turn', messages: [] }].map((line) => JSON.stringify(line));
      const messages = [
        { role: 'system', content: '提示词' },
        { role: 'user', content: said, isTask: true },
      ];
      const last = JSON.stringify({ type: 'turn', messages });
      // Ends in a line that was cut off while being written. Reading from the end must pass over
      // it, note "done", and take the last whole turn, not the empty one before.
      writeFileSync(path(taskId), [...lines, last, '{"type":"done"}', '{"type":"tu'].join('\n'));
      const time = (NOW - age * MINUTE) / 1000;
      // utimesSync takes seconds, hence the division above.
      utimesSync(path(taskId), time, time);
    },
    scan: (options = {}) =>
      runDeepMemoryScan({ memoryDir, sessionsDir, ...model.call, now: () => new Date(clock.now), ...options }),
  };
}

const LONG = '我最喜欢喝乌龙茶，每天下午都要泡上一壶，配一点花生酥';
/**
 * The second tag has 41 characters, one more than a tag may have, and is dropped.
 */
const fact = (content: string): string => JSON.stringify([{ content, tags: ['偏好', '长'.repeat(41)] }]);

test('a scan keeps what a task tells of the user, also when its archive goes at once', async () => {
  const { archive, path, scan, store, asked } = sessions(fact('<think>嗯</think>用户喜欢乌龙茶'));
  archive('msg_1', LONG);
  // Too short to be worth a question, yet it counts as read: two archives are processed and the
  // model is asked once.
  archive('msg_0', '在吗', 5);
  // Not awaited on purpose: the newest archive is read before the first await, so deleting it on
  // the next line loses nothing.
  const scanning = scan();
  rmSync(path('msg_1'));
  // Throttling is checked before the running scan, so only a forced call gets as far as
  // "already-running".
  expect(await scan()).toMatchObject({ ok: true, skipped: true, reason: 'throttled' });
  expect(await scan({ force: true })).toMatchObject({ ok: true, skipped: true, reason: 'already-running' });
  expect(await scanning).toMatchObject({
    ok: true,
    inserted: 1,
    duplicates: 0,
    errors: 0,
    archivesProcessed: 2,
    usage: { prompt: 1, completion: 2, total: 3 },
    model: 'small',
    local: true,
  });
  expect(asked).toEqual([`请从以下对话中提取事实：\n\n用户：${LONG}`]);
  expect(store.listFacts().facts).toMatchObject([
    { content: '用户喜欢乌龙茶', tags: ['偏好'], source: 'deep-memory:msg_1', createdAt: '2026-03-05' },
  ]);
  expect(store.getMeta()).toMatchObject({
    processedTasks: ['msg_1', 'msg_0'],
    lastDeepMemoryScan: new Date(NOW).toISOString(),
    deepMemoryStats: { totalRuns: 1, totalFactsInserted: 1, lastRun: { archivesProcessed: 2 } },
  });
});

test('what failed or was not reached comes again, also of a task that has gone on', async () => {
  // One answer for each of the 21 archives, then a failure for msg_3, then enough for the rest.
  const { archive, scan, clock, asked, store } = sessions(...Array(21).fill('[]'), null, ...Array(25).fill('[]'));
  for (let i = 0; i < 21; i++) archive(`msg_${i}`, `${LONG}${i}`, i + 1);
  // A scan takes 20 archives at most. msg_20 is the oldest and has to wait for the next one.
  expect(await scan()).toMatchObject({ archivesProcessed: 20, errors: 0 });
  expect(await scan({ force: true })).toMatchObject({ archivesProcessed: 1 });
  // It goes on, and its new turns can't be read at first.
  clock.now += 10 * MINUTE;
  archive('msg_3', `${LONG}，还有桂花糕`, -5);
  const failed = await scan({ force: true });
  expect(failed).toMatchObject({ ok: false, error: expect.stringMatching(/./), archivesProcessed: 1, errors: 1 });
  // The failed scan moved the last scan time to minute 10, past the archive's minute 5. Only its
  // absence from this list brings it back.
  expect(store.getMeta().processedTasks).not.toContain('msg_3');
  clock.now += 10 * MINUTE;
  expect(await scan({ force: true })).toMatchObject({ archivesProcessed: 1, errors: 0 });
  expect(asked.at(-1)).toContain('桂花糕');
  expect(await scan({ force: true })).toMatchObject({ archivesProcessed: 0 });
  // Now msg_0 is the oldest, at minute 30, and msg_20 the newest, at minute 50. The scan stops
  // after 20, so msg_0 must lose its old mark.
  for (let i = 0; i < 21; i++) archive(`msg_${i}`, `${LONG}${i}又`, -30 - i);
  await scan({ force: true });
  expect(store.getMeta().processedTasks).not.toContain('msg_0');
});

test('whoever looks for facts hears which of them are known', async () => {
  const { archive, scan, store, asked } = sessions('[]');
  for (const content of ['用户喜欢乌龙茶', '用户住在杭州']) store.insert(content);
  archive('msg_1', LONG);
  await scan();
  // Hangzhou isn't mentioned, as the conversation has nothing to do with it.
  expect(asked[0]).toMatch(/^已经记住的，没有变化就不再写：\n- 用户喜欢乌龙茶\n\n请从/);
});

test('a long fact keeps no half of a number', async () => {
  const { archive, scan, store } = sessions(fact(`${'长'.repeat(493)}13912345678`));
  archive('msg_1', LONG);
  await scan();
  // 493 characters and 11 digits make 504. The number is masked before the cut at 500, which
  // leaves "139****"; cutting first would leave seven bare digits.
  expect(store.listFacts().facts).toMatchObject([{ content: `${'长'.repeat(493)}139****` }]);
});

test('facts may come as plain texts', async () => {
  const { archive, path, scan, store } = sessions('["用户喜欢乌龙茶"]');
  archive('msg_1', LONG);
  await scan();
  expect(store.listFacts().facts).toMatchObject([{ content: '用户喜欢乌龙茶', tags: [] }]);
  // The task is done.
  expect(existsSync(path('msg_1'))).toBe(false);
});

test('without a model or folders there is no scan', async () => {
  const { scan } = sessions();
  expect(await scan({ apiConfig: {} })).toMatchObject({ ok: false, error: '小工具模型未配置，跳过 deep-memory 扫描' });
  expect(await scan({ sessionsDir: '' })).toMatchObject({ ok: false, error: '记忆目录或会话存档目录不可用' });
  // Not throttled, because the two refused calls returned before the time of a scan was set.
  expect(await scan()).toMatchObject({ ok: true, archivesProcessed: 0, model: '', local: false });
});

test.each([
  ['[{"content":"甲"}]', 1],
  ['{"facts":[{"content":"甲"}]}', 1],
  ['{"content":"甲","tags":["偏好","健康"]}', 1],
  ['好的：\n```json\n[{"content":"甲"}]\n```', 1],
  ['找到这些：[{"content":"甲"}]。', 1],
  ['[1] 和 [2]', 0],
  ['null', 0],
  ['', 0],
])('the answer %s holds %i facts', (answer, count) => {
  // A lone object with content counts as one fact, and brackets in ordinary prose as none. Even an
  // empty answer must give an array.
  expect(parseFactsFromLLM(answer)).toHaveLength(count);
});

test('whoever looks for facts hears in which folder the task worked', async () => {
  const { path, scan, asked } = sessions('[]');
  const messages = [{ role: 'user', content: LONG, isTask: true }];
  const lines = [
    { type: 'meta', workDir: '/home/u/展览' },
    { type: 'turn', messages },
  ];
  writeFileSync(path('msg_1'), lines.map((line) => JSON.stringify(line)).join('\n'));
  await scan();
  expect(asked[0]).toContain('（当时的文件夹：/home/u/展览）');
});
