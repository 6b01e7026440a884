/*
 * Checks which offered tool a model's misremembered name leads to, and what is proposed when it
 * leads to none.
 */
import { expect, test } from 'vitest';
import { meantTool, nearestTool } from './meant-tool';

const OFFERED = new Set([
  ...['file_read', 'file_list', 'file_write', 'file_search', 'web_search', 'bash', 'todo_write', 'search_replace'],
  ...['mcp__weather__get_forecast', 'mcp__files__read_file'],
]);

// "read_file" must give file_read although the last part of mcp__files__read_file has the same
// words.
test.each([
  ['read_file', 'file_read'],
  ['FileRead', 'file_read'],
  ['list_files', 'file_list'],
  ['functions.file_read:0', 'file_read'],
  ['default_api.Read', 'file_read'],
  ['execute_command', 'bash'],
  ['TodoWrite', 'todo_write'],
  ['get_forecast', 'mcp__weather__get_forecast'],
  ['mcp__files__read_file', 'mcp__files__read_file'],
  ['search', 'file_search'],
  ['read_pdf', undefined],
  ['file_delete', undefined],
])('%s means %s', (name, tool) => expect(meantTool(name, OFFERED)).toBe(tool));

test('what means none of them is near to one', () => {
  expect(nearestTool('read_pdf', OFFERED)).toMatch(/read/);
  // Several tools share just the word "file" with this name, so likeness of the whole name
  // decides.
  expect(nearestTool('file_reader', OFFERED)).toBe('file_read');
  expect(nearestTool('x', new Set())).toBe('');
});
