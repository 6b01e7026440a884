import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { hasSecretFileBelow } from './secret-search';

test('a secret file is found at any depth, below the workspace and the home folder', async () => {
  const root = mkdtempSync(join(tmpdir(), 'lorwen-search-'));
  for (const folder of ['work/src/deep', 'work/lib', 'home/.ssh']) mkdirSync(join(root, folder), { recursive: true });
  writeFileSync(join(root, 'work/src/deep/.env.local'), '');
  const found = ['.', 'src', './lib', 'none', '~', '../home'].map((folder) =>
    hasSecretFileBelow([folder], join(root, 'work'), join(root, 'home')),
  );
  expect(await Promise.all(found)).toEqual([true, true, false, false, true, true]);
});
