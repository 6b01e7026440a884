import { textsOf } from './allowed-options';
import { below } from './command-folder';
import type { ProgramCall } from './read-only';
import type { ShellWord } from './shell-line';

const MAX_FOLDERS = 20;

/**
 * The folders whose files a line of reading programs prints with all below them; null when that can't be told.
 * `isSure`: each change of the folder has worked when the next program starts.
 */
export function searchedFolders(calls: readonly ProgramCall[], isSure: boolean): string[] | null {
  const searches = new Set<string>();
  let folders = ['.'];
  for (const { name, args } of calls) {
    if (name === 'cd') {
      const next = folders.map((folder) => below(folder, args[0]?.text ?? '~'));
      folders = isSure ? next : [...new Set([...folders, ...next])];
      if (folders.length > MAX_FOLDERS) return null;
    }
    const targets = targetsOf(name, args);
    if (!targets) return null;
    for (const folder of folders) for (const target of targets) searches.add(below(folder, target));
  }
  return [...searches];
}

const GREP_FLAGS = new Set(
  (
    'recursive dereference-recursive ignore-case line-number files-with-matches files-without-match count fixed-strings ' +
    'extended-regexp perl-regexp word-regexp line-regexp invert-match only-matching color no-messages with-filename ' +
    'no-filename text null'
  )
    .split(' ')
    .map((name) => `--${name}`),
);

function targetsOf(name: string, args: readonly ShellWord[]): string[] | null {
  const texts = textsOf(args);
  const isDiff = name === 'diff' && texts.some((text) => /^-(?:[a-zA-Z]*r|-r)/.test(text));
  const isGrep = /^[ef]?grep$/.test(name) && texts.some((text) => /^-(?:[a-zA-Z]*[rRd]|-(?:r|de|di))/.test(text));
  if (!isGrep && !isDiff) return [];
  // The value of a long option in a word of its own could be taken for the pattern.
  if (isGrep && texts.some((text) => /^--[a-z-]+$/.test(text) && !GREP_FLAGS.has(text))) return null;
  if (args.some(({ live }) => live.includes('$'))) return null;

  const paths = args.filter(({ text }, at) => !text.startsWith('-') && !(isGrep && takesNext(texts[at - 1])));
  const hasPattern = isGrep && !texts.some((text) => /^-(?:[a-zA-Z]*[ef]|-(?:regexp|file)=)/.test(text));
  const folders = paths.slice(hasPattern ? 1 : 0).map(withoutWildcard);
  return folders.length > 0 ? folders : ['.'];
}

const takesNext = (option = ''): boolean => /^-[a-zA-Z]*[ABCDdefm]$/.test(option);

/** The folder that holds all that a path with wildcards can fit. */
function withoutWildcard({ text, live }: ShellWord): string {
  const wildcard = live.search(/[*?[]/);
  return wildcard < 0 ? text : text.slice(0, text.lastIndexOf('/', wildcard) + 1) || '.';
}
