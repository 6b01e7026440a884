/*
 * Runs `expandMacPath` on a made-up home in the temp folder. Platform, home and environment are
 * passed in, so the macOS case can be tested on Linux, too.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { expandMacPath } from './mac-path';

// Paths of Windows hold the colon that separates them here.
test.skipIf(process.platform === 'win32')(
  'macOS: tool folders that exist come first, with the runtime that nvm uses',
  () => {
    vi.spyOn(console, 'log').mockImplementation(() => {});
    const home = mkdtempSync(join(tmpdir(), 'lorwen-home-'));
    const versions = join(home, '.nvm/versions/node');
    const [local, v9, v20] = [join(home, '.local/bin'), join(versions, 'v9.11.2/bin'), join(versions, 'v20.1.0/bin')];
    for (const folder of [local, v9, v20, join(home, 'bin'), join(home, '.nvm/alias')])
      mkdirSync(folder, { recursive: true });
    const pathOf = (platform: NodeJS.Platform): string[] => {
      const env = { PATH: `/sbin:${join(home, 'bin')}` };
      expandMacPath(env, home, platform);
      // Whether this folder exists depends on the machine that runs the test.
      return env.PATH.split(':').filter((folder) => folder !== '/usr/local/bin');
    };
    // `v20.1.0` wins as a version, though `v9.11.2` sorts higher as text. `bin` was in the PATH
    // before and keeps its place.
    expect(pathOf('darwin')).toEqual([local, v20, '/sbin', join(home, 'bin')]);
    // Without the `v` and with a line break, the alias still has to lead to the folder `v9.11.2`.
    writeFileSync(join(home, '.nvm/alias/default'), '9.11.2\n');
    expect(pathOf('darwin')).toEqual([local, v9, '/sbin', join(home, 'bin')]);
    expect(pathOf('win32')).toEqual(['/sbin', join(home, 'bin')]);
  },
);
