/*
 * Takes a small task through a model service that refuses one kind of request, once for each entry
 * of REFUSALS. A run is stopped in the middle of a tool call, resumed from the archive it left on
 * disk, and has to end with a result and a memory note. A plan is then made with the same
 * settings. The steps build on each other: the resumed run needs the files of the stopped one, so
 * both share one app and one sessions folder.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { agentContext, agentRun, apiConfigOf, toolContext } from '../../../../testing/agent-run';
import { type Script, startModelServer } from '../../../../testing/servers/chat-model';
import { picky, REFUSALS } from '../../../../testing/servers/picky-model';
import { ToolRegistry } from '../../tools/main/registry';
import { Tool } from '../../tools/main/tool';
import { PlanMode } from '../../tools/task/main/plan/plan-mode';

const server = await startModelServer();
afterAll(() => server.close());

const kind = { enum: ['a', 'b'] };
function registry(): ToolRegistry {
  const tools = new ToolRegistry();
  const add = (name: string, implementation: () => unknown, inputSchema = {}) =>
    tools.register(new Tool({ name, description: name, implementation, inputSchema }));
  for (let i = 0; i < 130; i++) add(`mcp__a__${i}`, () => 1, { properties: { kind } });
  add('file_read', () => '正文');
  // This promise never settles, so the run stays inside the call until it is stopped.
  add('bash', () => new Promise(() => {}));
  return tools;
}

const call = (name: string): Script => ({ calls: [{ name, args: {} }], thinking: ['想'] });
let services = 0;

test.each(Object.entries(REFUSALS))('a task gets to its end with a service that refuses %s', async (_name, refusal) => {
  const app = agentContext();
  const sessionsDir = join(app.userData, 'agent-sessions');
  // Cases get addresses ending in /1, /2 and so on, so nothing kept by address passes from one
  // case to the next.
  const url = `${server.url}/${++services}`;
  const apiConfig = { ...apiConfigOf({ url }), thinkingEnabled: true, thinkingProvider: 'qianwen' };
  // Answers are used up in order and the last one repeats: of two, the first is given once and the
  // second from then on.
  const accepts = (...answers: Script[]): Script =>
    picky([{ refuses: refusal.refuses, says: refusal.says[0]! }], (request) => {
      const answer = answers.length > 1 ? answers.shift()! : answers[0]!;
      return typeof answer === 'function' ? answer(request) : answer;
    });
  const run = (more = {}) => agentRun({ url }, { app, sessionsDir, apiConfig, toolRegistry: registry(), ...more });

  server.answer(accepts({ calls: [{ name: 'file_read', args: {} }] }, call('file_read'), call('bash')));
  const first = run();
  const stopped = first.runtime.run('看看');
  // The third start is that of bash, which hangs. Stopping earlier would leave fewer calls in the
  // archive.
  await expect.poll(() => first.all('tool_start').length).toBe(3);
  first.runtime.stop();
  await stopped;

  server.answer(accepts(call('file_read'), { text: ['好了'] }));
  server.remember(accepts({ text: ['- 看过正文'] }));
  // Without the trim, a newline at the end would make the last line empty, and JSON.parse would
  // throw.
  const lines = readFileSync(join(sessionsDir, 'msg_1.archive.jsonl'), 'utf8').trim().split('\n');
  const { messages, turn } = JSON.parse(lines.at(-1)!);
  const resume = { taskId: 'msg_1', messages, turns: turn, prompt: '看看', sessionId: 's' };
  expect(await run({ resume }).runtime.run('继续，但简短一点')).toMatchObject({ success: true, result: '好了' });
  expect(readFileSync(join(app.userData, 'memory/daily/2026-03-05.md'), 'utf8')).toContain('看过正文');

  server.answer(accepts({ text: ['{"task_summary":"好","steps":[]}'] }));
  const plan = new PlanMode(toolContext({ apiConfig })).generatePlan('看看');
  expect(await plan).toMatchObject({ success: true, plan: { task_summary: '好' } });
});
