/*
 * Runs the stat and compare tools on small workspaces written to disk, and calls the byte
 * formatter and the line diff directly with tables of cases. The fixtures are chosen so that one
 * odd property, such as a byte-order mark, a link or bytes that are no text, decides the answer.
 */
import { mkdirSync, symlinkSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { formatBytes } from '../../main/format-bytes';
import { computeDiff } from '../shared/line-diff';
import { FileCompareTool } from './file-compare-tool';
import { FileStatTool } from './file-stat-tool';

test('file_stat tells what a path is', async () => {
  const { call, path } = workspace({ 'a.MD': 'a\nb\n', 'node_modules/x': 'x', '.git/y': 'y', 'src/b.png': 'abc' });
  symlinkSync(path('src'), path('link'));
  const stat = new FileStatTool();
  expect(await call(stat, { path: 'b' })).toMatchObject({ success: true, exists: false, message: '路径不存在: b' });
  expect(await call(stat, { path: 'a.MD' })).toMatchObject({
    type: 'file',
    size: 4,
    size_human: '4 B',
    extension: '.MD',
    basename: 'a',
    line_count: 3,
    char_count: 4,
    is_readable: true,
    modified: expect.stringMatching(/T.*\.\d{3}Z$/),
    permissions: expect.stringMatching(/^6\d\d$/),
  });
  expect(await call(stat, { path: 'src/b.png' })).not.toHaveProperty('line_count');
  // The 7 bytes are 4 of a.MD and 3 of b.png. Neither the one-byte files in node_modules and .git
  // nor a second b.png through the link may add to them, though the five direct entries include
  // both folders and the link.
  expect(await call(stat, { path: '.', recursive_count: true })).toMatchObject({
    type: 'directory',
    item_count: 5,
    recursive_stats: { fileCount: 3, dirCount: 1, totalSize: 7, totalSize_human: '7 B' },
  });
});

// The third case rounds up to 1024 but keeps its unit, and the last stays in TB because no larger
// unit follows.
test.each([
  [0, '0 B'],
  [1536, '1.5 KB'],
  [1024 * 1024 - 1, '1024 KB'],
  [1024 ** 5, '1024 TB'],
])('%d bytes read %s', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});

test.each([
  ['abc', 'axc', ['context', 'modify 2 2', 'context']],
  ['ab', 'xab', ['add 1', 'context', 'context']],
  ['abc', 'bac', ['add 1', 'context', 'delete 2', 'context']],
  ['aab', 'b', ['delete 1', 'delete 2', 'context']],
  ['a', 'ab', ['context', 'add 2']],
])('the lines of %s become those of %s', (left, right, changes) => {
  const diff = computeDiff([...left], [...right]).map((entry) => {
    // An entry may lack one of its numbers. The empty default turns an addition into "add  1", and
    // the next line folds the two blanks.
    const { type, left_line, right_line } = { left_line: '', right_line: '', ...entry };
    return type === 'context' ? type : `${type} ${left_line} ${right_line}`.replace(/ +/g, ' ').trim();
  });
  expect(diff).toEqual(changes);
});

test('file_compare tells files apart', async () => {
  const lines = Array.from({ length: 20 }, (_, i) => `line ${i + 1}`);
  const { call } = workspace({
    'a.txt': lines.join('\n'),
    'b.txt': lines.with(9, 'other').join('\n'),
    'crlf.txt': `\uFEFF${lines.join('\r\n')}`,
    'a.png': Buffer.from([0xff, 0xfe]),
    'b.png': Buffer.from([0xfe, 0xff]),
    '合同1.docx': 'PK\0a\nb',
    '合同2.docx': 'PK\0a\nc',
  });
  const compare = (left: string, right: string, more = {}) => call(new FileCompareTool(), { left, right, ...more });
  expect(await compare('a.txt', 'b.txt', { context_lines: 1 })).toMatchObject({
    identical: false,
    message: '1 处变更: +0 -0 ~1',
    stats: { unchanged: 19, similarity: 95 },
    changes: [{ type: 'modify', left_line: 10, right_line: 10, old: 'line 10', new: 'other' }],
    diff_preview: [{ content: 'line 9' }, { type: 'modify' }, { content: 'line 11' }],
  });
  expect(await compare('a.txt', 'crlf.txt')).toMatchObject({ identical: false, stats: { unchanged: 1 } });
  expect(await compare('a.txt', 'crlf.txt', { ignore_whitespace: true })).toMatchObject({
    message: '两个文件完全相同',
  });
  const documents = await compare('合同1.docx', '合同2.docx');
  expect(documents).toMatchObject({ identical: false, message: expect.stringContaining('file_read') });
  expect(documents).not.toHaveProperty('changes');
  // Read as UTF-8, both would be two replacement characters, so the difference has to come from
  // the bytes.
  expect(await compare('a.png', 'b.png')).toMatchObject({ identical: false, message: expect.stringContaining('不同') });
  expect((await compare('a.txt', '.')).error).toBe('类型不匹配：不能比较文件和目录');
  // Both paths are missing; the left one is looked up first and named.
  expect((await compare('c', 'd')).error).toBe('路径不存在: c');
});

test('file_compare tells folders apart, also pictures, and leaves loops of links', async () => {
  const { call, path } = workspace({
    'a/same.txt': 'a',
    'a/old.txt': '',
    'a/x.png': Buffer.from([0xff]),
    'b/same.txt': '\uFEFFa',
    'b/x.png': Buffer.from([0xfe]),
    'b/sub/new.md': '',
  });
  mkdirSync(path('b/sub/deep'));
  // The link leads back to b, so a walk that followed it blindly would list new.md again at each
  // round.
  symlinkSync(path('b'), path('b/sub/deep/back'));
  const args = { left: 'a', right: 'b' };
  expect(await call(new FileCompareTool(), args)).toMatchObject({
    type: 'directory',
    added: ['sub/new.md'],
    deleted: ['old.txt'],
    modified: ['x.png'],
    unchanged: ['same.txt'],
    message: '目录对比: 1 新增, 1 删除, 1 修改, 1 相同',
  });
});
