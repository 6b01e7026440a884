/*
 * Checks which file a program name leads to and what command line is built for it. Platform,
 * environment and file lookup are handed in, so the Windows cases run on any system. `findProgram`
 * sees just the files that a row lists, and `commandLine` has to match as a whole.
 */
import { expect, test } from 'vitest';
import { commandLine, findProgram } from './find-program';

/**
 * Trimmed and without the empty entries this is two folders. All endings are tried in one before
 * the next, so C:\one\npx.cmd wins over D:\two\npx.exe although .exe comes before .cmd.
 */
const PATH = 'C:\\one; D:\\two ;;';
test.each<[string, NodeJS.ProcessEnv, string[], string]>([
  ['npx', { Path: PATH }, ['D:\\two\\npx.cmd'], 'D:\\two\\npx.cmd'],
  ['npx', { PATH }, ['D:\\two\\npx.exe', 'C:\\one\\npx.cmd'], 'C:\\one\\npx.cmd'],
  ['npx', { PATH, PATHEXT: 'exe;;.CMD' }, ['C:\\one\\npx.com', 'C:\\one\\npx.CMD'], 'C:\\one\\npx.CMD'],
  ['npx', { PATH, PATHEXT: ' ' }, ['C:\\one\\npx.bat'], 'C:\\one\\npx.bat'],
  ['tools/run', { PATH }, ['C:\\one\\tools\\run.exe'], 'tools/run'],
  ['tools/run', { PATH }, ['tools/run.exe'], 'tools/run.exe'],
  ['runner.beta', { PATH }, ['C:\\one\\runner.beta.exe'], 'runner.beta'],
  ['npx', {}, ['C:\\one\\npx.cmd'], 'npx'],
])('%s with %j is found among %j', (name, env, files, expected) => {
  const exists = (path: string) => files.includes(path);
  expect(findProgram(name, env, { platform: 'win32', exists })).toBe(expected);
  expect(findProgram(name, env, { platform: 'linux', exists })).toBe(name);
});

// Backslashes before a quote are doubled, also before the closing one: C:\dir\ ends in two, or the
// last would escape that quote.
test.each([
  [['-y', 'some-server'], '"-y" "some-server"'],
  [['C:\\dir\\', ''], '"C:\\dir\\\\" ""'],
  [['say "hi"', 'a\\"b', 'a & b'], '"say ""hi""" "a\\\\""b" "a & b"'],
  [['100% sure', '%unknown%'], '"100% sure" "%unknown%"'],
])('a batch file gets %j in quotes', (args, expected) => {
  const line = commandLine('C:\\Tools\\npx.CMD', args, { PATH, ComSpec: 'C:\\cmd.exe' }, 'win32');
  expect(line).toEqual({
    file: 'C:\\cmd.exe',
    args: ['/d', '/s', '/c', `""C:\\Tools\\npx.CMD" ${expected}"`],
    verbatim: true,
  });
});

test('what the interpreter would change is refused; other programs get everything', () => {
  const env = { Secret: 's' };
  // Names are compared without letter case and as prefixes after a percent sign, which is how the
  // substring form `%secret:~0,3%` is caught too.
  for (const argument of ['%SECRET%', '%secret:~0,3%', '%CmdCmdLine%', 'a\nb', 'a\rb', 'a\0b']) {
    expect(() => commandLine('npx.cmd', [argument], env, 'win32')).toThrow();
    expect(commandLine('npx.exe', [argument], env, 'win32')).toEqual({
      file: 'npx.exe',
      args: [argument],
      verbatim: false,
    });
    expect(commandLine('npx.cmd', [argument], env, 'linux').file).toBe('npx.cmd');
  }
});
