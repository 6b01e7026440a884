/*
 * Runs the code tools inside whole agent runs, with a local server playing the model, and checks
 * which calls stop for the user's confirmation. Each test queues the model's answers first, starts
 * a run, then resolves the questions in the order they come. What the model was told is read from
 * the last request the server received.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { agentContext, agentRun } from '../../../../../testing/agent-run';
import { startModelServer } from '../../../../../testing/servers/chat-model';
import { repository } from '../../../../../testing/tool-run';
import { TASK_TOOLS } from '../../../tasks/main/task-tools';
import { ToolRegistry } from '../../main/registry';
import { BashTool } from '../../shell/main/bash-tool';

/**
 * Both tests share this server, so each must use up the answers it queues.
 */
const server = await startModelServer();
afterAll(() => server.close());

test('a task looks at a project without a question, and asks before it runs or installs anything', async () => {
  const app = agentContext();
  const files = {
    'package.json': '{"name":"app","scripts":{"test":"node --test"},"dependencies":{"alpha":"1.0.0"}}',
    'src/a.test.js': "require('node:test')('adds', () => {});",
    '账单.json': '[{"amount":3},{"amount":4}]',
  };
  // The folder has to exist before the loop writes a file into it.
  mkdirSync(join(app.workDir, 'src'));
  for (const [name, text] of Object.entries(files)) writeFileSync(join(app.workDir, name), text);
  execFileSync('git', ['init', '-q'], { cwd: app.workDir });
  const toolRegistry = new ToolRegistry();
  for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());
  // The order matters: the first six calls must pass without a question, and the checks below find
  // results by their position here.
  const calls: [string, object][] = [
    ['git_status', {}],
    ['git_diff', { file_path: '账单.json' }],
    ['json_query', { source: '账单.json', aggregate: { field: 'amount', ops: ['sum'] } }],
    ['dep_tree', { action: 'unused' }],
    ['code_review', { path: 'src' }],
    ['analyze_error', { tool_name: 'bash', error: 'x' }],
    ['dep_tree', { action: 'outdated' }],
    ['run_tests', {}],
    ['package_install', { action: 'install', packages: ['alpha'] }],
  ];
  // One tool call for each turn of the model, then a text that ends the run.
  server.answer(...calls.map(([name, args]) => ({ calls: [{ name, args }] })), { text: ['好了'] });
  const { runtime, all, next } = agentRun(server, { app, toolRegistry, requireConfirmExec: true });
  const run = runtime.run('看看这个项目');
  expect(await next('confirm_request')).toMatchObject({
    toolName: 'bash',
    args: { command: expect.stringContaining('npm outdated') },
  });
  // The run is held at its first question now, so exactly the six calls before it have completed.
  expect(all('tool_complete').map(({ toolName }) => toolName)).toEqual(calls.slice(0, 6).map(([name]) => name));
  // Refusing one call doesn't end the run: the model's next turn brings the next question.
  runtime.resolveConfirmation(false);
  expect(await next('confirm_request')).toMatchObject({ toolName: 'run_tests' });
  runtime.resolveConfirmation(true);
  expect(await next('confirm_request')).toMatchObject({ toolName: 'package_install', riskLevel: 'high' });
  runtime.resolveConfirmation(false);
  expect(await run).toMatchObject({ success: true });
  // The last request carries the whole conversation, so its tool messages stand in the order of
  // the calls.
  const told = server.requests
    .at(-1)!
    .body.messages.filter(({ role }) => role === 'tool')
    .map(({ content }) => String(content));
  expect(told[0]).toContain('账单.json');
  // Position 2 is json_query: the amounts 3 and 4 add up to 7.
  expect(told[2]).toContain('"sum":7');
  // Position 7 is run_tests, the one call that was confirmed; the project holds a single test.
  expect(told[7]).toContain('"tests_passed":1');
  expect(told[8]).toContain('"denied":true');
});

test('a diff of the whole project runs without a question, unless a changed .env is part of it', async () => {
  const { workDir, git, add } = repository({ '.env': 'KEY=1', 'a.txt': '1' });
  const toolRegistry = new ToolRegistry();
  toolRegistry.register(new BashTool());
  // awk prints the variable between "token:" and a full stop, so a command that doesn't get the
  // variable prints "token:.".
  const command = `git diff; awk 'BEGIN{print "token:" ENVIRON["MY_TOKEN"] "."}'`;
  const diff = { calls: [{ name: 'bash', args: { command } }] };
  // Has to be set before the run, so that the test's own process holds a value that could leak.
  vi.stubEnv('MY_TOKEN', 'token of the user');
  add('a.txt', '2');
  server.answer(diff, { text: ['好了'] });
  // The repository takes the place of the context's own work folder.
  const app = { ...agentContext(), workDir };
  const grants = { exec: true };
  const quiet = agentRun(server, { app, toolRegistry, sessionPermissions: grants });
  await quiet.runtime.run('改了什么');
  expect(quiet.all('confirm_request')).toEqual([]);
  // The diff's added line shows that the command ran, and "token:." that the variable was empty
  // for it.
  expect(JSON.stringify(server.requests.at(-1)!.body)).toMatch(/\+2.*token:\./);
  vi.unstubAllEnvs();

  add('.env', 'KEY=2');
  // Staged, the change is still part of "git diff HEAD", which compares with the last commit.
  git('add', '.env');
  server.answer({ calls: [{ name: 'bash', args: { command: 'git diff HEAD' } }] }, { text: ['好了'] });
  const careful = agentRun(server, { app, toolRegistry, sessionPermissions: grants });
  const run = careful.runtime.run('改了什么');
  expect(await careful.next('confirm_request')).toMatchObject({
    toolName: 'bash',
    reason: expect.stringContaining('密钥'),
  });
  careful.runtime.resolveConfirmation(false);
  await run;
  // After the refusal, neither the old nor the new value of the key may be in what the model is
  // sent.
  expect(JSON.stringify(server.requests.at(-1)!.body)).not.toContain('KEY=');
});
