// Fails on a CSS variable that is used but nowhere set: the browser would leave the whole declaration out, without a word.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';

/** What has a fallback may be missing. */
const USED = /var\(\s*(--[\w-]+)\s*\)/g;
/** In a style sheet or a `style` attribute, or as a name that a script sets. */
const SET = /(--[\w-]+)\s*:|['"`](--[\w-]+)['"`]/g;

const source = join(root, 'src');
const files = readdirSync(source, { recursive: true }).filter((file) => /\.(css|html|ts)$/.test(file));
const texts = files.map((file) => [file, readFileSync(join(source, file), 'utf8')]);
const known = new Set(texts.flatMap(([, text]) => [...text.matchAll(SET)].map(([, name, set]) => name ?? set)));
const faults = texts.flatMap(([file, text]) =>
  [...text.matchAll(USED)].filter(([, name]) => !known.has(name)).map(([, name]) => `${file}: nobody sets ${name}`),
);
if (faults.length > 0) {
  console.error(faults.join('\n'));
  process.exit(1);
}
