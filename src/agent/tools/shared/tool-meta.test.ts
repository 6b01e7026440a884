/*
 * Pins the number of tools per class and flag, so that a tool added or moved in the table has to
 * be entered here as well.
 */
import { expect, test } from 'vitest';
import type { ToolCategory } from '../../../shell/bridge/shared/types';
import { buildCategorySet, buildFlagSet, getToolMeta, TOOL_META } from './tool-meta';

test('each tool has one class, and the flags name the tools that they are for', () => {
  // Being a Record over ToolCategory, this stops compiling when a class is added without its size.
  const sizes: Record<ToolCategory, number> = {
    read: 25,
    memory: 6,
    appdata: 1,
    delete: 2,
    network: 5,
    external: 5,
    write: 12,
    exec: 4,
    automation: 1,
    high_exec: 1,
    terminal: 1,
    browser: 1,
  };
  for (const [category, size] of Object.entries(sizes))
    expect([category, buildCategorySet(category as ToolCategory).size]).toEqual([category, size]);
  // The sizes above add up to this same 64.
  expect(TOOL_META.size).toBe(64);
  expect(buildFlagSet('parallelSafe').size).toBe(25);
  // Compared as lists, so the order of the rows in the table counts too.
  expect([...buildFlagSet('cacheable')]).toEqual(['file_read', 'file_search', 'glob', 'grep', 'file_stat']);
  expect([...buildFlagSet('invalidatesCache')]).toEqual(['write_app_data', 'file_write', 'file_edit', 'bash']);
  expect(buildFlagSet('clearable').size).toBe(20);
  expect(buildFlagSet('mainOnly').size).toBe(12);
});

test('a name counts in any letter case, an inherited one is none', () => {
  expect(getToolMeta('File_Read')).toBe(TOOL_META.get('file_read'));
  for (const name of ['ask_user', 'mcp__github__search', 'constructor', '']) expect(getToolMeta(name)).toBeNull();
});
