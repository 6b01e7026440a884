/*
 * Reads the source tree as text and checks that the shell does not depend on features. Names are
 * gathered from the features first: what their page scripts publish or declare in `api.ts`, and
 * the ids in their HTML. usedIn then searches the shell's own sources for these names and reports
 * them by file, so a failure shows where the dependency is.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ALLOWED_ON_CHANNELS } from './bridge/shared/channels';

const source = join(import.meta.dirname, '..');
/**
 * Windows gives backslashes, while the patterns below expect slashes.
 */
const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).map((file) => file.replaceAll('\\', '/'));
const read = (file: string): string => readFileSync(join(source, file), 'utf8');
/**
 * The pattern needs the `g` flag, or `matchAll` throws, and its first group must hold the name.
 */
const found = (text: string, pattern: RegExp): string[] => [...text.matchAll(pattern)].map(([, name]) => name!);

/** But for the contracts. */
const shell = files.filter(
  (file) => /^shell\/.*\.(ts|css)$/.test(file) && !/\.test\.ts$|^shell\/(bridge|store)\/shared/.test(file),
);
const features = files.filter((file) => !/^(base|shell|entry)\//.test(file));

/** By file, what of `names` it uses. */
function usedIn(names: readonly string[], use: (text: string) => string[]): Record<string, string[]> {
  // Only names from the given list count, so `modules.x` for something the shell itself publishes
  // is no finding unless a feature has that name too.
  const known = new Set(names);
  const uses = shell.map((file) => [file, use(read(file)).filter((name) => known.has(name))] as const);
  return Object.fromEntries(uses.filter(([, used]) => used.length > 0));
}

test('the shell imports no feature, calls none by its name, and looks up none of its elements', () => {
  const imports = shell.filter((file) => /from '[./]*\/(agent|chat|companion|desk|entry|life)\//.test(read(file)));
  expect(imports).toEqual([]);

  // Also what features to come will publish.
  const published = features
    .filter((file) => /\/page\/.*\.ts$/.test(file))
    .flatMap((file) => found(read(file), file.endsWith('/api.ts') ? /^ {4}(\w+)[(:]/gm : /\bpublish\('(\w+)'/g));
  // Without a known name in the list, a pattern that matches nothing would let the next check pass
  // on an empty list. The check for 'task-list' does the same for ids.
  expect(published).toContain('addTask');
  expect(usedIn(published, (text) => found(text, /\bmodules\.(\w+)/g))).toEqual({});

  const ids = features.filter((file) => file.endsWith('.html')).flatMap((file) => found(read(file), /\bid="([^"]+)"/g));
  expect(ids).toContain('task-list');
  // Channels are contracts; one bears the name of an element.
  const own = ids.filter((id) => !ALLOWED_ON_CHANNELS.has(id));
  // Takes a word right after a quote, a backtick or `#`, so `'task-list'` and `'#task-list'` both
  // give task-list.
  expect(usedIn(own, (text) => found(text, /['"#`]([a-z][\w-]+)/g))).toEqual({});
});
