/*
 * Drives a real SubAgentPool with fake runtimes that don't end by themselves, so each test decides
 * when and in which order sub-agents finish. Starting a sub-agent puts its prompt and an `end`
 * function into `runs`, in order of starting, and a test picks a run by that place. What the pool
 * reports comes back through `events`, its status and its results. Since a batch or chain starts
 * its next run only after an earlier one has ended, tests poll `runs` before they end a later one.
 */
import { expect, test } from 'vitest';
import type { AgentProgressEvent, AgentRunResult } from '../../../shell/bridge/shared/types';
import type { ToolContext } from './context';
import type { Runtime } from './runtime';
import { SubAgentPool, type SubAgentTask } from './sub-agent-pool';

type Run = { prompt: string; end(outcome: Partial<AgentRunResult>): void };

/** A pool whose sub-agents end when the test says so. */
function startPool({ abortSignal = new AbortController().signal } = {}) {
  const runs: Run[] = [];
  const events: AgentProgressEvent[] = [];
  const pool = new SubAgentPool({
    onProgress: (event) => events.push(event),
    createRuntime({ onProgress }) {
      // Replaced before `createRuntime` returns, because a promise calls its executor at once.
      let end: Run['end'] = () => {};
      const ended = new Promise<AgentRunResult>((resolve) => {
        // Only the first call counts: a promise settles once, so a `stop` after an `end` changes
        // nothing.
        end = (outcome) => resolve({ success: true, turns: 1, elapsedTime: 5, ...outcome });
      });
      const run = (prompt: string): Promise<AgentRunResult> => {
        runs.push({ prompt, end });
        const event: AgentProgressEvent = { type: 'turn_start', turns: 1, maxTurns: 9 };
        onProgress(event, event);
        return prompt === 'broken' ? Promise.reject(new Error('坏了')) : ended;
      };
      return { run, stop: () => end({ success: false, error: 'stopped' }) } as unknown as Runtime;
    },
  });
  const context = { workDir: '/work', hiddenSkills: [], abortSignal } as unknown as ToolContext;
  return { pool, context, runs, events, prompts: () => runs.map(({ prompt }) => prompt) };
}
const tasks = (...prompts: string[]): SubAgentTask[] => prompts.map((prompt) => ({ prompt }));
const texts = (results: AgentRunResult[]) => results.map(({ result, error }) => result ?? error);

test('a batch keeps three running, and gives the results in the order of its tasks', async () => {
  const { pool, context, runs, prompts } = startPool();
  const batch = pool.runParallel(tasks('a', 'b', 'c', 'd', 'e'), context);
  await expect.poll(() => prompts()).toEqual(['a', 'b', 'c']);
  // `total` is 3 and not 5, since a batch counts a task only when its turn comes; 'd' and 'e'
  // still wait for a place.
  expect(pool.getStatus()).toMatchObject({ running: 3, completed: 0, total: 3, agents: [{ prompt: 'a' }, {}, {}] });
  runs[1]!.end({ result: 'B' });
  await expect.poll(() => prompts()).toEqual(['a', 'b', 'c', 'd']);
  // Place 3 is 'd', which took the place of 'b'. It ends before 'a' and 'c', yet its result has to
  // come fourth.
  for (const place of [3, 0, 2]) runs[place]!.end({ result: `${place}` });
  await expect.poll(() => runs).toHaveLength(5);
  runs[4]!.end({ success: false, error: 'no' });
  expect(texts(await batch)).toEqual(['0', 'B', '2', '3', 'no']);
  expect(pool.unclaimed()).toEqual([]);
});

test('what nobody waited for is handed out once, also when a batch ran meanwhile', async () => {
  const { pool, context, runs } = startPool();
  const ids = ['x', 'x'].map((id) => pool.startAgent(id, { prompt: id }, context));
  expect(ids).toEqual(['x', 'x-2']);
  const single = pool.runSingle('s', { prompt: 's' }, context);
  runs[0]!.end({ result: 'late' });
  runs[2]!.end({ result: 'mine' });
  expect((await single).result).toBe('mine');
  // 'x' has ended and 'x-2' still runs; both stay until somebody takes them. 's' isn't among them,
  // as its own call waited for it.
  expect(pool.unclaimed().map(({ id }) => id)).toEqual(['x', 'x-2']);

  runs[1]!.end({ result: 'second' });
  // Sorted, because results are handed out as they end, not in the order of starting.
  expect(texts((await pool.takeUnclaimed()).map(({ result }) => result)).sort()).toEqual(['late', 'second']);
  expect([await pool.takeUnclaimed(), await pool.waitForOne()]).toEqual([[], { id: null, result: null }]);
});

test('each step of a chain reads the one before; a failed one fails the chain, and the next one knows', async () => {
  const { pool, context, runs, prompts } = startPool();
  const chain = pool.runPipeline(tasks('one', 'two', 'three'), context);
  for (const [place, outcome] of [
    { result: 'found' },
    { success: false, error: '没找到' },
    { result: 'end' },
  ].entries()) {
    await expect.poll(() => runs).toHaveLength(place + 1);
    runs[place]!.end(outcome);
  }
  // The last step's result is kept although step 2 failed; one error is enough to make `success`
  // false.
  expect(await chain).toMatchObject({ success: false, result: 'end', errors: ['第 2 步：没找到'] });
  expect(prompts()).toEqual([
    'one',
    'two\n\n【上一步的结果】\nfound',
    expect.stringMatching(/^three\n\n【上一步没有做成/),
  ]);
});

test('a stop ends batches and chains with what still waits; later ones work until the run itself has ended', async () => {
  const running = new AbortController();
  const { pool, context, runs, prompts } = startPool({ abortSignal: running.signal });
  const batch = pool.runParallel(tasks('a', 'b', 'c', 'd', 'e'), context);
  const chain = pool.runPipeline(tasks('one', 'two'), context);
  // Three of the batch and the first step of the chain: a chain doesn't wait for the batch's
  // limit.
  await expect.poll(() => runs).toHaveLength(4);
  pool.stopAll();
  expect(pool.runningAgents.size).toBe(0);
  // The first three were running and end through their runtime's `stop`; 'd' and 'e' never got a
  // runtime, so the pool itself answers for them.
  expect(texts(await batch)).toEqual(['stopped', 'stopped', 'stopped', '任务已取消', '任务已取消']);
  expect(await chain).toMatchObject({ success: false, result: null });
  expect(prompts()).toEqual(['a', 'b', 'c', 'one']);

  // `stopAll` has put a new stop signal in place, and the context's own signal hasn't fired yet,
  // so this one may start.
  const later = pool.runSingle('later', { prompt: 'later' }, context);
  runs.at(-1)!.end({ result: 'fine' });
  expect((await later).result).toBe('fine');
  running.abort();
  expect(await pool.runSingle('never', { prompt: 'never' }, context)).toMatchObject({ success: false });
  expect(() => pool.startAgent('never', { prompt: 'never' }, context)).toThrow('任务已取消');
  // Four from before the stop and 'later'; the refused ones fail before a runtime is made.
  expect(runs).toHaveLength(5);
});

test('events carry the id; a run that breaks is a result like any other', async () => {
  const { pool, context, events } = startPool();
  expect(await pool.runSingle('odd', { prompt: 'broken' }, context)).toMatchObject({ success: false, error: '坏了' });
  expect(events).toEqual([{ agentId: 'odd', type: 'turn_start', turns: 1, maxTurns: 9 }]);
});
