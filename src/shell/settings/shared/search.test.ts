import { expect, test } from 'vitest';
import { searchSettings, splitAtMatch } from './search';
import { SEARCH_ENTRIES } from './search-entries';

test.each([
  ['备份', ['文件备份「备份」', '导出数据「备份」']],
  ['天气', ['天气数据源「天气」', '和风天气 Key「天气key」']],
  ['Key ', ['API Key「key」', '网页搜索 Key', '和风天气 Key']],
  ['api', ['API Base URL', 'API Key', '网页搜索 Key「搜索api」']],
  ['deepseek', ['API Base URL「deepseek」', '模型列表「deepseek」']],
  ['浮标', ['浮标层级「浮标」', '养成与命运扭蛋「浮标」']],
  ['  ', []],
  ['没有这个', []],
])('%s', (query, found) => {
  const results = searchSettings(SEARCH_ENTRIES, query);
  expect(results.map(({ entry, alias }) => entry.label + (alias ? `「${alias}」` : ''))).toEqual(found);
});

test('marks the first match in its own letters', () => {
  expect(splitAtMatch('API Key 的 key', 'KEY')).toEqual(['API ', 'Key', ' 的 key']);
  expect(splitAtMatch('昵称', 'k')).toEqual(['昵称', '', '']);
});
