/*
 * Runs `Archives` and the timeline cleanup on real files in a temporary user folder: which
 * interrupted tasks are listed, read, discarded, expired or forgotten with their conversation.
 * `put` writes a file with a chosen age, `running` names the tasks in progress, and the tests then
 * compare the answers with what is left in the folder.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { agentContext } from '../../../../testing/agent-run';
import { keepFragment } from '../../memory/main/conveyor/fragments';
import { parseArchiveFile, readArchiveHeads } from './archive-jobs';
import { Archives } from './archives';
import { cleanupOldTimelineFiles } from './timeline';

// Jobs run directly in the test's process. The functions are looked up when a job is called, since
// vitest lifts the mock above the imports.
vi.mock('../../../base/process/main/jobs', () => ({
  runJob: async (name: string, data: never) =>
    ({ archive: parseArchiveFile, 'archive-heads': readArchiveHeads })[name]!(data),
}));

const DAY_MS = 86_400_000;
const now = new Date('2026-03-05T10:00:00').getTime();
let folder: string;
let archives: Archives;
let running: Set<string>;
let context: ReturnType<typeof agentContext>['context'];

beforeEach(() => {
  const app = agentContext();
  context = app.context;
  folder = join(app.userData, 'agent-sessions');
  mkdirSync(folder);
  running = new Set();
  // Passed as a function, so names a test adds to `running` later are seen.
  archives = new Archives(context, () => running);
});

const meta = (taskId: string): string => JSON.stringify({ type: 'meta', taskId, prompt: `做 ${taskId}`, startedAt: 5 });
const turn = (number: number, text = '好'): string =>
  JSON.stringify({ type: 'turn', turn: number, ts: 100 + number, messages: [{ role: 'user', content: text }] });
const done = '{"type":"done"}';

/**
 * Lines are joined without a final line break; a test that wants one ends its list with ''.
 * `utimesSync` takes seconds, hence the division.
 */
function put(name: string, lines: string[], age = 0): void {
  const path = join(folder, name);
  writeFileSync(path, lines.join('\n'));
  utimesSync(path, (now - age) / 1000, (now - age) / 1000);
}
/**
 * Journals keep their ".jsonl", so an archive "b" and a journal "b.jsonl" can be told apart.
 */
const names = (): string[] => readdirSync(folder).map((name) => name.replace('.archive.jsonl', ''));

test('interrupted tasks are offered, the latest first; what holds nothing or is running is not', async () => {
  // Three bytes each in UTF-8: 900,000 bytes are about 879 KB, the size expected below.
  const long = '长'.repeat(300_000);
  // The last line is cut off in the middle, as after a crash, so turn 2 is the last whole one.
  put('a.archive.jsonl', [meta('a'), turn(1), turn(2, long), '{"type":"turn","turn":3,"mess']);
  put('b.archive.jsonl', [meta('b'), turn(7), '']);
  put('finished.archive.jsonl', [meta('finished'), turn(1), done, '']);
  put('empty.archive.jsonl', [meta('empty'), '']);
  put('headless.archive.jsonl', [turn(1), '']);
  put('now.archive.jsonl', [meta('now'), '']);
  running.add('now');
  const listed = await archives.list();
  expect(listed).toMatchObject({
    success: true,
    sessions: [
      { taskId: 'b', prompt: '做 b', turns: 7, lastTurnAt: 107, workDir: null },
      { taskId: 'a', turns: 2, sizeKB: 879 },
    ],
  });
  // Listing deletes "empty", which has no turn. "now" holds just as little but is running, so it
  // stays; "finished" and "headless" stay without being offered.
  expect(names().sort()).toEqual(['a', 'b', 'finished', 'headless', 'now']);
  expect(await archives.read('a')).toMatchObject({ success: true, turns: 2, messages: [{ content: long }] });
  const errors = ['', '../gone', 'finished', 'now', 'headless'].map(async (id) => (await archives.read(id)) as object);
  expect(await Promise.all(errors)).toMatchObject(
    [
      '无效的任务 ID',
      '存档不存在或已清理',
      '任务已完成，无需续跑',
      '任务尚未产生任何进度，无可恢复内容',
      '存档损坏（缺少 meta 或轮次记录）',
    ].map((error) => ({ success: false, error })),
  );
  // A running task can't be discarded, while discarding one that doesn't exist counts as done.
  expect(['now', 'b', 'gone'].map((id) => archives.discard(id).success)).toEqual([false, true, true]);
  expect(names()).not.toContain('b');
});

test('archives go after a week or beyond thirty, journals after thirty days', async () => {
  // Exactly seven days is still kept, one second more is not. The running task is older than both
  // and stays.
  put('week.archive.jsonl', [meta('week'), turn(1)], 7 * DAY_MS);
  put('old.archive.jsonl', [meta('old'), turn(1)], 7 * DAY_MS + 1000);
  put('old-running.archive.jsonl', [meta('x'), turn(1)], 8 * DAY_MS);
  running.add('old-running');
  await archives.list();
  expect(names().sort()).toEqual(['old-running', 'week']);
  // Ages of 0 to 29 ms make thirty archives newer than "week", which thereby falls out as the
  // thirty-first.
  for (let i = 0; i < 30; i++) put(`${i}.archive.jsonl`, [meta(`${i}`), turn(i)], i);
  put('done.archive.jsonl', [meta('done'), turn(1), '{"type":"done"}'], 1);
  expect(await archives.list()).toMatchObject({ sessions: { length: 30 } });
  expect(names()).not.toContain('week');
  // It waits for the memory, and takes no other's place.
  expect(names()).toContain('done');

  // The same edge for journals, at thirty days. The archive of the running task isn't touched by
  // this cleanup.
  put('month.jsonl', ['{}'], 30 * DAY_MS);
  put('older.jsonl', ['{}'], 30 * DAY_MS + 1000);
  await cleanupOldTimelineFiles(context);
  expect(['month.jsonl', 'older.jsonl', 'old-running.archive.jsonl'].map((n) => existsSync(join(folder, n)))).toEqual([
    true,
    false,
    true,
  ]);
});

test('a clock that is far ahead takes nothing away', async () => {
  put('a.archive.jsonl', [meta('a'), turn(1)]);
  put('a.jsonl', ['{}']);
  const { context: ahead, clock } = agentContext({ trashClock: { usedAt: now, keptUntil: 0 } });
  // By this clock both files are 400 days old, past either limit, yet they have to survive because
  // the clock was last used at `now`.
  clock.now = new Date(now + 400 * DAY_MS);
  const { userData } = context;
  // The folder of this test is put into the other context, so both cleanups look at the files
  // written above.
  expect(await new Archives({ ...ahead, userData }, () => running).list()).toMatchObject({
    sessions: [{ taskId: 'a' }],
  });
  await cleanupOldTimelineFiles({ ...ahead, userData });
  expect(readdirSync(folder)).toHaveLength(2);
});

test('a deleted conversation leaves nothing of its tasks, and takes nothing of others', async () => {
  const of = (taskId: string, sessionId: string) => JSON.stringify({ ...JSON.parse(meta(taskId)), sessionId });
  put('a.archive.jsonl', [of('a', 's1'), turn(1)]);
  put('b.archive.jsonl', [of('b', 's2'), turn(1)]);
  for (const name of ['a', 'b', 'c']) put(`${name}.jsonl`, ['{}']);
  // One untold memory fragment for each conversation; only that of "s1" may go.
  const kept = ['s1', 's2'].map((sessionId) => {
    const path = join(context.userData, 'memory/untold', `${sessionId}.json`);
    keepFragment(path, { transcript: '用户：要离婚', dateStr: '2026-03-05', sessionId });
    return path;
  });
  const before = '[2026-03-05 10:00:00] [info] 启动\n';
  const other = '[2026-03-05 10:02:00] [info] [b] 买菜\n';
  // An entry of two lines: the indented second one has no tag of its own and must go with the
  // first.
  const own = '[2026-03-05 10:01:00] [info] [子Agent:1] [c] [Agent] 任务开始 离婚\n  第二行\n';
  mkdirSync(join(context.userData, 'logs'));
  writeFileSync(join(context.userData, 'logs/agent.log'), before + own + other + own);
  // "a" is found by the session in its archive, "c" has only a journal and is named here. "../b"
  // must not reach the files of "b", and an unknown name does no harm.
  expect(await archives.forgetConversation('s1', ['c', '../b', 'gone'])).toEqual({ success: true });
  expect(readFileSync(join(context.userData, 'logs/agent.log'), 'utf8')).toBe(before + other);
  expect(readdirSync(folder).sort()).toEqual(['b.archive.jsonl', 'b.jsonl']);
  expect(kept.map((path) => existsSync(path))).toEqual([false, true]);
});
