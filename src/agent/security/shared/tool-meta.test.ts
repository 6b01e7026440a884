/*
 * Checks the table of tool facts for rules that no single row shows. Most tests collect names by
 * category or flag and compare them with lists, so a row that breaks a rule appears by name in the
 * failure. The last one starts from the tool classes and looks for gaps in the table.
 */
import { expect, test } from 'vitest';
import { OWN_TOOLS } from '../../loop/main/own-tools';
import { TASK_TOOLS } from '../../tasks/main/task-tools';
import { buildCategorySet, buildFlagSet, getToolMeta, TOOL_META } from './tool-meta';

test('only what reads may run beside its like, or be answered from what is kept', () => {
  const reading = new Set([...buildCategorySet('read'), ...buildCategorySet('network')]);
  const flagged = [...buildFlagSet('parallelSafe'), ...buildFlagSet('cacheable')];
  // With no flagged names at all, the next check would pass without testing anything.
  expect(flagged).toContain('file_read');
  expect(flagged.filter((name) => !reading.has(name))).toEqual([]);
});

test('writing, editing and commands make kept results worthless', () => {
  for (const name of ['file_write', 'file_edit', 'bash']) expect(buildFlagSet('invalidatesCache')).toContain(name);
});

test('a sub-agent gets nothing that deletes, runs commands, hands work on or reads the user’s records', () => {
  const kept = ['file_delete', 'bash', 'terminal', 'package_install', 'claude_code', 'run_subagent', 'run_workflow'];
  const more = ['browser', 'http_request', 'mcp_manage', 'read_app_data', 'list_app_data_keys'];
  expect(buildFlagSet('mainOnly')).toEqual(new Set([...kept, ...more]));
});

test('a name counts in any letter case, an inherited one is none', () => {
  expect(getToolMeta('File_Read')).toBe(TOOL_META.get('file_read'));
  // On a plain object `constructor` would be found through the prototype; the Map holds only the
  // rows.
  for (const name of ['ask_user', 'mcp__github__search', 'constructor', '']) expect(getToolMeta(name)).toBeNull();
});

test('each tool but the question to the user has its row: without one, no lock, snapshot or path rule covers its files', () => {
  const names = [...TASK_TOOLS, ...OWN_TOOLS].map((ToolClass) => new ToolClass().name);
  expect(names.filter((name) => !TOOL_META.has(name))).toEqual(['ask_user']);
  expect(names.filter((name) => !getToolMeta(name)?.label)).toEqual(['ask_user']);
});
