import { basename, join } from 'node:path';
import { build } from 'esbuild';

/**
 * Bundles the script of a page, and what that brings by `import()` into scripts of their own, each module once. The
 * bundler parts the modules for this only as module scripts, which don't load from `file:` addresses: so each part is
 * bundled again, as a classic script that takes what other parts hold from `lorwenScripts`.
 *
 * What the page's own script shares with later ones is a script as well, `<page>-shared.js`, which the page loads first:
 * the browser reads both at the same time.
 */
export async function buildPageScript(entry, options) {
  const { outputFiles, metafile } = await build({
    ...options,
    entryPoints: [entry],
    format: 'esm',
    splitting: true,
    chunkNames: `${basename(entry, '.ts')}-[name]-[hash]`,
    minify: false,
    sourcemap: 'inline',
    metafile: true,
    write: false,
  });
  const parts = new Map(
    Object.entries(metafile.outputs).map(([path, { imports, exports }]) => {
      const needs = imports.filter(({ kind }) => kind === 'import-statement').map((needed) => nameOf(needed.path));
      return [nameOf(path), { needs, exports }];
    }),
  );
  for (const { path, text } of outputFiles) parts.get(nameOf(path)).text = text;

  const main = nameOf(entry.replace(/\.ts$/, '.js'));
  const shared = withNeeds(main, parts);
  shared.delete(main);
  const later = [...parts.keys()].filter((name) => name !== main && !shared.has(name));
  const classic = (name, contents, isInside) =>
    build({
      ...options,
      format: 'iife',
      stdin: { contents, resolveDir: options.absWorkingDir },
      outdir: undefined,
      outfile: join(options.outdir, name),
      plugins: [fromParts(parts, isInside)],
      logLevel: 'error', // The first step has told what there was to tell.
    });
  const takeOver = (name) => `import * as part from '${name}'; lorwenScripts.modules['${name}'] = part;`;
  await Promise.all([
    classic(main.replace('.js', '-shared.js'), handOver(parts, shared, later), (name) => shared.has(name)),
    classic(main, `import '${main}';`, (other) => other === main),
    ...later.map((name) => classic(name, takeOver(name), (other) => other === name)),
  ]);
}

const nameOf = (path) => `./${basename(path)}`;

/** A part and all that it needs, each after what it needs itself. */
function withNeeds(name, parts, found = new Set()) {
  for (const needed of parts.get(name).needs) if (!found.has(needed)) withNeeds(needed, parts, found);
  return found.add(name);
}

/** The shared script. Handing its parts over costs the start nothing: the objects are made when they are asked for. */
function handOver(parts, shared, later) {
  const held = [...shared].map((name, index) => {
    const { exports } = parts.get(name);
    return {
      imports: `import { ${exports.map((entry) => `${entry} as ${entry}_${index}`)} } from '${name}';`,
      getter: `get '${name}'() { return { ${exports.map((entry) => `get ${entry}() { return ${entry}_${index}; }`)} }; }`,
    };
  });
  const files = later.map((name) => [name, [...withNeeds(name, parts)].filter((needed) => !shared.has(needed))]);
  return `import { loadScript } from './src/entry/page/load-script.ts';
    ${held.map(({ imports }) => imports).join('\n')}
    globalThis.lorwenScripts = {
      load: loadScript,
      files: ${JSON.stringify(Object.fromEntries(files))},
      modules: { ${held.map(({ getter }) => getter)} },
    };`;
}

/** Parts that another script holds are taken from there. */
function fromParts(parts, isInside) {
  return {
    name: 'from-parts',
    setup(bundler) {
      bundler.onResolve({ filter: /^\.\/[^/]+\.js$/ }, ({ path }) => ({ path, namespace: 'part' }));
      bundler.onLoad({ filter: /.*/, namespace: 'part' }, ({ path }) => {
        if (!isInside(path)) return { contents: `module.exports = lorwenScripts.modules['${path}'];` };
        return { contents: parts.get(path).text.replace(/\bimport\((?="\.\/[^"]+\.js"\))/g, 'lorwenScripts.load(') };
      });
    },
  };
}
