import { expect, test } from 'vitest';
import { scriptedPool, toolContext } from '../../../../../../e2e/harness/agent-run';
import { WorkflowTool } from './workflow-tool';

const subAgentPool = scriptedPool((prompt) => ({ result: `查到了${prompt}` }));
const run = (script: string) => new WorkflowTool().call({ script }, toolContext({ subAgentPool }));

test.each([
  ['return await agent("茶")'],
  ['await agent("茶");'],
  ['async () => agent("茶")'],
  ['async function main() {\n  return agent("茶");\n}'],
])('%s gives what its sub-agent has found', async (script) => {
  const result = await run(script);
  expect(result).toMatchObject({ success: true, result: '查到了茶', agents: 1 });
  expect(result).not.toHaveProperty('replies');
});

test.each([
  ['returns nothing', 'const found = await agent("茶");\nlog(found)', true],
  ['fails afterwards', 'JSON.parse(await agent("茶")); return 1', false],
])('what sub-agents have found stays when the script %s', async (_name, script, success) => {
  expect(await run(script)).toMatchObject({ success, replies: [{ prompt: '茶', reply: '查到了茶' }] });
});
