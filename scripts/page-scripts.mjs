import { basename, join } from 'node:path';
import { build } from 'esbuild';

const LOADER = 'src/entry/page/load-script.ts';

/**
 * Bundles the script of a page, and what that brings by `import()` into scripts of their own, each module once. The
 * bundler parts the modules for this only as module scripts, which don't load from `file:` addresses: so each part is
 * bundled again, as a classic script that takes what other parts hold from `lorwenScripts`.
 */
export async function buildPageScript(entry, options) {
  const { outputFiles, metafile } = await build({
    ...options,
    entryPoints: [entry],
    format: 'esm',
    splitting: true,
    minify: false,
    sourcemap: 'inline',
    metafile: true,
    write: false,
  });
  const parts = new Map(outputFiles.map(({ path, text }) => [`./${basename(path)}`, { text, needs: [] }]));
  for (const [path, { imports }] of Object.entries(metafile.outputs)) {
    const needs = imports.filter(({ kind, external }) => kind === 'import-statement' && !external);
    parts.get(`./${basename(path)}`).needs = needs.map((needed) => `./${basename(needed.path)}`);
  }
  const main = `./${basename(entry, '.ts')}.js`;
  const atStart = withNeeds(main, parts);
  const later = [...parts.keys()].filter((name) => !atStart.has(name));
  const shared = new Set(later.flatMap((name) => parts.get(name).needs).filter((name) => atStart.has(name)));
  const files = Object.fromEntries(
    later.map((name) => [name, [...withNeeds(name, parts)].filter((needed) => !atStart.has(needed))]),
  );
  const start = `import { loadScript } from '${join(options.absWorkingDir, LOADER)}';
    ${[...shared].map((name, index) => `import * as part${index} from '${name}';`).join('\n')}
    const modules = { ${[...shared].map((name, index) => `'${name}': part${index}`).join()} };
    globalThis.lorwenScripts = { load: loadScript, files: ${JSON.stringify(files)}, modules };`;

  const classic = (name, contents, isInside) =>
    build({
      ...options,
      format: 'iife',
      stdin: { contents, resolveDir: options.absWorkingDir, sourcefile: name },
      outdir: undefined,
      outfile: join(options.outdir, name),
      plugins: [fromParts(parts, isInside, start)],
      logLevel: 'error', // The first step has told what there was to tell.
    });
  await Promise.all([
    classic(main, `import './start.js'; import '${main}';`, (name) => atStart.has(name)),
    ...later.map((name) =>
      classic(
        name,
        `import * as part from '${name}'; lorwenScripts.modules['${name}'] = part;`,
        (other) => other === name,
      ),
    ),
  ]);
}

/** A part and all that it needs, each after what it needs itself. */
function withNeeds(name, parts, found = new Set()) {
  for (const needed of parts.get(name).needs) if (!found.has(needed)) withNeeds(needed, parts, found);
  return found.add(name);
}

/** Parts that another script holds are taken from there. */
function fromParts(parts, isInside, start) {
  return {
    name: 'from-parts',
    setup(bundler) {
      bundler.onResolve({ filter: /^\.\/[^/]+\.js$/ }, ({ path }) => ({ path, namespace: 'part' }));
      bundler.onLoad({ filter: /.*/, namespace: 'part' }, ({ path }) => {
        if (path === './start.js') return { contents: start, resolveDir: '/' };
        if (!isInside(path)) return { contents: `module.exports = lorwenScripts.modules['${path}'];` };
        return { contents: parts.get(path).text.replace(/\bimport\((?="\.\/[^"]+\.js"\))/g, 'lorwenScripts.load(') };
      });
    },
  };
}
