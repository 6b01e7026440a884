import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import packing from '../electron-builder.js';
import { joinMarkup } from './markup.mjs';
import { buildPageScript } from './page-scripts.mjs';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const source = join(root, 'src');
const out = join(root, 'dist');
const pages = join(out, 'pages');
const { version, bugs } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));

const common = {
  bundle: true,
  sourcemap: true,
  logLevel: 'warning',
  define: {
    VERSION: JSON.stringify(version),
    APP_ID: JSON.stringify(packing.appId),
    FEEDBACK_ADDRESS: JSON.stringify(bugs?.url ?? ''),
    // The update server and its keys, as src/shell/updates/main/settings.ts describes them; without them there is none.
    UPDATES: process.env.LORWEN_UPDATES || 'null',
  },
  absWorkingDir: root,
};

/** Pages reach the main process through the bridge alone. */
const noMainCode = {
  name: 'no-main-code',
  setup(bundler) {
    bundler.onLoad({ filter: /[/\\]src[/\\].*[/\\]main[/\\]/ }, ({ path }) => ({
      errors: [{ text: `Main-process code in a page: ${path}` }],
    }));
  },
};

function mainProcess() {
  const node = { ...common, platform: 'node', target: 'node20', packages: 'external' };
  const scripts = ['chromium', 'electron', 'worker'].map((name) => `src/entry/main/${name}.ts`);
  const preload = { 'electron-preload': 'src/shell/host/main/electron/preload.ts' };
  return [
    // What the start doesn't need is read when it is first used.
    build({ ...node, format: 'esm', splitting: true, entryPoints: scripts, outdir: out }),
    build({ ...node, format: 'cjs', entryPoints: preload, outdir: pages, outExtension: { '.js': '.cjs' } }),
  ];
}

/** Classic scripts: module scripts don't load from `file:` addresses. */
function pageScripts() {
  const page = {
    ...common,
    platform: 'browser',
    target: 'chrome120',
    format: 'iife',
    minify: true,
    plugins: [noMainCode],
    outdir: pages,
  };
  const scripts = [
    'src/entry/page/early.ts',
    'src/entry/page/float.ts',
    'src/shell/backup/page/stress-test.ts',
    'src/companion/retired/page/feel-pals.ts',
  ];
  return [
    ...scripts.map((script) => build({ ...page, entryPoints: [script] })),
    buildPageScript('src/entry/page/main-window.ts', page),
    build({ ...page, sourcemap: false, entryPoints: ['src/entry/page/chromium-preload.ts'] }),
  ];
}

function styles() {
  const sheets = page.features
    .map((feature) => `./src/${feature}/page/page.css`)
    .filter((sheet) => existsSync(join(root, sheet)));
  const css = {
    ...common,
    target: 'chrome120',
    loader: { '.woff2': 'file', '.svg': 'file', '.png': 'file', '.webp': 'file' },
    assetNames: 'files/[name]-[hash]',
  };
  const contents = ['./src/shell/ui/page/styles/index.css', ...sheets].map((sheet) => `@import '${sheet}';`).join('\n');
  return [
    build({ ...css, stdin: { contents, loader: 'css', resolveDir: root }, outfile: join(pages, 'main-window.css') }),
    build({ ...css, entryPoints: ['src/shell/ui/page/styles/fonts.css'], outfile: join(pages, 'fonts.css') }),
    build({ ...css, entryPoints: ['src/companion/float-window/page/float.css'], outfile: join(pages, 'float.css') }),
  ];
}

/** The symbols that the pages name as `#i-name`: our own drawings, else the icon library's. */
function iconSprite() {
  const names = new Set();
  for (const file of readdirSync(source, { recursive: true })) {
    if (!/[/\\]page[/\\].*\.(ts|html)$/.test(file) || /\.test\.ts$/.test(file)) continue;
    for (const [, name] of readFileSync(join(source, file), 'utf8').matchAll(/#i-([a-z0-9-]+)/g)) names.add(name);
  }
  const symbols = [...names].sort().map((name) => {
    const own = join(root, 'assets/icons', `${name}.svg`);
    const path = existsSync(own) ? own : join(root, 'node_modules/lucide-static/icons', `${name}.svg`);
    if (!existsSync(path)) throw new Error(`No icon named ${name}`);
    const drawing = readFileSync(path, 'utf8').match(/<svg[\s\S]*?>([\s\S]*)<\/svg>/)[1];
    return `<symbol id="i-${name}" viewBox="0 0 24 24">${drawing.replace(/\s+/g, ' ')}</symbol>`;
  });
  return `<svg hidden aria-hidden="true">${symbols.join('')}</svg>`;
}

const page = joinMarkup(source, 'entry/page/index.html');
// Windows refuses while a virus scanner or the Explorer looks at a file.
rmSync(out, { recursive: true, force: true, maxRetries: 5 });
mkdirSync(pages, { recursive: true });
await Promise.all([...mainProcess(), ...pageScripts(), ...styles()]);
writeFileSync(join(pages, 'index.html'), page.markup.replace('<!-- icons -->', iconSprite()));
// Shown until the first page loads: its ground is the colour behind the "#" of its address.
writeFileSync(
  join(pages, 'blank.html'),
  '<!doctype html><title>Lorwen</title><link rel="icon" href="icon.png"><script>document.documentElement.style.background = location.hash</script>',
);
for (const name of ['failure.html', 'float.html']) cpSync(join(source, 'entry/page', name), join(pages, name));
cpSync(join(root, 'assets/icon.png'), join(pages, 'icon.png'));
cpSync(join(root, 'assets'), join(out, 'assets'), { recursive: true });
// From here each start lays the tracks into the user's music folder.
cpSync(join(root, 'assets/bgm'), join(out, 'builtin-bgm'), { recursive: true });
cpSync(join(root, 'assets/skills'), join(out, 'builtin-skills'), { recursive: true });
