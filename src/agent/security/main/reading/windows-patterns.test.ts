/*
 * Sets up a temporary folder with a `.env` and a `src/a.ts` and judges Windows command lines in
 * it, with `platform` given as win32 whatever system runs the test. Lines in `asked` must count as
 * showing a secret, those in `run` must not.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { judgeLine } from './reading';

const workDir = mkdtempSync(join(tmpdir(), 'lorwen-patterns-'));
mkdirSync(join(workDir, 'src'));
// Both files hold the same text, so a search for KEY would hit either one; the path alone makes
// `.env` the secret.
for (const name of ['.env', 'src/a.ts']) writeFileSync(join(workDir, name), 'KEY=1\n');

const showsSecrets = async (line: string): Promise<boolean> => {
  const isHidden = (path: string): boolean => path.endsWith('.env');
  const sight = { workDir, homeDir: workDir, platform: 'win32', env: process.env, isHidden, mayHide: () => false };
  return (await judgeLine(line, sight)).hidden;
};

test('on Windows a pattern or a folder can name a secret, too', async () => {
  const asked = [
    'type *',
    'findstr KEY *.*',
    'findstr /s /c:"KEY" *',
    'tar -cf a.tar .',
    'powershell -c "gc *"',
    'powershell -Command "Get-ChildItem -Recurse | Select-String KEY"',
    'powershell -Command "Compress-Archive -Path . -DestinationPath a.zip"',
  ];
  const run = [
    'type src\\*',
    'dir *',
    'git add *',
    'findstr /s KEY *.ts',
    'tar -cf a.tar src',
    'tar -xf a.tar',
    'powershell -c "gci -Recurse -Filter *.ts | sls KEY"',
    'powershell -c "gci -Recurse | Select-Object Name"',
  ];
  // Collects the flagged lines themselves, so a failure names the line that was missed or wrongly
  // flagged.
  const shown: string[] = [];
  for (const line of [...asked, ...run]) if (await showsSecrets(line)) shown.push(line);
  expect(shown).toEqual(asked);
});
