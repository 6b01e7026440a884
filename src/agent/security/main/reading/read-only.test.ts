import { expect, test } from 'vitest';
import { isReadOnlyShellCommand } from './read-only';
import { readingOf } from './reading';

test('cmd has a list of its own', async () => {
  const reads = [
    'dir /s C:\\x',
    'type a.txt | findstr /i /c:"a b"',
    'cd src & dir',
    'git.exe status',
    'date /t',
    'dir 2>nul',
    'findstr "错误" 日志.txt',
  ];
  const more = String.raw`
del a
type *
type .env
type ".env "
type ENV~1
type a.txt,.env
type a.txt=.env
find "S" ".env "
fc a.txt ENV~1
echo 'a' & del 'b'
echo "a\" & del x & "b"
echo %PATH%
echo !x!
di^r
ls
date
dir > x
findstr /s KEY *.ts
findstr -g:.env a.txt
findstr KEY .eñv
git log --output=x
tasklist /s host
systeminfo -s host
dir //host/x
type con`
    .trim()
    .split('\n');
  expect(reads.filter((line) => !isReadOnlyShellCommand(line, 'win32'))).toEqual([]);
  expect(more.filter((line) => isReadOnlyShellCommand(line, 'win32'))).toEqual([]);
});

test('on Windows a name is what the program takes for one, in the folder that it looks in', () => {
  const sight = { workDir: 'C:\\x', homeDir: 'C:\\y', env: {}, isHiddenEntry: () => false, msLeft: () => 1000 };
  const isHidden = (path: string) => path.endsWith('key');
  const read: string[] = [];
  for (const line of [
    'type d:\\a.txt & dir d:',
    'type d:a.txt',
    'find "x" <"d:"a.txt',
    'find "x" a/i',
    'find "x" key/i',
  ]) {
    if (readingOf(line, { ...sight, isHidden, platform: 'win32' })) read.push(line);
  }
  expect(read).toEqual(['type d:\\a.txt & dir d:', 'find "x" a/i']);

  const reading = readingOf('findstr x "a b"\\ "c key d"', { ...sight, isHidden, platform: 'win32' });
  expect(reading?.line).toBe('findstr x "a b\\\\" "c key d"');
});
