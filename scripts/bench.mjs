// Runs every measurement of bench/, or those whose names are given, each in a process of its own.
import { existsSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build as bundle } from 'esbuild';
import { build, root, run } from './setup.mjs';

const chosen = process.argv.slice(2);
const names = readdirSync(join(root, 'bench'))
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'));
const unknown = chosen.filter((name) => !names.includes(name));
if (unknown.length > 0) {
  console.error(`没有这项测量：${unknown.join('、')}。可选：${names.join('、')}`);
  process.exit(1);
}

if (!existsSync(join(root, 'node_modules'))) run('npm', ['ci']);
build();
for (const name of chosen.length > 0 ? chosen : names) {
  const outfile = join(root, '.cache/scripts', `bench-${name}.mjs`);
  const common = { bundle: true, platform: 'node', format: 'esm', packages: 'external', logLevel: 'error' };
  await bundle({ ...common, entryPoints: [join(root, 'bench', `${name}.ts`)], outfile });
  run(process.execPath, [outfile]);
}
