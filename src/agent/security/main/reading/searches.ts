import { literally, secretIn, secretNameFitting } from '../../shared/secret-files';
import { type Reader, wordsFor } from './call';
import { type Arguments, hasOption, optionTable, parseArguments, valuesOf } from './options';

const GREP = optionTable(
  'inrRlLcovwxEFGPHhsqabzUTZIyu#e:A:B:C:m:d:',
  'ignore-case no-ignore-case line-number recursive dereference-recursive files-with-matches files-without-match count ' +
    'only-matching invert-match word-regexp line-regexp extended-regexp fixed-strings basic-regexp perl-regexp ' +
    'with-filename no-filename no-messages quiet silent text byte-offset null null-data initial-tab line-buffered binary ' +
    'color? colour? regexp: after-context: before-context: context: max-count: directories: binary-files: label: ' +
    'include: exclude: exclude-dir:',
);

const RIPGREP = optionTable(
  'acFHhiIlNnopPqsSUvwx0e:g:A:B:C:j:m:M:r:t:T:d:E:',
  'text count count-matches fixed-strings with-filename no-filename ignore-case case-sensitive smart-case ' +
    'files-with-matches files-without-match line-number no-line-number column only-matching pretty pcre2 quiet ' +
    'no-messages multiline multiline-dotall invert-match word-regexp line-regexp null heading no-heading json stats trim ' +
    'vimgrep files type-list version no-config no-ignore-messages max-columns-preview one-file-system crlf passthru ' +
    'after-context: before-context: context: regexp: glob: iglob: threads: max-count: max-columns: max-depth: ' +
    'replace: type: type-not: sort: sortr: color: encoding: context-separator: path-separator:',
);

const DIFF = optionTable(
  'rNuqbwBiaystTpencdEZU:C:W:x:I:F:L:',
  'recursive new-file unified? context? brief report-identical-files side-by-side ignore-space-change ignore-all-space ' +
    'ignore-blank-lines ignore-case ignore-tab-expansion ignore-trailing-space ignore-matching-lines: text minimal ' +
    'normal ed rcs show-c-function show-function-line: strip-trailing-cr suppress-common-lines left-column expand-tabs ' +
    'initial-tab speed-large-files no-dereference color? width: exclude: label: tabsize: horizon-lines:',
);

/** Nobody asks for hidden files by their names, but to see them. */
const asksForSecrets = (given: Arguments, options: string): boolean =>
  valuesOf(given, options).some((glob) =>
    glob.split('/').some((part) => {
      const name = (part.startsWith('.') && secretNameFitting(part)) || part;
      return (secretIn(name)?.secrecy ?? 'maybe') !== 'maybe';
    }),
  );

export const grep: Reader = (words) => {
  const given = parseArguments(words, GREP);
  if (!given || asksForSecrets(given, 'include')) return null;
  const files = hasOption(given, 'e regexp') ? given.operands : given.operands.slice(1);
  if (!hasOption(given, 'r R d recursive dereference-recursive directories')) return { args: wordsFor(given), files };
  return {
    args: wordsFor(given),
    argsWithout: (leftOut) =>
      wordsFor(
        given,
        leftOut.map(({ name, isFolder }) => `--exclude${isFolder ? '-dir' : ''}=${literally(name)}`),
      ),
    files: files.length > 0 ? files : ['.'],
    searches: hasOption(given, 'R dereference-recursive') ? 'links' : 'files',
  };
};

export const ripgrep: Reader = (words, { isPipedInto }) => {
  const given = parseArguments(words, RIPGREP);
  if (!given || asksForSecrets(given, 'g glob iglob')) return null;
  const onlyLists = hasOption(given, 'files type-list');
  const patterns = onlyLists || hasOption(given, 'e regexp') ? 0 : 1;
  // Else it guesses, and goes through the folder when the pipe isn't its input after all.
  if (isPipedInto && !onlyLists && given.operands.length === patterns) given.operands.push('-');
  const files = given.operands.slice(patterns);
  // A broken pattern would be shown, and the file that it stands in can be a link to any other.
  const own = ['--no-config', '--no-ignore-messages'];
  return {
    args: wordsFor(given, own),
    argsWithout: (leftOut) => wordsFor(given, [...own, ...leftOut.map(({ name }) => `--iglob=!**/${literally(name)}`)]),
    files: files.length > 0 ? files : ['.'],
    ...(!onlyLists && { searches: 'files' }),
  };
};

/** It looks into folders also without being told to go through them. */
export const diff: Reader = (words) => {
  const given = parseArguments(words, DIFF);
  if (!given) return null;
  return {
    args: wordsFor(given),
    argsWithout: (leftOut) =>
      wordsFor(
        given,
        leftOut.map(({ name }) => `-x${literally(name)}`),
      ),
    files: given.operands,
    searches: 'links',
  };
};
