/*
 * Runs tools in a workspace that has been renamed away, and expects an error that says so and no
 * new folder in its place.
 */
import { existsSync, renameSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { TASK_TOOLS } from '../../tasks/main/task-tools';

/**
 * One instance of each tool, found by its name and shared by the cases.
 */
const tools = new Map(TASK_TOOLS.map((TaskTool) => new TaskTool()).map((tool) => [tool.name, tool]));

test.each<[string, object]>([
  ['file_write', { file_path: '报告.md', content: 'a' }],
  ['file_edit', { file_path: 'a.md', old_string: '', new_string: 'a' }],
  ['file_mkdir', { path: 'new' }],
  ['file_list', {}],
  ['glob', { pattern: '*.md' }],
  ['grep', { pattern: 'a' }],
  ['file_search', { query: 'a' }],
  ['bash', { command: 'ls' }],
  ['run_tests', {}],
  ['git_status', {}],
  ['save_memory', { description: 'a', type: 'user', content: 'b' }],
])('%s makes no project folder anew that is gone, and says so', async (name, args) => {
  const { call, workDir } = workspace({ 'a.md': '' });
  // Moved only after the setup, so the tool's context still names the old path.
  renameSync(workDir, `${workDir}-moved`);
  expect((await call(tools.get(name)!, { ...args })).error).toContain('不在了');
  // A message alone isn't enough: a tool that creates missing parent folders could have made the
  // path again.
  expect(existsSync(workDir)).toBe(false);
});
