/*
 * Checks ranking and highlighting of the settings search on a small list of its own, so that new
 * rows in the real table can't upset the expected order.
 */
import { expect, test } from 'vitest';
import { type SearchEntry, searchSettings, splitAtMatch } from './search';

const entry = (label: string, aliases: string): SearchEntry => {
  return { id: label, page: 'general', label, aliases: aliases.split('、') };
};
const ENTRIES = [
  entry('API Base URL', 'api地址、baseurl、openai、deepseek'),
  entry('API Key', '密钥、apikey、key'),
  entry('模型列表', '多模型、供应商、deepseek'),
  entry('网页搜索 Key', '博查、搜索key、搜索api'),
  entry('文件备份', '备份、文件备份、备份列表'),
  entry('天气数据源', '天气、weather、和风'),
  entry('和风天气 Key', '和风、天气key'),
  entry('浮标层级', '浮标、置顶'),
  entry('导出数据', '导出、备份、export'),
  entry('养成与命运扭蛋', '养成、浮标、打扮间'),
];

// An expected text is the label, with the alias in `「」` if that scored higher. For `Key `, blank
// and case are dropped: `API Key` holds it (1), its alias `key` equals it (3) and puts it first.
// The other two stay at 1 by their labels, so no alias is shown.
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
  const results = searchSettings(ENTRIES, query);
  expect(results.map(({ entry, alias }) => entry.label + (alias ? `「${alias}」` : ''))).toEqual(found);
});

test('marks the first match in its own letters', () => {
  expect(splitAtMatch('API Key 的 key', 'KEY')).toEqual(['API ', 'Key', ' 的 key']);
  expect(splitAtMatch('昵称', 'k')).toEqual(['昵称', '', '']);
});
