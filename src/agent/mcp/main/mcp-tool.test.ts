/*
 * Pins down what McpTool sends to a server: which fields may be left out, when a null is dropped,
 * and that nothing is sent once the task was stopped. The first tests replace the client with a
 * stub that records its calls. The last one puts a real McpClient over a fake fetch, so that a
 * long number can be followed from the model's text through ToolCallJoiner and the tool into the
 * request body, and back from the answer.
 */
import { expect, test, vi } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { ToolCallJoiner } from '../../../chat/models/shared/tool-calls';
import { McpClient } from './mcp-client';
import { McpTool } from './mcp-tool';
import { toolDefinitions } from './tools-manifest';

/** As current kits write them: what has a default stands under `required`, too. */
const properties = {
  url: { type: 'string' },
  scale: { type: 'string', enum: ['css', 'device'], default: 'css' },
  limit: { type: 'number' },
  parent: { anyOf: [{ type: 'string' }, { type: 'null' }] },
  owner: { type: ['string', 'null'] },
};
/**
 * Only `limit` is optional by this list; `scale` is on it in spite of its default.
 */
const inputSchema = { type: 'object', properties, required: ['url', 'scale', 'parent', 'owner'] };

// The last column holds either the arguments that reach the server or the error text. In the
// second case `scale` loses its null because its enum has none, and `limit` because its type is
// number. `parent` keeps it through anyOf, and `owner` through its list of types.
test.each<[string, object, object | string]>([
  [
    'a field with a default may be missing',
    { url: 'a', parent: 'p', owner: 'o' },
    { url: 'a', parent: 'p', owner: 'o' },
  ],
  [
    'null goes to the server only where it is a value',
    { url: 'a', scale: null, limit: null, parent: null, owner: null },
    { url: 'a', parent: null, owner: null },
  ],
  ['what the server needs is still asked for', { parent: null, owner: null }, 'Missing required parameter: url'],
  ['a missing field isn’t null', { url: 'a', owner: null }, 'Missing required parameter: parent'],
])('%s', async (_name, args, expected) => {
  const callTool = vi.fn(async (_tool: string, _args: object) => ({ content: [] }));
  const [definition] = toolDefinitions([{ name: 'shoot', inputSchema }]);
  const tool = new McpTool(definition!, {
    server: 's',
    name: 'mcp__s__shoot',
    label: '',
    reach: async () => ({ callTool }) as unknown as McpClient,
  });
  const { error } = await tool.call({ ...args }, toolContext());
  // After a refusal the stub has no recorded call, so the error must be looked at first. After a
  // success there is no error, and the recorded arguments are compared.
  expect(error ?? callTool.mock.calls[0]![1]).toEqual(expected);
});

test('a server that has started only after the stop hears of no call', async () => {
  const callTool = vi.fn(async () => ({ content: [] }));
  const stop = new AbortController();
  const [definition] = toolDefinitions([{ name: 'send', inputSchema: {} }]);
  const reach = async (): Promise<McpClient> => {
    // The stop falls while the tool waits for its connection, so only a check between reaching the
    // client and sending can catch it.
    stop.abort();
    return { callTool } as unknown as McpClient;
  };
  const tool = new McpTool(definition!, { server: 's', name: 'mcp__s__send', label: '', reach });
  expect(await tool.call({}, toolContext({ abortSignal: stop.signal }))).toMatchObject({ success: false });
  expect(callTool).not.toHaveBeenCalled();
});

test('numbers longer than a computer counts reach the server and come back with all their digits', async () => {
  // Beyond Number.MAX_SAFE_INTEGER, which has 16 digits. Doubles of this size lie 1024 apart, so a
  // plain JSON.parse would lose the last digits.
  const id = '7301234567890123456';
  const number = { anyOf: [{ type: 'integer' }, { type: 'null' }] };
  // The number stands directly in a field, in an array and behind a $ref that refers to itself.
  // `name` carries the same digits but is a string, and has to keep its quotes.
  const inputSchema = {
    type: 'object',
    properties: {
      id: number,
      ids: { type: 'array', items: number },
      order: { $ref: '#/$defs/Order' },
      name: { type: 'string' },
    },
    $defs: { Order: { type: 'object', properties: { id: { type: 'number' }, next: { $ref: '#/$defs/Order' } } } },
  };
  // The answer is written as text, so the id is in it as bare digits; a JavaScript number would
  // have lost them before they were sent.
  const server = ({ method, params }: { method: string; params: unknown }): string =>
    method === 'tools/call'
      ? `{"structuredContent":{"id":${id},"sent":${JSON.stringify(JSON.stringify(params))}}}`
      : '{}';
  const lines: string[] = [];
  const fetch = async (_url: string, { body }: RequestInit) => {
    lines.push(String(body));
    const message = JSON.parse(String(body));
    const answer = `{"jsonrpc":"2.0","id":${message.id},"result":${server(message)}}`;
    return new Response(answer, { headers: { 'content-type': 'application/json' } });
  };
  const client = new McpClient({
    name: 's',
    url: 'https://s.example',
    timeout: 1000,
    fetch: fetch as never,
    log: console,
  });
  await client.connect();
  const [definition] = toolDefinitions([{ name: 'find', inputSchema }]);
  const tool = new McpTool(definition!, { server: 's', name: 'mcp__s__find', label: '', reach: async () => client });

  const joiner = new ToolCallJoiner();
  const text = `{"id":${id},"ids":[${id},1],"order":{"id":${id},"next":{"id":${id}}},"name":"${id}"}`;
  joiner.take([{ id: 'a', function: { name: 'find', arguments: text } }]);
  const { data } = await tool.call(joiner.result()[0]!.args!, toolContext());
  // Compared as raw text, since parsing the request would round the very digits in question.
  expect(lines.at(-1)).toContain(`"arguments":${text}`);
  expect(data).toContain(id);
});
