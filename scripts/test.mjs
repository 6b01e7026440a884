import { build, installBrowser, installPackages, run } from './setup.mjs';

installPackages();
installBrowser();
const npx = (...args) => run(process.execPath, [`node_modules/${args[0]}`, ...args.slice(1)]);
npx('typescript/bin/tsc', '-b');
npx('@biomejs/biome/bin/biome', 'check', '--error-on-warnings');
build();
npx('vitest/vitest.mjs', 'run', ...process.argv.slice(2));
