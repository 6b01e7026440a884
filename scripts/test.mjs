import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, installBrowser, installPackages, root, run } from './setup.mjs';

installPackages();
installBrowser();
const style = ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'];
const chosen = process.argv.slice(2);
const checks = [
  ['node_modules/typescript/bin/tsc', '-b'],
  ['scripts/lint/imports.mjs'],
  ['scripts/lint/css-variables.mjs'],
  // Whoever chooses tests is in the middle of something, and wants their result before that of the style.
  ...(chosen.length > 0 ? [] : [style]),
].map((check) => once(spawn(process.execPath, check, { cwd: root, stdio: 'inherit' }), 'exit'));
build();
const failed = (await Promise.all(checks)).find(([code]) => code !== 0);
if (failed) process.exit(failed[0] ?? 1);

// What tests leave in the temporary folder goes when they end. A short name: the browser puts a socket in it, whose
// path may have a hundred letters.
const folder = mkdtempSync(join(tmpdir(), 'lw-'));
// Programs that run as nobody in particular get through to their own.
chmodSync(folder, 0o711);
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
const env = { ...process.env, TMPDIR: folder, TEMP: folder, TMP: folder };
run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...chosen], { env });
if (chosen.length > 0) run(process.execPath, style);
