import { expect, test } from 'vitest';
import { slimSessionHistory, summarizeToolData } from './tool-data';

test("the user's records leave as a summary, other results as they are", () => {
  const records = Array.from({ length: 12 }, () => ({ id: 1, text: '秘密' }));
  expect(summarizeToolData('grep', records)).toBe(records);
  expect(summarizeToolData('read_app_data', '秘密日记')).toBe('[string len=4]');
  expect(
    summarizeToolData('read_app_data', {
      key: 'diaries',
      exists: true,
      data: records,
      overview: { type: 'array', total_count: 12, sample: records },
    }),
  ).toEqual({
    key: 'diaries',
    exists: true,
    data_count: 12,
    fields: ['id', 'text'],
    overview: { type: 'array', total_count: 12 },
  });
  expect(summarizeToolData('read_app_data', { data: { a: '秘密' } })).toEqual({
    data_type: 'object(1 keys)',
    fields: ['a'],
  });
  expect(summarizeToolData('read_app_data', { 日记: '秘密' })).toBe('[object keys: 日记]');
});

test('a conversation keeps all else, with arguments in which secrets can be found', () => {
  const step = { kind: 'tool_start', toolName: 'http_request', args: '{"apiKey":"x"}' };
  const given = { kind: 'tool_complete', toolName: 'read_app_data', data: '秘密' };
  const history = [{ role: 'user', content: '查一下' }, { type: 'process', steps: [step, given] }, null];
  expect(slimSessionHistory(history)).toEqual([
    history[0],
    {
      type: 'process',
      steps: [
        { ...step, args: { apiKey: 'x' } },
        { ...given, data: '[string len=2]' },
      ],
    },
    null,
  ]);
  expect(slimSessionHistory('x')).toEqual([]);
});
