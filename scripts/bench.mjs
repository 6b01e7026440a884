// Runs every measurement of bench/, or those whose names are given, each in a process of its own.
import { readdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build, installBrowser, installPackages, root, run } from './setup.mjs';

const chosen = process.argv.slice(2);
const names = readdirSync(join(root, 'bench'))
  .filter((file) => file.endsWith('.ts'))
  .map((file) => basename(file, '.ts'));
/**
 * Checked before anything is installed or built, so a misspelt name ends the script at once.
 */
const unknown = chosen.filter((name) => !names.includes(name));
if (unknown.length > 0) {
  console.error(`没有这项测量：${unknown.join('、')}。可选：${names.join('、')}`);
  process.exit(1);
}

installPackages();
installBrowser();
build();
/**
 * Imported only here: esbuild is itself a package that installPackages may just have brought.
 */
const esbuild = await import('esbuild');
for (const name of chosen.length > 0 ? chosen : names) {
  const outfile = join(root, '.cache/scripts', `bench-${name}.mjs`);
  const common = { bundle: true, platform: 'node', format: 'esm', packages: 'external', logLevel: 'error' };
  // Packages stay outside the bundle, and Node finds them because the output lies below the
  // project root.
  await esbuild.build({ ...common, entryPoints: [join(root, 'bench', `${name}.ts`)], outfile });
  run(process.execPath, [outfile]);
}
