/*
 * Checks when the model gets a rarely needed tool's full manual. A scripted model server makes a
 * real run call one tool three times; the last request it received then shows both the shortened
 * tool entry and every answer that the model was given.
 */
import { afterAll, expect, test } from 'vitest';
import { agentRun } from '../../../../testing/agent-run';
import { startModelServer } from '../../../../testing/servers/chat-model';
import { ToolRegistry } from '../../tools/main/registry';
import { Tool } from '../../tools/main/tool';

const server = await startModelServer();
afterAll(() => server.close());

const MANUAL = '【json_query 的用法】\n很长的说明\n- source：哪个文件\n- source.name：它的名字';

test('a tool that few tasks need is listed with one line, and tells the rest with its first answer, also a refusal', async () => {
  const toolRegistry = new ToolRegistry();
  const source = { type: 'object', description: '哪个文件', properties: { name: { description: '它的名字' } } };
  toolRegistry.register(
    new Tool({
      name: 'json_query',
      description: '很长的说明',
      brief: '查 JSON',
      inputSchema: { properties: { source }, required: ['source'] },
      implementation: ({ source }) => ({ source, description: '1' }),
    }),
  );
  const call = (args: object) => ({ name: 'json_query', args });
  // As JSON this is 61 characters, above the 40 from which `toldResult` drops a value that repeats
  // an argument; the `{}` of the third call has 2 and stays.
  const long = { name: '长'.repeat(50) };
  // The first call lacks the required `source` and fails, yet its answer carries the manual. The
  // second call of the same reply goes without, because `knows` also searches the answers gathered
  // before it.
  server.answer({ calls: [call({}), call({ source: long })] }, { calls: [call({ source: {} })] }, { text: ['好'] });
  await agentRun(server, { toolRegistry }).runtime.run('查');
  const { tools, messages } = server.requests.at(-1)!.body;
  expect(tools?.find((tool) => tool.function.name === 'json_query')?.function).toEqual({
    name: 'json_query',
    description: '查 JSON',
    parameters: {
      type: 'object',
      properties: { source: { type: 'object', properties: { name: {} } } },
      required: ['source'],
    },
  });
  const answers = messages.filter(({ role }) => role === 'tool').map(({ content }) => JSON.parse(String(content)));
  expect(answers.map(({ success, manual, data }) => [success, manual, data])).toEqual([
    [false, MANUAL, null],
    // Its own words are no news to the model.
    [true, undefined, { description: '1' }],
    [true, undefined, { source: {}, description: '1' }],
  ]);
});
