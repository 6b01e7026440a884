// Fails on an import that leads upwards, between layers or the agent's folders, and on files that need each other to start.
import { readdirSync, readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { root } from '../setup.mjs';

const IMPORT = /^(?:import|export)\s(type\s)?(?:([^'";]*?)\sfrom\s)?'(\.[^']+)'|\bimport\('(\.[^']+)'\)/gm;
const LAYERS = { base: 0, shell: 1, entry: 3 };
/** Each knows those before it, and all of them `agent/shared` and `agent/main`. */
const AGENT = ['security', 'tools', 'mcp', 'skills', 'memory', 'loop', 'tasks', 'schedule', 'workbench'];

/** Features stand between the shell and the entry's lists. */
const layerOf = (file) => LAYERS[file.split('/')[0]] ?? 2;
const isAbove = (target, file) => {
  const [[feature, folder], [ownFeature, ownFolder]] = [target, file].map((path) => path.split('/'));
  const isAgent = feature === 'agent' && ownFeature === 'agent';
  return layerOf(target) > layerOf(file) || (isAgent && AGENT.indexOf(folder) > AGENT.indexOf(ownFolder));
};
const onlyTypes = (names = '') => /^\{(\s*type\s[^,}]+,?)+\s*\}$/.test(names);

const source = join(root, 'src');
const files = readdirSync(source, { recursive: true })
  .map((file) => file.replaceAll('\\', '/'))
  .filter((file) => /\.ts$/.test(file) && !/\.test\.ts$/.test(file));
const known = new Set(files);

/** What each file needs before its own code runs. */
const needs = new Map();
const faults = [];
for (const file of files) {
  const needed = [];
  for (const [, type, names, fixed, later] of readFileSync(join(source, file), 'utf8').matchAll(IMPORT)) {
    const path = posix.join(posix.dirname(file), fixed ?? later);
    const target = [`${path}.ts`, `${path}/index.ts`, path].find((name) => known.has(name));
    if (!target) continue;
    if (isAbove(target, file)) faults.push(`${file} imports ${target}, which stands above it`);
    if (fixed && !type && !onlyTypes(names)) needed.push(target);
  }
  needs.set(file, needed);
}

const done = new Set();
function findRing(file, path) {
  if (path.includes(file)) return faults.push(`Import ring: ${[...path.slice(path.indexOf(file)), file].join(' > ')}`);
  if (done.has(file)) return;
  for (const needed of needs.get(file)) findRing(needed, [...path, file]);
  done.add(file);
}
for (const file of files) findRing(file, []);

if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exit(1);
}
