/*
 * Checks how file names are found in running text and placed in a workspace.
 */
import { expect, test } from 'vitest';
import { pathInWorkspace, splitByFileNames } from './file-names';

const names = (text: string): string[] =>
  splitByFileNames(text)
    .filter(({ isFile }) => isFile)
    .map((piece) => piece.text);

// Addresses, mentions and overlong names must not count as files, and a line number behind a name
// stays out of it.
test.each([
  ['改了 main.cpp 和 setup.cfg', ['main.cpp', 'setup.cfg']],
  ['改了 src/total.ts、src/total.test.ts', ['src/total.ts', 'src/total.test.ts']],
  ['在 E:\\work\\report.docx 里', ['E:\\work\\report.docx']],
  ['已保存到E:\\work\\a.md', ['E:\\work\\a.md']],
  ['见：周报-2026-01-05.md。', ['周报-2026-01-05.md']],
  ['我已写入周报.md', ['我已写入周报.md']],
  ['notes.mdx', ['notes.md']],
  ['notes.md:12', ['notes.md']],
  ['看 https://a.example/b.md 和 @a.md 和 //x/y.md', []],
  [`${'a'.repeat(238)}.md a.c .c`, ['a.c']],
])('%s', (text, found) => {
  expect(names(text)).toEqual(found);
  // The pieces put together give the text back, so nothing between the names gets lost.
  expect(
    splitByFileNames(text)
      .map((piece) => piece.text)
      .join(''),
  ).toBe(text);
});

// The base's closing backslash gives way to a single slash; absolute names stay as they are.
test('relative names lie in the workspace', () => {
  expect(['docs/a.md', '/b.md', 'C:\\c.md'].map((name) => pathInWorkspace(name, 'D:\\proj\\'))).toEqual([
    'D:\\proj/docs/a.md',
    '/b.md',
    'C:\\c.md',
  ]);
});
