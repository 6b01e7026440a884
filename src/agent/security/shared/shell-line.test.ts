/*
 * Checks how `parseShellLine` cuts a line into commands and words, first for `sh`, then for cmd.
 * One table holds lines whose words tell everything, the next those that must clear `understood`.
 */
import { expect, test } from 'vitest';
import { parseShellLine } from './shell-line';

/**
 * A redirection's target gets its operator in front, so "2>&1" shows as "2>& 1".
 */
const wordsOf = (line: string, platform?: string): string[][] =>
  parseShellLine(line, platform).commands.map(({ words }) =>
    words.map(({ text, redirect }) => (redirect ? `${redirect} ${text}` : text)),
  );

test.each([
  [`a 'b c'd "e\\"f" g\\ h \\i ""`, [['a', 'b cd', 'e"f', 'g h', 'i', '']]],
  ['a;b&&c||d|e&f', [['a'], ['b'], ['c'], ['d'], ['e'], ['f']]],
  [`a 'x; y' "z|z" # rest; of it\nb`, [['a', 'x; y', 'z|z'], ['b']]],
  ['a2>b 2>&1 >>"c d" <e 3<&-', [['a2', '> b', '2>& 1', '>> c d', '< e', '3<& -']]],
  ['a \\\n b', [['a', 'b']]],
  [`cat > x <<'E' && b\n// rm -rf ~\nE\nc`, [['cat', '> x', '<< E'], ['b'], ['c']]],
  ['a <<-E <<F\n\tone\n\tE\ntwo\nF\nb', [['a', '<<- E', '<< F'], ['b']]],
])('%s is understood', (line, commands) => {
  expect(wordsOf(line)).toEqual(commands);
  expect(parseShellLine(line).understood).toBe(true);
});

test.each([
  'echo $(rm x)',
  'echo "$(rm x)"',
  'echo `rm x`',
  `echo \${X}`,
  "echo $'a'",
  '(a; b)',
  "a 'open",
  'a "open',
  'a \\',
  'a >',
  'cat .{env,x}',
  'a <<E',
  'cat <(a)',
])('%s can mean more than its words say', (line) => expect(parseShellLine(line).understood).toBe(false));

test('what a shell runs stays in the line, whatever it comes in', () => {
  expect(wordsOf("sh <<'E'\nrm x\nE")).toContainEqual(['rm', 'x']);
  // The shell may stand anywhere on the line: `ssh` behind the pipe is enough to have the document
  // parsed as commands.
  expect(wordsOf("cat <<'E' | ssh host\nrm x\nE")).toContainEqual(['rm', 'x']);
  expect(parseShellLine('cat <<E\n$(rm x)\nE').text).toContain('rm x');
  // Quotes around the end mark make the document plain data, so it is dropped together with its
  // closing "E".
  expect(parseShellLine("cat <<'E'\n$(rm x)\nE\nls").text).toBe("cat <<'E'\nls");
});

test('to cmd a backslash is a letter like others, a caret is none, and a program ends where its switches begin', () => {
  expect(wordsOf('dir C:\\a\\ "D:\\b c\\"&cd', 'win32')).toEqual([['dir', 'C:\\a\\', 'D:\\b c\\'], ['cd']]);
  // The last `^"` opens no quote, so the "&" behind it still parts the commands.
  expect(wordsOf('ec^ho a^&b "c^d" ^"&cd', 'win32')).toEqual([['echo', 'a&b', 'c^d'], ['cd']]);
  expect(wordsOf('dir/b/a:h src/a/b&src/a.exe', 'win32')).toEqual([['dir', '/b/a:h', 'src/a/b'], ['src/a.exe']]);
});
