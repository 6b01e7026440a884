/*
 * Runs the search and replace tool on files of a test workspace and compares what they hold
 * afterwards. A table of single-file cases covers how search and replacement texts are understood,
 * and a second test covers counts, previews and error messages. The last one plays both steps of a
 * folder call by hand: it asks for the targets, takes one away and passes the rest to the call as
 * admitted.
 */
import { readFileSync, symlinkSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { SearchReplaceTool } from './search-replace-tool';

const tool = new SearchReplaceTool();

// Each case writes `before` to a.txt, runs the call and expects `after`. In the case with named
// groups, "\g<1>0" has to give 2027 followed by a plain 0, so 20270, and "${d}" stays as written
// because the expression has no such group.
test.each<[string, before: string, args: object, after: string]>([
  ['a literal text by one', 'a.b axb', { search: 'a.b', replace: "$& $' $$ $1" }, "$& $' $$ $1 axb"],
  [
    'an expression with groups',
    'k1=v1 k2=v2',
    { search: '(\\w+)=(\\w+)', replace: '$2=$1', regex: true },
    'v1=k1 v2=k2',
  ],
  ['the beginnings of lines', 'a\n\t b\n', { search: '(?m)^[[:blank:]]+', replace: '- ', regex: true }, 'a\n- b\n'],
  [
    'groups as others write them',
    'k1=v1',
    { search: '(\\w+)=(\\w+)', replace: `\\2=\${1}\\3`, regex: true },
    'v1=k1\\3',
  ],
  [
    'groups by their names',
    '2027-01',
    { search: '(?P<y>\\d+)-(?<m>\\d+)', replace: `\\g<m>0.\${y}.\\g<1>0.\${d}`, regex: true },
    `010.2027.20270.\${d}`,
  ],
  [
    'breaks as the expression writes them',
    '# a\nb',
    { search: '# (.)\\n', replace: '$1\\n\\t', regex: true },
    'a\n\\tb',
  ],
  ['breaks of a CR LF file', 'a\r\nb', { search: 'a\\r\\n', replace: 'c\\r\\n', regex: true }, 'c\r\nb'],
  ['the first only', 'a a', { search: 'a', replace: '', global: false }, ' a'],
  ['several lines of a CR LF file', 'a;\r\nb;\r\n', { search: 'a;\nb', replace: 'c;\n\nd' }, 'c;\r\n\r\nd;\r\n'],
  ['lines with paths', 'C:\\r\r\nb\r\n', { search: 'C:\\r\nb', replace: 'D:\\r\nb' }, 'D:\\r\r\nb\r\n'],
  ['the breaks themselves', 'a\r\nb\r\n', { search: '\\r\\n', replace: '\n', regex: true }, 'a\nb\n'],
  ['whole characters', '\uFEFF💀a\r\n', { search: '[^a\\s]', replace: 'x', regex: true }, '\uFEFFxa\r\n'],
])('replaces %s', async (_, before, args, after) => {
  const { call, path } = workspace({ 'a.txt': before });
  expect(await call(tool, { path: 'a.txt', ...args })).toMatchObject({ success: true });
  expect(readFileSync(path('a.txt'), 'utf8')).toBe(after);
});

test('counts and previews without writing', async () => {
  // 25 changed lines are more than the preview lists: `changes` stops at 20 while the message
  // still counts 25.
  const text = 'x\n'.repeat(25);
  // The byte ff occurs in no UTF-8 text, so b.txt has to be refused.
  const { call, path } = workspace({ 'a.txt': text, 'b.txt': Buffer.from('78ff', 'hex') });
  const args = { path: 'a.txt', search: 'x', replace: 'y', dry_run: true };
  // With both switches set, the count wins over the preview.
  expect(await call(tool, { ...args, count_only: true })).toMatchObject({ message: '在 a.txt 中找到 25 个匹配' });
  expect(await call(tool, args)).toMatchObject({
    matches: 25,
    message: '预览：将替换 25 处（25 行变更）',
    changes: expect.objectContaining({ length: 20, 0: { line: 1, old: 'x', new: 'y' } }),
  });
  expect(readFileSync(path('a.txt'), 'utf8')).toBe(text);
  // Finding nothing is a success with 0 replaced, not an error.
  expect(await call(tool, { path: 'a.txt', search: 'z' })).toMatchObject({ replaced: 0, success: true });
  expect((await call(tool, { path: 'b.txt', search: 'x' })).error).toContain('不是 UTF-8 文本');
  expect((await call(tool, { path: 'c.txt', search: 'x' })).error).toBe('文件不存在: c.txt');
  expect((await call(tool, { directory: 'a.txt', search: 'x' })).error).toContain('这是文件');
  expect((await call(tool, { path: '.', search: 'x' })).error).toContain('这是目录');
  expect((await call(tool, { search: 'x' })).error).toBe('需要指定 path 或 directory 参数');
  // No place is given either, yet the broken expression is what gets reported, because it is
  // compiled first.
  expect((await call(tool, { search: '(', regex: true })).error).toMatch(/^正则表达式错误: /);
});

test('a folder call changes what was asked for and leaves alone what it would destroy', async () => {
  const foreign = Buffer.from('78ff', 'hex');
  const { path, context, appDataDir } = workspace({
    'src/a.md': 'x x',
    'src/b/c.md': 'x',
    'src/NOTES.MD': 'x',
    'src/late.md': 'x',
    'src/empty.md': '',
    'src/.git/c.md': 'x',
    'src/node_modules/d.md': 'x',
    'src/foreign.md': foreign,
    'src/archive.md': 'x\0x',
  });
  // Nothing behind this link may turn up among the targets.
  symlinkSync(appDataDir, path('src/link'));
  // `path` has no effect beside `directory`.
  const args = { directory: 'src', path: 'ignored', file_pattern: '*.md', search: 'x', replace: 'y' };
  const targets = await tool.targets!({ ...args }, context);
  // The folder itself is a target, followed by the files with a match. Sorting keeps the order of
  // the walk out of the comparison.
  expect(targets.map((target) => target.path).sort()).toEqual(
    ['src', 'src/a.md', 'src/b/c.md', 'src/late.md'].map(path),
  );
  // late.md now looks like a file that began to match after the targets were listed.
  const admitted = { targets: targets.filter((target) => target.path !== path('src/late.md')) };
  expect(await tool.call(args, context, admitted)).toMatchObject({
    files_scanned: 6,
    files_affected: 2,
    total_matches: 3,
    dry_run: false,
    results: expect.arrayContaining([{ file: 'src/a.md', matches: 2, sample: 'x' }]),
    message: expect.stringMatching(/^已在 2 个文件中替换 3 处（还有 1 个匹配的文件.*（2 个文件不是 UTF-8/),
  });
  // Only late.md still matches, and it was not admitted, so the second call has nothing it may
  // change and fails.
  expect(await tool.call(args, context, admitted)).toMatchObject({
    success: false,
    error: expect.stringContaining('一个也没有改'),
  });
  // Latin-1 maps every byte to one character, so the untouched ff can be compared as "ÿ".
  const now = (name: string): string => readFileSync(path(`src/${name}`), 'latin1');
  expect(['a.md', 'b/c.md', 'late.md', 'NOTES.MD', 'foreign.md', '.git/c.md'].map(now)).toEqual([
    'y y',
    'y',
    'x',
    'x',
    'xÿ',
    'x',
  ]);
  // A preview, a broken expression and a missing folder each name the folder alone, and none of
  // them throws here.
  for (const more of [{ dry_run: true }, { search: '(', regex: true }, { directory: 'no' }])
    expect(await tool.targets!({ ...args, ...more }, context)).toHaveLength(1);
});
