import { expect, test } from 'vitest';
import { argsForFiles, slimSessionHistory, summarizeToolData } from './tool-data';

test("the user's records leave as a summary, other results as they are", () => {
  const records = Array.from({ length: 12 }, () => ({ id: 1, text: '秘密' }));
  expect(summarizeToolData('grep', records)).toBe(records);
  expect(summarizeToolData('read_app_data', '秘密日记')).toBe('[string len=4]');
  expect(
    summarizeToolData('read_app_data', {
      ...{ key: 'diaries', exists: true, data: records },
      overview: { type: 'array', total_count: 12, sample: records },
    }),
  ).toEqual({
    ...{ key: 'diaries', exists: true, data_count: 12, fields: ['id', 'text'] },
    overview: { type: 'array', total_count: 12 },
  });
  expect(summarizeToolData('read_app_data', { data: { a: '秘密' } })).toEqual({
    data_type: 'object(1 keys)',
    fields: ['a'],
  });
  expect(summarizeToolData('read_app_data', { 日记: '秘密' })).toBe('[object keys: 日记]');
});

test('what was typed into a terminal stands in no file', () => {
  expect(argsForFiles('terminal', '{"action":"write","input":"hunter2\\n"}')).toEqual({
    ...{ action: 'write', input: '[8 个字符]' },
  });
  const step = { kind: 'tool_start', toolName: 'terminal', args: { input: 'hunter2' } };
  const history = [{ role: 'user', content: '装一下' }, { type: 'process', steps: [step] }, null];
  expect(JSON.stringify(slimSessionHistory(history))).not.toContain('hunter2');
  expect(slimSessionHistory('x')).toEqual([]);
});
