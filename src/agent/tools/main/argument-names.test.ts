/*
 * Checks that tool calls are understood when a model uses other parameter names than the tool
 * declares. One map of tools by name serves both tests. The table only renames and validates
 * arguments, running nothing; the last test sends calls through a workspace and looks at the error
 * that comes back.
 */
import { expect, test } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { MCPManageTool } from '../../mcp/main/mcp-manage-tool';
import type { McpManager } from '../../mcp/main/mcp-manager';
import { TASK_TOOLS } from '../../tasks/main/task-tools';
import { NotifyTool } from '../task/main/notify-tool';

const plain = [...TASK_TOOLS, NotifyTool].map((TaskTool) => new TaskTool());
/**
 * `mcp_manage` is only renamed and validated here, so an empty object will do for its manager; a
 * case that runs the tool would need a working one.
 */
const tools = new Map([...plain, new MCPManageTool({} as McpManager)].map((tool) => [tool.name, tool]));

// Each row holds the tool, the arguments as given and as expected. The same word may mean
// different things: `path` becomes `dir_path` for `file_list`, but stays for `json_query`, which
// has a `path` itself. A `timeout` of 120 becomes 120000 while 120000 stays, and `timeoutMs` 900
// is only renamed.
test.each<[string, object, object]>([
  ['file_list', { path: 'src' }, { dir_path: 'src' }],
  ['file_read', { path: 'a' }, { file_path: 'a' }],
  ['file_read', { filePath: 'a' }, { file_path: 'a' }],
  ['glob', { glob: '*.js', dir_path: 'src' }, { pattern: '*.js', path: 'src' }],
  ['grep', { query: 'x', include: '*.js', '-i': true }, { pattern: 'x', glob: '*.js', case_insensitive: true }],
  ['file_search', { pattern: 'x', path: 'src', glob: '*.js' }, { query: 'x', dir_path: 'src', file_pattern: '*.js' }],
  [
    'search_replace',
    { search: 'a', pattern: '*.js', folder: '.' },
    { search: 'a', file_pattern: '*.js', directory: '.' },
  ],
  ['search_replace', { old_string: 'a', new_string: 'b', file_path: 'c' }, { search: 'a', replace: 'b', path: 'c' }],
  ['bash', { cmd: 'ls', timeout: 120 }, { command: 'ls', timeout_ms: 120_000 }],
  ['bash', { command: 'ls', timeout: 120_000 }, { command: 'ls', timeout_ms: 120_000 }],
  ['bash', { command: 'ls', timeoutMs: 900 }, { command: 'ls', timeout_ms: 900 }],
  ['file_move', { from: 'a', to: 'b' }, { source: 'a', destination: 'b' }],
  ['file_edit', { path: 'a', search: 'b', replace: 'c' }, { file_path: 'a', old_string: 'b', new_string: 'c' }],
  ['file_compare', { file1: 'a', file2: 'b' }, { left: 'a', right: 'b' }],
  ['file_compare', { source: 'a', target: 'b' }, { left: 'a', right: 'b' }],
  ['mcp_manage', { action: 'connect', name: 'github' }, { action: 'connect', server_name: 'github' }],
  ['notify', { title: '好了', message: '三件事' }, { title: '好了', body: '三件事' }],
  ['json_query', { file_path: 'a.json', path: 'b' }, { source: 'a.json', path: 'b' }],
])('%s understands %j', (name, given, named) => {
  const tool = tools.get(name)!;
  // Renaming gets a copy, so that the validation below still sees the names as the model wrote
  // them.
  expect(tool.nameArgs({ ...given })).toEqual(named);
  expect(tool.validateArgs(given)).toBeNull();
});

test('what nobody understands, or what says two things, is refused before anything happens', async () => {
  const { call } = workspace({ 'src/a.js': '' });
  const errorOf = async (name: string, args: object) => (await call(tools.get(name)!, { ...args })).error;
  expect(await errorOf('file_list', { depth: 2 })).toBe(
    'Unknown parameter "depth". This tool knows: dir_path, recursive',
  );
  expect(await errorOf('file_list', { path: 'src', dir_path: '.' })).toContain('mean the same here but differ');
  // Two names with an equal value don't contradict each other, and an unknown name with null
  // counts as not given.
  expect(await errorOf('file_list', { path: 'src', dir_path: 'src', depth: null })).toBeNull();
});
