/*
 * Holds the checks that tell from a program's words whether a call of it only reads.
 * READERS_BY_NAME leads from a name to its check: some programs pass with whatever they are given,
 * runtimes only when asked for their version, and others by a list of options, often with rules
 * for their scripts or operands. A name without an entry is not known to read, and callers have to
 * refuse it.
 */
import { allowedOptions, operandsOf, type ReadsWith, textsOf, valuesOf } from './allowed-options';
import { isReadOnlyGit } from './read-only-git';
import { secretNameFitting } from './secret-files';
import { isHarmlessSed } from './sed-script';

const VERSION_FLAGS = ['--version', '-version', '-V', '-v'];
/**
 * Only the first word of an `npm` call is held against these.
 */
const NPM_QUERIES = [...VERSION_FLAGS, 'ls', 'list', 'outdated', 'old', 'view', 'info', 'show'];

/**
 * `every` is true for an empty list, so the length is asked first: a bare `node` runs what it gets
 * as input. "node --version app.js" fails too, as each word must be a flag.
 */
const asksVersion: ReadsWith = (words) =>
  words.length > 0 && textsOf(words).every((text) => VERSION_FLAGS.includes(text));

/**
 * "-delete", "-exec", "-ok" and "-fprint" are missing, since they delete, run or write. The names
 * become alternatives of one expression, which is why patterns may stand among them; the last lets
 * values such as "-7" or "-10k" pass, as in "-mtime -7".
 */
const FIND_TESTS =
  'name iname path ipath wholename iwholename regex iregex regextype type xtype size empty perm user group uid gid ' +
  'nouser nogroup links inum samefile mtime mmin atime amin ctime cmin newer newer[aBcm][aBcmt] anewer cnewer readable ' +
  'writable executable maxdepth mindepth depth d prune xdev mount follow noleaf daystart quit print print0 printf ls ' +
  'not and or a o true false H L P E \\d+[a-zA-Z]?';

/**
 * "-f" is missing: it takes the program from a file, where AWK_DEEDS could not look at it.
 */
const awkOptions = allowedOptions({ valued: 'Fv', long: 'field-separator assign' });
/** Programs for awk can run others, write, and read files whose names they make up. */
const AWK_DEEDS = /[|>@`]|\b(?:system|getline|ARGV|ARGC)\b/;

/**
 * "-i" would edit files in place, and "-f" would take a script from a file that isHarmlessSed
 * never sees.
 */
const sedOptions = allowedOptions({ short: 'nErsuz', valued: 'e', long: 'quiet silent regexp-extended expression' });

const sedReads: ReadsWith = (words) => {
  const given = valuesOf(words, 'e', 'expression');
  // With "-e" all operands are files; without it the first operand is the script.
  const scripts = given.length > 0 ? given : operandsOf(words).slice(0, 1);
  // Without the check of the length, a call with no script would pass, as `every` is true for an
  // empty list.
  return sedOptions(words) && scripts.length > 0 && scripts.every(isHarmlessSed);
};

/**
 * "-s" and "--set" are missing because they set the clock.
 */
const dateOptions = allowedOptions({
  short: 'uRj',
  valued: 'Idrv',
  long: 'utc universal date iso-8601 rfc-3339 rfc-email',
});

/** A date that is the value of no option sets the clock. */
const dateReads: ReadsWith = (words) =>
  dateOptions(words) &&
  textsOf(words).every((text, at) => /^[-+]/.test(text) || /^(?:-[drv]|--date)$/.test(words[at - 1]?.text ?? ''));

/**
 * "--pre" would start a program for each file. "--hidden" and "-uu" would search hidden files,
 * which the check of globs below relies on being left out.
 */
const ripgrepOptions = allowedOptions({
  short: 'acFHhiILlNnopqSsUvwx0P',
  valued: 'ABCeEgjmMrtTd',
  long:
    'after-context before-context color column context count count-matches files files-with-matches files-without-match ' +
    'fixed-strings glob heading iglob ignore-case json line-number max-columns max-count max-depth multiline ' +
    'no-filename no-heading no-line-number no-messages only-matching pcre2 quiet regexp sort sortr smart-case stats trim ' +
    'type type-list type-not version with-filename word-regexp',
});

/** It leaves hidden files alone, unless a glob asks for them. */
const ripgrepReads: ReadsWith = (words) =>
  ripgrepOptions(words) &&
  [...valuesOf(words, 'g', 'glob'), ...valuesOf(words, 'g', 'iglob')].every(
    (glob) => glob.startsWith('!') || !glob.split('/').some((part) => secretNameFitting(part)),
  );

/**
 * A second operand of `uniq` is the file it writes to, so its entry in the map also counts the
 * operands.
 */
const uniqOptions = allowedOptions({ short: 'cdDiuz', valued: 'fsw', long: 'count repeated unique ignore-case' });
/**
 * An operand would set the machine's name, as would "-F" from a file; the map therefore allows no
 * operands.
 */
const hostnameOptions = allowedOptions({ short: 'sfdiIA', long: 'short fqdn long domain ip-address all-ip-addresses' });

/** They only read, whatever they are given. */
const READERS =
  'ls pwd cat head tail wc grep egrep fgrep which whereis whoami id cal uname uptime stat du df ps basename dirname ' +
  'realpath readlink md5sum sha1sum shasum sha256sum echo true false test [ seq cut tr column jq diff cmp sw_vers';

/**
 * The checks for Windows look up each of these in READERS_BY_NAME and rely on finding it, so the
 * map must keep an entry for each name.
 */
export const RUNTIMES = 'node python python3 java go rustc dotnet';

/**
 * Names must be parted by exactly one space, or the empty name gets an entry too.
 */
const each = (names: string, reads: ReadsWith): [string, ReadsWith][] => names.split(' ').map((name) => [name, reads]);

/** The programs that may read without a question, and when. */
export const READERS_BY_NAME: ReadonlyMap<string, ReadsWith> = new Map([
  ...each(READERS, () => true),
  ...each(RUNTIMES, asksVersion),
  ...each('rg ripgrep', ripgrepReads),
  ['cd', (words) => words.length <= 1 && !/^-|[*?[$]/.test(words[0]?.live ?? '')],
  // In some shells "-v" sets a variable, PATH among them.
  ['printf', (words) => !words[0]?.text.startsWith('-')],
  ['find', allowedOptions({ other: new RegExp(`^-(?:${FIND_TESTS.replaceAll(' ', '|')})$`) })],
  ['sed', sedReads],
  ['awk', (words) => awkOptions(words) && !AWK_DEEDS.test(textsOf(words).join(' ').replaceAll('||', ''))],
  [
    'sort',
    allowedOptions({
      short: 'bdfghiMnrRVcCsuz',
      valued: 'kt',
      long: 'reverse unique numeric-sort human-numeric-sort version-sort ignore-case key field-separator stable check',
    }),
  ],
  ['uniq', (words) => uniqOptions(words) && operandsOf(words).length <= 1],
  [
    'tree',
    allowedOptions({
      short: 'adfilsuphgDFqNQrtUvcxCAnSJX',
      valued: 'LIP',
      long: 'dirsfirst noreport prune gitignore filelimit du si sort charset inodes',
    }),
  ],
  ['date', dateReads],
  ['hostname', (words) => hostnameOptions(words) && operandsOf(words).length === 0],
  ['file', allowedOptions({ short: 'bihILNr0', long: 'brief mime mime-type mime-encoding dereference' })],
  // With an argument macOS runs a program.
  ['arch', (words) => words.length === 0],
  ['git', isReadOnlyGit],
  ['npm', ([first]) => NPM_QUERIES.includes(first?.text ?? '')],
]);
