/*
 * Asks about paths of which only the script exists on disk, since names are judged by the
 * command's text and the scripts it names.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { fileNamer } from './file-namer';

const workDir = mkdtempSync(join(tmpdir(), 'lorwen-named-'));
// `out.csv` appears only in here, so finding it proves that the script is read. Its two lone stars
// must not count as patterns.
writeFileSync(join(workDir, 'count.py'), 'from os import *\nopen("out.csv", "w").write(str(2 * 3))');

test.each([
  ['python3 count.py', ['out.csv', 'count.py']],
  ['node -e "2 * 3" *.md', ['a.md']],
  ['rm "*"', []],
])('%s names %j', async (command, names) => {
  const isNamed = fileNamer({ command }, workDir);
  const found = [];
  for (const name of ['a.md', 'out.csv', 'count.py', 'notes.txt'])
    if (await isNamed(join(workDir, name))) found.push(name);
  expect(found.sort()).toEqual([...names].sort());
});

test('a command that is given all files of a folder names those, and no others', async () => {
  // The folder is handed over as wholly named, and only files directly in it match.
  const isNamed = fileNamer({ command: 'cd src && sed -i s/a/b/ *' }, workDir, [join(workDir, 'src')]);
  expect([await isNamed(join(workDir, 'src/a.ts')), await isNamed(join(workDir, 'a.txt'))]).toEqual([true, false]);
});
