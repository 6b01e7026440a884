/*
 * Lets a scripted model ask for ten calls in a single reply, each bound to fail, and checks that
 * the run raises no confirmation and that every failure goes back to the model as a tool result.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { agentContext, agentRun } from '../../../../testing/agent-run';
import { startModelServer } from '../../../../testing/servers/chat-model';
import { TASK_TOOLS } from '../../tasks/main/task-tools';
import { ToolRegistry } from '../../tools/main/registry';

const server = await startModelServer();
afterAll(() => server.close());

test('nobody is asked for what is known to fail; the model hears why', async () => {
  const app = agentContext();
  mkdirSync(app.workDir, { recursive: true });
  for (const name of ['a.txt', 'b.txt']) writeFileSync(join(app.workDir, name), 'a');
  const toolRegistry = new ToolRegistry();
  for (const TaskTool of TASK_TOOLS) toolRegistry.register(new TaskTool());
  // Each row holds a tool, its arguments and a piece of the expected reason. The rows lean on the
  // folder made above: c.txt is absent, b.txt stands in the way of the move, and a.txt holds only
  // "a", so "x" is not found.
  const calls: [string, object, string][] = [
    ['file_delete', { path: 'c.txt' }, '路径不存在'],
    ['file_move', { source: 'a.txt', destination: 'b.txt' }, 'b.txt 已经有了'],
    ['file_edit', { file_path: 'a.txt', old_string: 'x', new_string: 'y' }, '未找到要替换的文本'],
    ['file_write', { file_path: '总结.docx', content: '总结' }, 'python-docx'],
    ['run_subagent', { mode: 'parallel', tasks: Array(6).fill({ prompt: 'a' }) }, '单次最多并行 5 个'],
    ['run_workflow', { script: 'return (' }, '语法错误'],
    ['browser', { action: 'click' }, '定位目标缺失'],
    ['terminal', { action: 'write', sessionId: 'no', input: 'y' }, '不存在或已关闭'],
    ['package_install', { action: 'install', packages: ['git+https://a.example/b'], manager: 'npm' }, '已拒绝 URL'],
    ['create_skill', { skill_name: '周报', content: '短' }, '技能内容过短'],
  ];
  server.answer({ calls: calls.map(([name, args]) => ({ name, args })) }, { text: ['好'] });
  // Both confirmations are on; otherwise an empty list of requests would prove nothing.
  const { runtime, all } = agentRun(server, { app, toolRegistry, requireConfirmWrite: true, requireConfirmExec: true });
  expect(await runtime.run('做')).toMatchObject({ success: true });
  expect(all('confirm_request')).toEqual([]);
  const { messages = [] } = server.requests.at(-1)!.body;
  const told = messages.filter(({ role }) => role === 'tool').map(({ content }) => String(content));
  // The comparison covers length and order as well, so results must come back one for each call,
  // in the order of the calls.
  expect(told).toEqual(calls.map(([, , reason]) => expect.stringContaining(reason)));
});
