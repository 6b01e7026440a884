import { isHarmlessSed } from '../../shared/sed-script';
import { asWritten, ofFiles, ofNames, ofTexts, type Reader, wordsFor } from './call';
import { nameSet, optionTable, parseArguments, valuesOf } from './options';
import { diff, grep, ripgrep } from './searches';

const FIND_TESTS = nameSet(
  'empty nouser nogroup readable writable executable depth d prune xdev mount follow noleaf daystart quit print print0 ' +
    'ls not and or a o true false',
);
const FIND_TESTS_WITH_VALUE =
  /^(?:i?(?:name|path|regex|lname)|i?wholename|regextype|x?type|size|perm|user|group|uid|gid|links|inum|samefile|[mac](?:time|min)|newer(?:[aBcm][aBcmt])?|[ac]newer|maxdepth|mindepth|printf|fstype|used)$/;
const DEED = /^-(?:delete|exec|ok|fprint|fls)/;

/** Its words keep their order: they are an expression, not options. */
const find: Reader = (words) => {
  let at = words.findIndex((word) => !/^-[HLPE]$/.test(word));
  if (at < 0) at = words.length;
  const files: string[] = [];
  while (at < words.length && !/^(?:-.|[(),!]$)/.test(words[at]!)) files.push(words[at++]!);
  if (files.length === 0) files.push('.');
  for (; at < words.length; at++) {
    const word = words[at]!;
    if (/^[(),!]$/.test(word)) continue;
    if (!word.startsWith('-')) return null;
    const name = word.slice(1);
    if (FIND_TESTS.has(name)) continue;
    const value = words[++at];
    // Whoever writes "-name -delete" has left something out.
    if (!FIND_TESTS_WITH_VALUE.test(name) || value === undefined || DEED.test(value)) return null;
    if (/^(?:samefile|[ac]?newer(?:.[^t])?)$/.test(name)) files.push(value);
  }
  return { args: [...words], files, onlyNames: true };
};

const SED = optionTable('nErsuze:', 'quiet silent regexp-extended separate unbuffered null-data expression:');

const sed: Reader = (words) => {
  const given = parseArguments(words, SED);
  if (!given) return null;
  const inOptions = valuesOf(given, 'e expression');
  const [script, ...rest] = given.operands;
  const scripts = inOptions.length > 0 ? inOptions : [script ?? 'w'];
  if (!scripts.every(isHarmlessSed)) return null;
  return { args: wordsFor(given), files: inOptions.length > 0 ? given.operands : rest };
};

const AWK = optionTable('F:v:', 'field-separator: assign:');
/**
 * Programs for awk can run others, write, and read files whose names they make up. What stands before a word can be a
 * number: "0xasystem()".
 */
const AWK_DEEDS = /[|>@`]|(?:system|getline|close|fflush|extension|ARGV|ARGC|ARGIND|SYMTAB|FUNCTAB|PROCINFO)\b/;

const awk: Reader = (words) => {
  const given = parseArguments(words, AWK);
  const [program, ...operands] = given?.operands ?? [];
  // Up to the first brace nothing is printed: there ">" only compares.
  const deeds = program?.replace(/^[^{]+/, (pattern) => pattern.replaceAll('>', ' ')).replace(/\|\||>=/g, ' ');
  if (!given || deeds === undefined || AWK_DEEDS.test(deeds)) return null;
  // "name=value" sets a variable, but to some "name==value" is a file. An address under "/inet" can be a connection.
  return { args: wordsFor(given), files: operands, mustExist: true };
};

const JQ = optionTable(
  'nrjasSCMceR',
  'null-input raw-input raw-output join-output ascii-output slurp sort-keys color-output monochrome-output ' +
    'compact-output exit-status tab seq stream',
);
/** Values stand in words of their own. */
const JQ_VALUES: Readonly<Record<string, number>> = { '--arg': 2, '--argjson': 2, '--indent': 1 };

const jq: Reader = (words) => {
  const [plain, values]: [string[], string[]] = [[], []];
  for (let at = 0; at < words.length; at++) {
    const count = JQ_VALUES[words[at]!] ?? 0;
    // It would take what comes first for a value.
    if (at + count >= words.length) return null;
    (count > 0 ? values : plain).push(...words.slice(at, at + count + 1));
    at += count;
  }
  const given = parseArguments(plain, JQ);
  const [filter, ...files] = given?.operands ?? [];
  if (!given || given.behind || filter === undefined) return null;
  if (/\b(?:import|include|modulemeta|env|ENV)\b/.test(filter)) return null;
  return { args: [...values, ...wordsFor(given)], files };
};

const PS_COLUMNS = nameSet(
  'pid ppid pgid pgrp sid sess user uid ruser ruid euser euid group gid comm cmd args command ucmd ucomm tty tt tname ' +
    'stat state s etime etimes time cputime cputimes c pcpu %cpu pmem %mem rss rssize rsz vsz vsize size nice ni pri ' +
    'lstart start start_time stime bsdstart bsdtime nlwp thcount wchan psr f flags tid lwp spid',
);
const isPsColumns = (list = ''): boolean =>
  list !== '' && list.split(/[ ,]/).every((column) => PS_COLUMNS.has(column.replace(/=.*/, '')));

/** Numbers, or names that can't be taken for letters of options. */
const PS_CHOICE = /^(?:\d+|\w[\w.-]+)(?:,[\w.-]+)*$/;
const PS_OPTION =
  /^(?:-[AadefFHjlLmMrTuvwxyc]+|[acfgjlmrTuvwx]+|[\d,]+|--(?:sort|pid|ppid|user)=[\w%,+-]+|--(?:no-headers|forest))$/;

/** "e" without a dash, and other columns, show the variables of other programs. */
const isHarmlessPs = (words: readonly string[]): boolean => {
  for (let at = 0; at < words.length; at++) {
    const [, columns] = /^(?:-[AadefFHjlLmwxy]*|[afgjlrTuwx]*)o(.*)$/.exec(words[at]!) ?? [];
    if (columns !== undefined) {
      if (!isPsColumns(columns || words[++at])) return false;
    } else if (/^-[AadefFHjlLmwxy]*[pCuUGgt]$/.test(words[at]!) && PS_CHOICE.test(words[at + 1] ?? '')) at++;
    else if (!PS_OPTION.test(words[at]!)) return false;
  }
  return true;
};

/** Where it doesn't understand its options, it takes them again as if they had no dash. "-A" is "-e" without that danger. */
const ps: Reader = (words) => {
  const args = words.map((word) => word.replace(/^-[^-o]+/, (letters) => letters.replaceAll('e', 'A')));
  return isHarmlessPs(words) ? { args, files: [] } : null;
};

const isNumber = (word = ''): boolean => /^[-+]?\d+(?:\.\d+)?$/.test(word);
/** Of the value, or of the width that stands in another one. */
const FORMATS_NUMBER = /%[-+ 0#'\d.*$hlLqjzt]*[diouxXeEfFgGaA*]/;
/** The value of "%n" is a variable, which is set. To some shells "%\x6e" and "\u0025n" are the same. */
const SETS_VARIABLE = /%[-+ 0#'\d.*$hlLqjzt]*[n\\]|\\u/i;
/** Other words are worked out by some shells where a number is due. */
const NO_SUM = /^(?:[-+]?[\d.]+|[\p{L}\p{N}_ ./:]*)$/u;

/** Some shells work out what stands beside a comparison of numbers, and run what is in it. */
const test = (words: readonly string[]): boolean =>
  words.every((word, at) => {
    if (/^-(?:eq|ne|lt|le|gt|ge)$/.test(word)) return isNumber(words[at - 1]) && isNumber(words[at + 1]);
    return !/^-[^\d]/.test(word) || /^-(?:[bcdefghkLnprsSuwxzOGNao]|nt|ot|ef)$/.test(word);
  });

const testing: Reader = (words) =>
  test(words) ? { args: [...words], files: words.filter((word) => !/^(?:-.*|[!=<>()[\]]+|)$/.test(word)) } : null;

const TREE = optionTable(
  'adfilsuphgDFqNQrtUvcxCAnSJXL:I:P:',
  'dirsfirst noreport prune gitignore du si inodes device metafirst ignore-case matchdirs filelimit= charset= sort=',
);

/** Wherever in a word an option stands, its value is the next word. */
const tree: Reader = (words) => {
  const given = words.some((word) => /^-\w*[LIP]./.test(word)) ? null : parseArguments(words, TREE);
  if (!given || given.behind) return null;
  const options = given.options.flatMap(({ name, value }) => {
    if (name.length === 1) return value === null ? [`-${name}`] : [`-${name}`, value];
    return [value === null ? `--${name}` : `--${name}=${value}`];
  });
  return { args: [...options, ...given.operands], files: given.operands, onlyNames: true };
};

const DATE = optionTable('uRjI?d:v:r:', 'utc universal date: iso-8601? rfc-3339= rfc-email');

/** Any other operand than a format sets the clock, and "-r" takes a file on some systems, seconds on others. */
const date: Reader = (words) => {
  const given = parseArguments(words, DATE);
  const isRead = given?.operands.every((word) => word.startsWith('+')) && valuesOf(given, 'r').every(isNumber);
  return isRead ? { args: wordsFor(given!), files: [] } : null;
};

/** Short enough for a list of them to come to an end. */
const isCount = (word: string): boolean => /^[-+]?(?:\d{1,7}(?:\.\d{1,3})?|\.\d{1,3})$/.test(word);

const seq: Reader = (words) => {
  const start = words.findIndex(isCount);
  const numbers = words.slice(start);
  const given = parseArguments(
    words.slice(0, Math.max(0, start)),
    optionTable('ws:f:', 'equal-width separator: format:'),
  );
  if (start < 0 || !given || given.operands.length > 0 || !numbers.every(isCount)) return null;
  return { args: [...wordsFor(given), ...numbers], files: [] };
};

/** Not "json", which holds errors as well. */
const NPM_LIST = optionTable('agpl', 'all long parseable global production link depth: omit: include:');
const NPM_PACKAGE = /^(?:@[\w.-]+\/)?[\w.-]+(?:@[\w.^~*-]+)?$/;

const npm: Reader = ([command, ...words]) => {
  if (/^(?:-v|--version)$/.test(command ?? '') && words.length === 0) return { args: [command!], files: [] };
  const given = /^(?:ls|list)$/.test(command ?? '') ? parseArguments(words, NPM_LIST) : null;
  if (!given?.operands.every((name) => NPM_PACKAGE.test(name))) return null;
  return { args: [command!, ...wordsFor(given)], files: [] };
};

/** Of programs that the shell would start. */
const NAMES = /^\w[\w.+-]*$/;

const tellsVersion = (flags: RegExp): Reader => asWritten((words) => words.length === 1 && flags.test(words[0]!));
const stat = [ofNames('Lftc:', 'dereference file-system terse format: printf:'), ofNames('FLlnqrsxf:t:')] as const;
const checksum = ofFiles('btza:', 'binary text tag zero algorithm:');
const tellsOfItself = tellsVersion(/^--(?:help|version)$/);
const each = (names: string, reader: Reader): [string, Reader][] => names.split(' ').map((name) => [name, reader]);

/** The programs that may read without a question, but for git. */
const PROGRAMS: readonly [string, Reader][] = [
  [
    'ls',
    ofNames(
      'aAbBcCdeFfGgHhiklLmnNoOpPqQrRsStTuUvWxXZ1@%I:w:',
      'all almost-all human-readable recursive reverse size inode directory dereference full-time numeric-uid-gid ' +
        'group-directories-first no-group si file-type escape literal quote-name zero color? classify? hyperlink? ' +
        'format: sort: time: time-style: hide: ignore: indicator-style: block-size: width:',
    ),
  ],
  ['pwd', ofTexts('LP')],
  ['cat', ofFiles('benstuvAET', 'number number-nonblank squeeze-blank show-all show-ends show-tabs show-nonprinting')],
  ['head', ofFiles('qvzn:c:#', 'lines: bytes: quiet silent verbose zero-terminated')],
  [
    'tail',
    ofFiles(
      'qvzrn:c:#',
      'lines: bytes: quiet silent verbose zero-terminated',
      // "+1f" waits for more, for ever.
      ({ operands }) => !operands.some((word) => /^\+\w*f$/.test(word)),
    ),
  ],
  [
    'nl',
    ofFiles(
      'pb:d:f:h:i:l:n:s:v:w:',
      'body-numbering: section-delimiter: footer-numbering: header-numbering: line-increment: join-blank-lines: ' +
        'number-format: no-renumber number-separator: starting-line-number: number-width:',
    ),
  ],
  ['tac', ofFiles('brs:', 'before regex separator:')],
  ['rev', ofFiles()],
  ['fold', ofFiles('bsw:', 'bytes spaces width:')],
  ['paste', ofFiles('szd:', 'serial delimiters: zero-terminated')],
  ['comm', ofFiles('123iz', 'check-order nocheck-order output-delimiter: total zero-terminated')],
  ['join', ofFiles('iza:e:j:o:t:v:1:2:', 'ignore-case check-order nocheck-order header zero-terminated')],
  ['od', ofFiles('abcdfiloxvA:j:N:t:w?', 'address-radix: skip-bytes: read-bytes: format: output-duplicates width?')],
  ['hexdump', ofFiles('bcCdovxn:s:')],
  // It writes into a second file.
  ['xxd', ofFiles('pubil:s:c:g:', '', ({ operands }) => operands.length <= 1)],
  ['wc', ofFiles('clmwL', 'bytes chars lines words max-line-length total:')],
  ...each('grep egrep fgrep', grep),
  ...each('rg ripgrep', ripgrep),
  ['diff', diff],
  ['cmp', ofFiles('lsbn:i:', 'verbose silent quiet print-bytes bytes: ignore-initial:')],
  ['find', find],
  ['tree', tree],
  ['sed', sed],
  ['awk', awk],
  ['jq', jq],
  ['ps', ps],
  ['which', ofTexts('as', 'all')],
  [
    'command',
    asWritten(([option = '', ...names]) => /^-[vV]$/.test(option) && names.every((name) => NAMES.test(name))),
  ],
  ['type', asWritten((words) => words.every((word) => word === '-a' || NAMES.test(word)))],
  ['whereis', ofTexts('bmsu')],
  ['whoami', ofTexts()],
  ['id', ofTexts('uGgnrz', 'user group groups name real zero')],
  ['uname', ofTexts('asnrvmpio', 'all kernel-name nodename kernel-release kernel-version machine operating-system')],
  ['uptime', ofTexts('ps', 'pretty since')],
  ['cal', ofTexts('13smjyhw', 'one three sunday monday julian year')],
  ['arch', ofTexts('', '', ({ operands }) => operands.length === 0)],
  ['sw_vers', asWritten((words) => words.every((word) => /^--?(?:product|build)\w*$/i.test(word)))],
  // Its other options ask the network who this machine is.
  ['hostname', ofTexts('sI', 'short all-ip-addresses', ({ operands }) => operands.length === 0)],
  ['date', date],
  ['file', ofFiles('bihILNr0k', 'brief mime mime-type mime-encoding dereference no-dereference keep-going print0')],
  ['stat', (words, circumstances) => stat[circumstances.platform === 'darwin' ? 1 : 0](words, circumstances)],
  [
    'du',
    ofNames(
      'acshkmbxLSPHDl0d:',
      'all total summarize human-readable si bytes apparent-size one-file-system separate-dirs count-links dereference ' +
        'max-depth: block-size: exclude: threshold: time?',
    ),
  ],
  [
    'df',
    ofNames(
      'ahHkmiPTlt:x:',
      'all human-readable si inodes local portability print-type total output? type: exclude-type:',
    ),
  ],
  ['basename', ofTexts('azs:', 'multiple suffix: zero')],
  ['dirname', ofTexts('z', 'zero')],
  [
    'realpath',
    ofNames(
      'emsqzLP',
      'canonicalize-existing canonicalize-missing no-symlinks strip quiet zero relative-to: relative-base:',
    ),
  ],
  ['readlink', ofNames('femnqsvz', 'canonicalize canonicalize-existing canonicalize-missing no-newline zero')],
  ...each('md5sum sha1sum sha256sum sha512sum shasum', checksum),
  ['free', ofTexts('bkmghtwl', 'bytes kibi mebi gibi human total wide')],
  ['nproc', ofTexts('', 'all')],
  ['groups', ofTexts()],
  ['echo', asWritten()],
  // In some shells "-v" sets a variable, PATH among them.
  [
    'printf',
    asWritten(
      ([format = '-', ...values]) =>
        !format.startsWith('-') &&
        !SETS_VARIABLE.test(format.replaceAll('%%', '')) &&
        (!FORMATS_NUMBER.test(format) || values.every((value) => NO_SUM.test(value))),
    ),
  ],
  ...each('true false', asWritten()),
  ...each('test [', testing),
  ['seq', seq],
  [
    'sort',
    ofFiles(
      'bdfghiMnRrVcCmsuzk:t:',
      'ignore-leading-blanks dictionary-order ignore-case general-numeric-sort human-numeric-sort ignore-nonprinting ' +
        'month-sort numeric-sort random-sort reverse version-sort stable unique zero-terminated merge check? sort: key: ' +
        'field-separator: parallel:',
    ),
  ],
  [
    'uniq',
    ofFiles(
      'cdDiuzf:s:w:',
      'count repeated all-repeated? unique ignore-case group? zero-terminated skip-fields: skip-chars: check-chars:',
      ({ operands }) => operands.length <= 1,
    ),
  ],
  [
    'cut',
    ofFiles(
      'nszb:c:d:f:',
      'bytes: characters: delimiter: fields: complement only-delimited zero-terminated output-delimiter:',
    ),
  ],
  ['tr', ofTexts('cCdstu', 'complement delete squeeze-repeats truncate-set1')],
  ['column', ofFiles('txs:c:', 'table fillrows separator: output-width:')],
  ['node', tellsVersion(/^(?:-v|--version)$/)],
  ...each('python python3', tellsVersion(/^(?:-V|--version)$/)),
  ['java', tellsVersion(/^--?version$/)],
  ['npm', npm],
];

export const READERS: ReadonlyMap<string, Reader> = new Map([
  ...PROGRAMS.map(([name, reader]): [string, Reader] => [
    name,
    (words, circumstances) => tellsOfItself(words, circumstances) ?? reader(words, circumstances),
  ]),
  // They start what a file of the project names, whatever they are asked.
  ...each('go rustc dotnet', () => null),
]);
