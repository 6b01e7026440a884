/*
 * Pins down how joinedCommands splits a line into commands, words and redirects, for sh and for
 * cmd. Lines with one plain reading are compared word by word; those that could do more must give
 * nothing.
 */
import { expect, test } from 'vitest';
import { joinedCommands } from './line-parts';

/**
 * The null of a refused line becomes undefined here. Redirects are listed behind the words
 * wherever they stood, and the joining sign is dropped.
 */
const wordsOf = (line: string, platform = 'linux'): string[][] | undefined =>
  joinedCommands(line, platform)?.map(({ words, redirects }) => [
    ...words.map(({ text }) => text),
    ...redirects.map(({ sign, text }) => `${sign} ${text}`),
  ]);

test.each([
  [`a 'b c'd "e\\"f" g\\ h \\i ""`, [['a', 'b cd', 'e"f', 'g h', 'i', '']]],
  ['a;b&&c||d|e', [['a'], ['b'], ['c'], ['d'], ['e']]],
  [`a 'x; y' "z|z" # rest; of it\nb`, [['a', 'x; y', 'z|z'], ['b']]],
  ['a2>b 2>&1 >>"c d" <e 3<&-', [['a2', '> b', '2>& 1', '>> c d', '< e', '3<& -']]],
  [`find . \\( -name '(a)' \\)`, [['find', '.', '(', '-name', '(a)', ')']]],
])('%s is understood', (line, commands) => expect(wordsOf(line)).toEqual(commands));

// Brackets outside quotes already fail isClear; "$(rm x)" in double quotes passes it, so a later
// check must refuse it.
test.each([
  'echo $(rm x)',
  'echo "$(rm x)"',
  'echo `rm x`',
  "echo $'a'",
  'echo $((1))',
  '(a; b)',
  'a (b',
  'a & b',
  '! a',
  "a 'open",
  'a "open',
  'a \\',
  'a >',
  'a > 2>&1',
  'cat .{env,x}',
  'cat <(a)',
  '[[ a ]]',
  'if a; then b; fi',
  'a() { b; }',
  '',
])('%s can mean more than its words say', (line) => expect(wordsOf(line)).toBeUndefined());

test('to cmd a backslash is a letter like others, and a program ends where its switches begin', () => {
  // In sh the backslash before the space would join both paths into one word.
  expect(wordsOf('dir C:\\a\\ "D:\\b c"&cd', 'win32')).toEqual([['dir', 'C:\\a\\', 'D:\\b c'], ['cd']]);
  expect(wordsOf('dir/b/a:h src/a/b&src/a.exe', 'win32')).toEqual([['dir', '/b/a:h', 'src/a/b'], ['src/a.exe']]);
  // The filter keeps accepted lines, so an empty list means that all four were refused.
  expect(['dir &&', 'dir |& cd', '(dir)', 'dir\ncd'].filter((line) => wordsOf(line, 'win32'))).toEqual([]);
});
