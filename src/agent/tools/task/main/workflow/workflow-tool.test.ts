/*
 * Runs small scripts through the whole tool against a pool whose sub-agents answer each prompt
 * with 查到了 and the prompt itself, so that a result shows which prompts arrived. The cases cover
 * the forms a script may take, when `replies` are added to the result, how the arguments of
 * `agent` become a prompt, and that a script's unawaited work is waited for.
 */
import { expect, test } from 'vitest';
import { scriptedPool, toolContext } from '../../../../../../testing/agent-run';
import { WorkflowTool } from './workflow-tool';

const subAgentPool = scriptedPool((prompt) => ({ result: `查到了${prompt}` }));
const run = (script: string) => new WorkflowTool().call({ script }, toolContext({ subAgentPool }));

test.each([
  ['return await agent("茶")'],
  ['await agent("茶");'],
  ['async () => agent("茶")'],
  ['async function main() {\n  return agent("茶");\n}'],
  ['async function main() {\n  return agent("茶");\n}\n\nmain();'],
])('%s gives what its sub-agent has found', async (script) => {
  const result = await run(script);
  expect(result).toMatchObject({ success: true, result: '查到了茶', agents: 1 });
  // The result already carries the text, so it isn't given twice.
  expect(result).not.toHaveProperty('replies');
});

test.each([
  ['returns nothing', 'const found = await agent("茶");\nlog(found)', true],
  ['fails afterwards', 'JSON.parse(await agent("茶")); return 1', false],
  ['fails in a function', 'const main = async () => { JSON.parse(await agent("茶")); };\nmain();', false],
  ['doesn’t wait for them', 'agent("茶"); return "都派出去了"', true],
])('what sub-agents have found stays when the script %s', async (_name, script, success) => {
  expect(await run(script)).toMatchObject({ success, replies: [{ prompt: '茶', reply: '查到了茶' }] });
});

test.each([
  ['agent("总结", { context: "茶叶分六类", maxTurns: 5, label: "茶" })', '总结\n\ncontext: 茶叶分六类'],
  ['agent({ prompt: "总结", label: "茶", texts: ["红茶"] })', '总结\n\ntexts: ["红茶"]'],
])('a sub-agent is told all that a script gives it: %s', async (script, told) => {
  expect(await run(script)).toMatchObject({ success: true, result: `查到了${told}` });
});

test('what a script says behind the text of a sub-agent isn’t dropped', async () => {
  const error = expect.stringContaining('写进那一段文字');
  // `agents` is 0 because the call fails before a request reaches the engine.
  expect(await run('return agent("总结", "茶叶分六类")')).toMatchObject({ success: false, error, agents: 0 });
});

test('a script is over when all that it has begun is', async () => {
  const script = '[1, 2, 3, 4, 5, 6].forEach(async (n) => agent(await agent(n) + "，再查"));\nlog("派完了")';
  const { agents, replies } = await run(script);
  // Six agents that each lead to one more, none awaited by the script: 12 in all, below the
  // default limit of 20.
  expect(agents).toBe(12);
  expect(replies).toContainEqual({ prompt: '查到了6，再查', reply: '查到了查到了6，再查' });
  const filled = 'const found = [];\n["茶", "酒"].map(async (name) => found.push(await agent(name)));\nreturn found';
  // `found` is still empty when the script returns it; both names are in it only if the result is
  // read after the agents have finished.
  expect(await run(filled)).toMatchObject({ result: ['查到了茶', '查到了酒'] });
});
