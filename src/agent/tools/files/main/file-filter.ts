import { existsSync } from 'node:fs';
import { join, relative } from 'node:path';
import { escapeRegex } from '../../../../base/data/shared/text';
import { meantPath } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { type NameFilter, nameFilter } from '../shared/name-filter';
import { type SearchRoot, slashed } from './walk';

const WILD = /[*?{]/;

/**
 * A pattern that begins with a whole path, such as "/home/li/src/*.ts" or "~/notes/*.md", as its folder and the rest; null for
 * others. A "/" alone at the beginning means `folder` itself, as in the files of git.
 */
export function splitWhole(folder: string, pattern: string): { folder: string; pattern: string } | null {
  const [start, ...names] = slashed(pattern.trim()).split('/') as [string, ...string[]];
  if (names.length === 0 || meantPath(folder, `${start}/`) === join(folder, start)) return null;
  const [first] = names as [string];
  const isOwn = WILD.test(first) || existsSync(join(folder, first)) || !existsSync(`/${first}`);
  if (start === '' && isOwn && !pattern.startsWith(folder)) return null;
  const wild = names.findIndex((name) => WILD.test(name));
  const end = wild < 0 ? names.length - 1 : wild;
  const place = meantPath(folder, [start, ...names.slice(0, end), ''].join('/'));
  return { folder: resolveRealPath(place) ?? place, pattern: names.slice(end).join('/') };
}

/** The files that a pattern means in a searched folder. Throws what the model reads. */
export function fileFilter(
  { folder, prefix }: Pick<SearchRoot, 'folder' | 'prefix'>,
  pattern: string,
  options?: { matchesCase?: boolean },
): NameFilter {
  const written = slashed(pattern).replaceAll(`!${slashed(folder)}/`, '!/');
  const whole = splitWhole(folder, written);
  if (whole) return nameFilter(`/${slashed(join(relative(folder, whole.folder), whole.pattern))}`, options);
  if (!prefix || existsSync(join(folder, prefix.split('/')[0]!))) return nameFilter(written, options);
  // Models also write the folder's own path once more, in each pattern of a list.
  const repeated = new RegExp(`(?<=^|[!,;|{]\\s*)${escapeRegex(prefix)}`, 'g');
  return nameFilter(written.replace(repeated, '/'), options);
}
