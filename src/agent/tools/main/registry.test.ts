/*
 * Checks the registry's memory for repeated calls, the keys of that memory and the handling of
 * tool names. The tools are stand-alone fakes under real names, because the registry looks up by
 * name whether a result may be kept and whether a call clears the memory. Each test gets its own
 * registry and list of calls, so nothing kept passes from one test to the next.
 */
import { expect, test } from 'vitest';
import { toolContext } from '../../../../testing/agent-run';
import { resultKey, ToolRegistry } from './registry';
import { Tool, type ToolConfig } from './tool';
import { toolUsed } from './tool-used';

const context = toolContext({ toolRegistry: new ToolRegistry() });

/** A registry whose tools count their calls. */
function setUp(implementation: ToolConfig['implementation'] = () => 'text') {
  const registry = new ToolRegistry();
  const calls: string[] = [];
  for (const name of ['file_read', 'file_list', 'grep', 'file_write', 'search_replace', 'mcp__disk__write'])
    registry.register(
      new Tool({
        name,
        description: '',
        // The name is noted before the work begins, so a call that fails counts as well. An answer
        // from memory never comes here.
        implementation(...given) {
          calls.push(name);
          return implementation(...given);
        },
      }),
    );
  return { registry, calls, run: (name: string, args = {}) => registry.execute(name, args, context) };
}

// The second read gets the very object of the first, and `toolUsed` hears of it all the same:
// `used` has one `file_read` more than `calls`. Both `file_list` calls run.
test('a reading call is answered from memory until something is written', async () => {
  const { run, calls } = setUp();
  const used: string[] = [];
  const stop = toolUsed.add((name) => used.push(name));
  const first = await run('file_read', { path: 'a' });
  expect(await run('file_read', { path: 'a' })).toBe(first);
  await run('file_write');
  await run('file_read', { path: 'a' });
  await run('file_list');
  await run('file_list');
  stop();
  expect(calls).toEqual(['file_read', 'file_write', 'file_read', 'file_list', 'file_list']);
  expect(used).toEqual(['file_read', ...calls]);
});

// The failed first call runs again as the second; that one succeeds and answers the third, which
// makes two calls.
test('a failure is not kept', async () => {
  let fails = true;
  const { run, calls } = setUp(() => ({ success: !fails }));
  await run('file_read');
  fails = false;
  await run('file_read');
  await run('file_read');
  expect(calls).toEqual(['file_read', 'file_read']);
});

// A command may have changed a file before it failed, so the memory is cleared whatever the
// result.
test.each(['search_replace', 'mcp__disk__write'])('after %s, also a failed one, files are read anew', async (name) => {
  const { run, calls } = setUp((args) => ({ success: !args.fails }));
  await run('file_read');
  await run(name, { fails: true });
  await run('file_read');
  expect(calls).toEqual(['file_read', name, 'file_read']);
});

test('fifty results are kept, the latest used ones, and none above 10 KB', async () => {
  const { run, calls } = setUp((args) => 'x'.repeat(Number(args.length ?? 0)));
  // These fill the memory with n from 0 to 49. Asking for 0 again makes it the newest, so n = 50
  // pushes out 1 and not 0.
  for (let n = 0; n < 50; n++) await run('grep', { n });
  await run('grep', { n: 0 });
  await run('grep', { n: 50 });
  calls.length = 0;
  await run('grep', { n: 0 });
  expect(calls).toEqual([]);
  await run('grep', { n: 1 });
  expect(calls).toEqual(['grep']);
  // The text alone is just at the limit, but its JSON is longer, so neither call is kept: 1 + 2
  // calls.
  await run('grep', { length: 10_240 });
  await run('grep', { length: 10_240 });
  expect(calls).toHaveLength(3);
});

test('a long call counts by the hash of its text', () => {
  // The name and the empty JSON take 13 characters, so args(200) holds 187 and its key is exactly
  // the longest that stays plain.
  const args = (length: number) => ({ a: 'x'.repeat(length - 'grep:{"a":""}'.length) });
  expect(resultKey('grep', args(200))).toHaveLength(200);
  expect(resultKey('grep', args(201))).toMatch(/^grep:h[0-9a-z]+:len201$/);
  // The order of the arguments is part of the key; the same call written differently merely runs
  // once more.
  expect(resultKey('grep', { a: 1, b: 2 })).not.toBe(resultKey('grep', { b: 2, a: 1 }));
});

test('only registered names run, to the letter', async () => {
  const { run, registry } = setUp();
  expect(await run('File_Read')).toEqual({ success: false, error: 'Unknown tool: File_Read', data: null });
  // A name that is taken keeps its place in the Map, so the new tool still comes first.
  registry.register(new Tool({ name: 'file_read', description: 'new', implementation: () => 1 }));
  expect(registry.getAllAPIFormat().map((tool) => tool.function.name)).toEqual([
    'file_read',
    'file_list',
    'grep',
    'file_write',
    'search_replace',
    'mcp__disk__write',
  ]);
  expect([registry.unregister('grep'), registry.unregister('grep'), registry.get('grep')]).toEqual([true, false, null]);
});
