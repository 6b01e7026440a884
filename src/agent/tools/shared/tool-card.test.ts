/*
 * Runs real tools on small inputs and compares the status line that their card makes of the
 * result.
 */
import { expect, test } from 'vitest';
import { workspace } from '../../../../testing/tool-run';
import { JsonQueryTool } from '../code/main/json/json-query-tool';
import { FileWriteTool } from '../files/main/file-write-tool';
import type { Tool } from '../main/tool';
import { toolCard } from './tool-card';

test('a line of a result says what the tool really gives', async () => {
  const { call } = workspace();
  const source = '[{"a":1},{"a":1},{"a":2}]';
  const stateOf = async (tool: Tool, args: Record<string, unknown>) => {
    // A result without data is judged by its remaining fields, less success and meta.
    const { data, success: _, meta: __, ...found } = await call(tool, args);
    return toolCard(tool.name).state!(args, data ?? found);
  };
  expect(await stateOf(new JsonQueryTool(), { source })).toBe('3 条结果');
  // The values of "a" are 1, 1 and 2: three entries, but two groups.
  expect(await stateOf(new JsonQueryTool(), { source, group_by: 'a' })).toBe('2 个分组');
  expect(await stateOf(new JsonQueryTool(), { source, aggregate: { field: 'a' } })).toBe('聚合完成');
  expect(await stateOf(new FileWriteTool(), { file_path: 'a', content: 'x'.repeat(2048) })).toMatch(/^2(\.0)? ?KB$/);
});
