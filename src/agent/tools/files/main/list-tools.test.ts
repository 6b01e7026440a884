/*
 * Checks the listing, globbing and searching tools against small folders, down to the exact error
 * texts. Two workspaces are built once while the module loads and shared by the table-driven
 * cases, which only read them. Tests that add files or links build a workspace of their own, so
 * the shared expectations stay valid.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { FileListTool } from './file-list-tool';
import { FileSearchTool } from './file-search-tool';
import { GlobTool } from './glob-tool';
import { GrepTool } from './grep-tool';

test('file_list gives each folder with what it holds, and follows no links', async () => {
  // The two characters take three bytes each in UTF-8, so the size of 6 expected below counts
  // bytes, not characters.
  const { data, call, path } = workspace({ 'src/a/b.ts': '日记', 'src/.git/c': '', 'src/dist/d': '', 'src/.env': '' });
  symlinkSync(path('src/a'), path('src/link'));
  symlinkSync(path('nowhere'), path('src/broken'));
  const list = new FileListTool();
  expect(await data(list, { dir_path: 'src' })).toMatchObject({ total_count: 2, message: 'Listed 2 items in src' });
  const { files } = await data<{ files: { path: string }[] }>(list, { dir_path: 'src', recursive: true });
  // Only the neighbourhood is fixed: a folder must be followed directly by what it holds. Where
  // the link stands in the list is left open.
  const a = files.findIndex((file) => file.path === 'src/a');
  expect(files.slice(a, a + 2)).toEqual([
    { name: 'a', path: 'src/a', type: 'directory', size: null },
    { name: 'b.ts', path: 'src/a/b.ts', type: 'file', size: 6 },
  ]);
  expect(files).toContainEqual({ name: 'link', path: 'src/link', type: 'file', size: null });
  // The folder, its file and the working link make three, so `.git`, `dist`, `.env` and the broken
  // link have to be absent.
  expect(files).toHaveLength(3);
  expect((await call(list, { dir_path: 'src/a/b.ts' })).error).toBe('Not a directory: src/a/b.ts');
  expect((await call(list, { dir_path: 'b' })).error).toBe('Directory not found: b');
});

const tree = workspace(
  Object.fromEntries(
    [
      'z.py',
      'src/b.py',
      'a.py',
      'lib/a.py',
      'src/a.md',
      'src/x/y/b.txt',
      'lib/c.md',
      '.gitignore',
      'abc.txt',
      'node_modules/a.py',
      'target/a.py',
      '.hidden/a.py',
      '.env',
      'src/a/c.txt',
      'a[1].md',
    ].map((name) => [name, '']),
  ),
);

// `toMatchObject` compares arrays by length and order. Each row therefore also fixes the sorting,
// with files in folders ahead of those in the root: `lib/a.py`, `src/b.py`, then `a.py`, `z.py`.
test.each([
  ['**/*.py', ['lib/a.py', 'src/b.py', 'a.py', 'z.py']],
  ['src/**/*.{md, txt}', ['src/a.md', 'src/a/c.txt', 'src/x/y/b.txt']],
  ['A?C.TXT', ['abc.txt']],
  ['./src/x/**', ['src/x/y/b.txt']],
  ['.*', ['.gitignore']],
  ['a[1].*', ['a[1].md']],
  ['*.rs', []],
  // What a pattern names itself is no dependency or build result to pass over.
  ['target/*.py', ['target/a.py']],
  ['.hidden/**', ['.hidden/a.py']],
  ['src', ['src/a.md', 'src/a/c.txt', 'src/b.py', 'src/x/y/b.txt']],
  [tree.path('src/*.md'), ['src/a.md']],
  // As the system writes it.
  [join('src', '*.md'), ['src/a.md']],
])('glob finds %s', async (pattern, filenames) => {
  expect(await tree.data(new GlobTool(), { pattern })).toMatchObject({ filenames, truncated: false });
});

const mixed = workspace(Object.fromEntries(['src/b.ts', 'src/b.test.ts', 'src/vendor/c.ts'].map((name) => [name, ''])));

test.each([
  '*.ts,!*.test.ts,!src/vendor/**',
  'src/**/*.ts, !src/**/*.test.ts, !vendor',
  '!{src/vendor,*.test.ts}',
  `${mixed.path('src')}/*.ts,!${mixed.path('src')}/*.test.ts`,
])('in a folder, %s leaves out what it excludes', async (pattern) => {
  expect(await mixed.data(new GlobTool(), { path: 'src', pattern })).toMatchObject({ filenames: ['src/b.ts'] });
});

test('a path in a pattern counts from the folder that is searched, also in a search of texts', async () => {
  const { data, add, root } = workspace({ 'src/comp/a.tsx': 'TODO', 'src/b.tsx': 'TODO', 'dist/a.js': 'TODO' });
  const glob = new GlobTool();
  // The pattern starts at `src`, but the answer is still written from the workspace root.
  expect(await data(glob, { path: 'src', pattern: 'comp/*.tsx' })).toMatchObject({ filenames: ['src/comp/a.tsx'] });
  expect(await data(new GrepTool(), { path: 'src', pattern: 'TODO', glob: 'comp/*.tsx' })).toMatchObject({
    filenames: ['src/comp/a.tsx'],
  });
  expect(await data(new GrepTool(), { pattern: 'TODO', glob: 'dist/*.js' })).toMatchObject({ numFiles: 1 });
  const found = { total_files_found: 2 };
  // Each spelling has to find the same two files. `dist/a.js` holds the word as well, so a filter
  // that was ignored could show up as a higher count.
  for (const file_pattern of ['*.tsx', '.tsx', 'tsx', '.ts, .tsx', '*.{ts,tsx}', '.tsx, !.test.tsx'])
    expect(await data(new FileSearchTool(), { query: 'todo', file_pattern })).toMatchObject(found);
  add('../other/c.md', '');
  expect(await data(glob, { pattern: `${root}/other/*.md` })).toMatchObject({ filenames: ['../other/c.md'] });
});

test('a workspace that was picked by a link has its own paths, whichever way they are written', async () => {
  const { context, workDir, root } = workspace({ 'src/a.ts': '' });
  symlinkSync(workDir, join(root, 'link'));
  const linked = { ...context, workDir: join(root, 'link') };
  // Both spellings lead to the same folder, and both must give the path relative to the workspace,
  // although the context knows only the linked one.
  for (const folder of [linked.workDir, workDir]) {
    const { data } = await new GlobTool().call({ pattern: join(folder, 'src/*.ts') }, linked);
    expect(data).toMatchObject({ filenames: ['src/a.ts'] });
  }
});

test('glob looks in a folder by the paths of the workspace, and stops at 200 files', async () => {
  const { data, add } = workspace();
  // Five more than the limit, so that the result has to be cut.
  for (let i = 0; i < 205; i++) add(`src/${i}.md`, '');
  // The pattern repeats the folder given in `path`; it must not be looked for as `src/src`.
  expect(await data(new GlobTool(), { pattern: 'src/*.md', path: 'src' })).toMatchObject({
    numFiles: 200,
    truncated: true,
    message: '找到 200+ 个文件（已截断，结果可能不完整）',
  });
  expect((await tree.call(new GlobTool(), { pattern: '*', path: 'no' })).error).toBe('目录不存在: no');
});

test('file_search finds text in any letter case, and the first lines of each file', async () => {
  const { data, call } = workspace({
    'a.txt': `${'  Hello World \r\n'.repeat(15)}`,
    'b/c.md': 'say hello',
    '.hidden': 'hello',
    'd.bin': Buffer.from('HELLO'),
  });
  const search = new FileSearchTool();
  const { results } = await data<{ results: { file_path: string }[] }>(search, { query: 'hello' });
  // All 15 hits are counted, but only 10 are listed. The shown line has lost its outer blanks and
  // its carriage return.
  expect(results.find(({ file_path }) => file_path === 'a.txt')).toMatchObject({
    match_count: 15,
    matches: expect.objectContaining({ length: 10, 0: { line_number: 1, line_content: 'Hello World' } }),
  });
  // Four files hold the word in some letter case, and one of them is left out.
  expect(results).toHaveLength(3);
  expect(await data(search, { query: '^say', regex: true, file_pattern: '.md' })).toMatchObject({
    message: 'Found 1 files containing "^say" in .md files',
  });
  // The blank before the line's end must still be there when the pattern is tried, though it is
  // trimmed from what is shown.
  expect(await data(search, { query: 'world $', regex: true })).toMatchObject({ total_files_found: 1 });
  // Zero is a real limit here and must not fall back to a default.
  expect(await data(search, { query: 'hello', max_results: 0 })).toMatchObject({ results: [], truncated: true });
  expect((await call(search, { query: 'a', dir_path: 'a.txt' })).error).toContain('ENOTDIR');
  expect((await call(search, { query: '(', regex: true })).error).toMatch(/^正则表达式语法错误: /);
});
