/*
 * Checks how tool calls and their outcomes become titles and view data, with plain values and no
 * page. The first table gives the same arguments to callTitle() and callViews(); the rest feeds
 * results to outcomeViews(). Views are compared whole, so a field too many fails as well as a
 * missing one.
 */
import { expect, test } from 'vitest';
import { callTitle, callViews, outcomeViews } from './call-views';

// Arguments come as an object or as JSON text. Text that can't be parsed leaves the bare tool name
// as the label and no view, while calls without a view of their own, such as ask_user, show their
// arguments as indented JSON. The ending in 'a.TSX' is matched whatever its case.
test.each([
  ['bash', '{"command":"npm test"}', ['执行命令', 'npm test'], [{ code: 'npm test', language: 'bash' }]],
  ['Read', { file_path: 'a.md' }, ['读取文件', 'a.md'], [{ line: '读取：a.md' }]],
  ['MultiEdit', { path: 'a' }, ['批量编辑', 'a'], [{ line: '编辑：a' }]],
  ['file_list', { dir_path: 'src' }, ['查看目录', 'src'], [{ line: '目录：src' }]],
  ['file_search', { pattern: 'x', path: 'src' }, ['搜索内容', 'x'], [{ line: '搜索：x in src' }]],
  [
    'ask_user',
    { question: '选哪个？' },
    ['提问', '选哪个？'],
    [{ code: '{\n  "question": "选哪个？"\n}', language: 'json' }],
  ],
  ['terminal', { action: 'read' }, ['终端', ''], [{ code: '{\n  "action": "read"\n}', language: 'json' }]],
  ['mcp__a__b', '{broken', ['mcp__a__b', ''], []],
  [
    'file_write',
    { path: 'a.TSX', content: 'x' },
    ['写入文件', 'a.TSX'],
    [{ line: '目标文件：a.TSX' }, { code: 'x', language: 'typescript' }],
  ],
])('a call of %s', (tool, args, [label, main], views) => {
  expect(callTitle(tool, args)).toEqual({ label, main });
  expect(callViews(tool, args)).toEqual(views);
});

/**
 * Grouped by file as the tool returns them; the view expected below is a flat list.
 */
const hits = [{ file_path: 'a', match_count: 1, matches: [{ line_number: 3, line_content: 'x' }] }];

// An error text beside a success becomes a second block and doesn't hide the output. Without any
// output, bash shows its data as JSON.
test.each([
  [
    'bash',
    { output: 'ok', error: 'warned' },
    [
      ['ok', 'bash'],
      ['warned', 'error'],
    ],
  ],
  ['bash', { exitCode: 0 }, [['{\n  "exitCode": 0\n}', 'bash']]],
  ['web_search', { results: [{ title: 'T', url: 'u' }] }, [['1. T\n   u\n   ', 'text']]],
  ['browser', '{"a":1}', [['{"a":1}', 'json']]],
  ['grep', { mode: 'content', content: 'a:1:x' }, [['a:1:x', 'text']]],
])('what %s gives', (tool, data, codes) => {
  expect(outcomeViews(tool, { success: true, data })).toEqual(codes.map(([code, language]) => ({ code, language })));
});

// An empty `output` is told in words, unlike the missing one in the table above.
test.each([
  ['file_read', { path: 'a.md', content: '', total_lines: 0 }, '内容为空'],
  ['web_fetch', { url: 'u', content: '' }, '内容为空'],
  ['file_list', { dir_path: '.', total_count: 0, files: [] }, '文件夹是空的'],
  ['bash', { command: 'mkdir a', output: '', exitCode: 0 }, '没有输出'],
])('what %s gives where there is nothing', (tool, data, line) => {
  expect(outcomeViews(tool, { success: true, data })).toEqual([{ line }]);
});

test('hits are listed by file, edits say what they did, failures only why', () => {
  expect(outcomeViews('file_search', { success: true, data: { results: hits } })).toEqual([
    { hits: [{ file: 'a', line: 3, text: 'x' }] },
  ]);
  // Bare file names become hits without a line number and with an empty text.
  expect(outcomeViews('glob', { success: true, data: { filenames: ['a'] } })).toEqual([
    { hits: [{ file: 'a', text: '' }] },
  ]);
  expect(outcomeViews('file_edit', { success: true, data: { replaced: 2 } })).toEqual([
    { line: '已替换 2 处', tone: 'ok' },
  ]);
  // The notice takes the place of the empty list, in a warning tone.
  expect(outcomeViews('web_search', { success: true, data: { results: [], notice: '没用上' } })).toEqual([
    { line: '没用上', tone: 'warn' },
  ]);
  // The output 'x' that came along with the failure isn't shown.
  expect(outcomeViews('bash', { success: false, error: '坏了', data: { output: 'x' } })).toEqual([
    { code: '坏了', language: 'error' },
  ]);
});
