import {
  type Arguments,
  hasOption,
  type OptionTable,
  optionTable,
  optionWords,
  parseArguments,
  valuesOf,
} from './options';

/** A call of git that may only read. What it names and prints is still to be asked of the repository. */
export interface GitCall {
  /** Where it works, as "-C" says, one seen from the other. */
  folders: string[];
  name: string;
  /** The command and its options, with ours. */
  words: string[];
  /** Versions; from the first that is none, paths. */
  versions: string[];
  /** What is sure to be a path; null where the command takes none. */
  paths: string[] | null;
  /** Prints the names of the files whose contents the call shows; null when it shows none. */
  listing: string[] | null;
}

const HISTORY = optionTable(
  'n:#iEFPgRS:G:pusbwaWzU=M?C?B?',
  'max-count: skip: since: after: until: before: author: committer: grep: all branches? tags? remotes? glob: exclude: ' +
    'all-match invert-grep regexp-ignore-case extended-regexp fixed-strings perl-regexp merges no-merges first-parent ' +
    'reverse topo-order date-order author-date-order walk-reflogs left-only right-only cherry-pick ancestry-path ' +
    'full-history simplify-merges simplify-by-decoration min-parents: max-parents: diff-filter: pickaxe-regex pickaxe-all ' +
    'cached staged merge-base root oneline graph decorate? no-decorate color? no-color word-diff? color-words? color-moved? abbrev? abbrev-commit ' +
    'no-abbrev no-abbrev-commit date: relative-date pretty? format: patch no-patch patch-with-stat stat? compact-summary ' +
    'shortstat numstat summary dirstat? name-only name-status raw unified= function-context inter-hunk-context= minimal ' +
    'patience histogram diff-algorithm= ignore-all-space ignore-space-change ignore-space-at-eol ignore-blank-lines ' +
    'ignore-cr-at-eol text full-index binary find-renames? find-copies? no-renames exit-code quiet no-ext-diff ' +
    'no-textconv no-prefix check follow left-right cherry-mark no-notes',
);
const PATCH = 'p u U W patch patch-with-stat unified function-context word-diff color-words binary check';
const SUMMARY = 's no-patch stat compact-summary shortstat numstat dirstat summary raw name-only name-status quiet';

/** Nothing that the repository or a submodule brings along is run. */
const PLAIN_DIFF = ['--no-ext-diff', '--no-textconv', '--ignore-submodules=dirty'];

type Parser = (words: readonly string[]) => Omit<GitCall, 'folders' | 'name'> | null;

/** Signatures are checked by another program. */
const asksForSignature = (given: Arguments): boolean =>
  valuesOf(given, 'format pretty').some((format) => /%[-+ ]?G|signature/i.test(format));

/**
 * Lists the files of a patch. It gets the options of the patch itself: each of them can decide which commits are reached
 * and which files count as renamed. Only those are left out that would print something else, or nothing.
 */
function listingOf(command: readonly string[], { options }: Arguments): string[] {
  const silent = /^(?:s|no-patch|name-only|name-status|check|quiet|exit-code)$/;
  const words = optionWords(options.filter(({ name }) => !silent.test(name)));
  // The order of a graph, without its lines.
  const plain = words.flatMap((word) => (word === '--graph' ? ['--topo-order', '--parents'] : [word]));
  // Of a merge, a file may have had another name in one of the branches.
  const merges = command[0] === 'show' ? ['--cc', '--combined-all-paths'] : [];
  return [...command, ...plain, ...PLAIN_DIFF, ...merges, '--name-status', '-z', '--format='];
}

/** What shows history. `showsPatch`: also when nobody tells it what to show; `untold`: what it gets then. */
const history =
  (command: string[], { showsPatch = false, takesPaths = true, untold = [] as string[] } = {}): Parser =>
  (words) => {
    const given = parseArguments(words, HISTORY);
    if (!given || asksForSignature(given)) return null;
    const isTold = hasOption(given, PATCH) || hasOption(given, SUMMARY);
    const isPatch = hasOption(given, PATCH) || (showsPatch && !isTold);
    // Those that compare a merge in another way, or bring in versions that nobody has named.
    const isPlain = !hasOption(given, 'first-parent all branches tags remotes glob walk-reflogs g');
    if (showsPatch && !isPlain) return null;
    const behind = given.behind ?? [];
    return {
      words: [...command, ...optionWords(given.options), ...(isTold ? [] : untold), ...PLAIN_DIFF],
      versions: given.operands.slice(0, given.operands.length - behind.length),
      paths: takesPaths ? behind : null,
      listing: isPatch ? listingOf(command, given) : null,
    };
  };

const reflog: Parser = (words) => {
  const rest = words[0] === 'show' ? words.slice(1) : words;
  return /^(?:expire|delete|exists|drop|list|write)$/.test(rest[0] ?? '') ? null : history(['reflog', 'show'])(rest);
};

const stash: Parser = ([verb, ...words]) => {
  if (verb === 'list') return history(['stash', 'list'], { takesPaths: false })(words);
  if (verb !== 'show') return null;
  const versions = words.map((word) => (/^\d+$/.test(word) ? `stash@{${word}}` : word));
  // With any option, one of ours included, it shows a patch unless it is told what else.
  return history(['stash', 'show'], { takesPaths: false, untold: ['--stat'] })(versions);
};

/** What lists or tells something, with words that git takes as they are. */
const telling =
  (command: string, table: OptionTable, accepts: (given: Arguments) => boolean = () => true): Parser =>
  (words) => {
    const given = parseArguments(words, table);
    if (!given || given.behind || !accepts(given)) return null;
    return {
      words: [command, ...optionWords(given.options), ...given.operands],
      versions: [],
      paths: null,
      listing: null,
    };
  };

const listingPaths =
  (command: string, table: OptionTable, own: string[]): Parser =>
  (words) => {
    const given = parseArguments(words, table);
    return (
      given && {
        words: [command, ...optionWords(given.options), ...own],
        versions: [],
        paths: given.operands,
        listing: null,
      }
    );
  };

const BLAME = optionTable(
  'ltefnswcpM?C?L:',
  'line-porcelain porcelain incremental date: abbrev? color-lines color-by-age show-name show-number show-email root ' +
    'first-parent',
);

const blame =
  (command: string): Parser =>
  (words) => {
    const given = parseArguments(words, BLAME);
    const file = given?.operands.at(-1);
    if (file === undefined || given!.operands.length > 2 || (given!.behind && given!.behind.length !== 1)) return null;
    return {
      words: [command, ...optionWords(given!.options), '--no-textconv'],
      versions: given!.operands.slice(0, -1),
      paths: [file],
      listing: null,
    };
  };

const SEARCH = optionTable(
  'inlLcovwEFGPIhHqpWarz#e:A:B:C:m:',
  'ignore-case line-number files-with-matches files-without-match name-only count only-matching invert-match word-regexp ' +
    'extended-regexp fixed-strings basic-regexp perl-regexp text full-name column heading break show-function ' +
    'function-context quiet and or not all-match null color? no-color cached untracked exclude-standard recursive ' +
    'no-recursive context: after-context: before-context: max-count: max-depth: threads:',
);

const grep: Parser = (words) => {
  const given = parseArguments(words, SEARCH);
  if (!given) return null;
  const behind = given.behind ?? [];
  const versions = given.operands.slice(0, given.operands.length - behind.length);
  const pattern = hasOption(given, 'e')
    ? []
    : optionWords(versions.splice(0, 1).map((value) => ({ name: 'e', value })));
  if (pattern.length === 0 && !hasOption(given, 'e')) return null;
  return {
    words: ['grep', ...optionWords(given.options), ...pattern, '--no-textconv'],
    versions,
    paths: behind,
    listing: null,
  };
};

/** Of an object, only what kind it is and how long may be told without its name. */
const catFile: Parser = (words) => {
  const given = parseArguments(words, optionTable('ptse'));
  if (given?.options.length !== 1 || given.operands.length !== 1 || given.behind) return null;
  const [option] = optionWords(given.options);
  const isShown = option === '-p';
  return {
    words: ['cat-file', option!, ...(isShown ? [] : given.operands)],
    versions: isShown ? given.operands : [],
    paths: null,
    listing: null,
  };
};

/** The others print the object itself, or have its signature checked. */
const REF_FIELD =
  /^-?(?:v(?:ersion)?:)?(?:refname|objectname|objecttype|objectsize|upstream|push|HEAD|symref|worktreepath|subject|authorname|authoremail|authordate|committername|committeremail|committerdate|taggername|taggeremail|taggerdate|creator|creatordate|contents:subject|color|align|if|then|else|end)(?::[\w:%=,.-]*)?$/;

const listsRefs = (given: Arguments): boolean =>
  valuesOf(given, 'format')
    .flatMap((format) => [...format.matchAll(/%\((\*?)([^)]*)/g)].map(([, , field]) => field!))
    .concat(valuesOf(given, 'sort'))
    .every((field) => REF_FIELD.test(field));

const CHOICE = ' merged: no-merged: contains: no-contains: points-at: ignore-case format: sort:';
const BRANCHES = optionTable(
  'arvli',
  `all remotes verbose list show-current color? no-color column? no-column${CHOICE}`,
);
const TAGS = optionTable('lin?', `list color? column? no-column${CHOICE}`);
const REFS = optionTable('', `count: color?${CHOICE}`);

/** What chooses branches and tags by a version takes HEAD when it is the last word. */
const listingRefs =
  (command: string, table: OptionTable, areListed: (given: Arguments) => boolean): Parser =>
  (words) => {
    const isOpen = /^--(?:(?:no-)?(?:merged|contains)|points-at)$/.test(words.at(-1) ?? '');
    return telling(
      command,
      table,
      (given) => listsRefs(given) && areListed(given),
    )(isOpen ? [...words, 'HEAD'] : words);
  };

const branch = listingRefs('branch', BRANCHES, (given) => given.operands.length === 0 || hasOption(given, 'list'));
const tag = listingRefs('tag', TAGS, (given) => given.operands.length === 0 || hasOption(given, 'l list'));

const CONFIG = optionTable(
  'lz',
  'get get-all get-regexp get-urlmatch list global local system worktree show-origin show-scope name-only null type: bool int',
);

/** A key alone is read. Without a dot it is a command such as "edit". */
const config = telling('config', CONFIG, (given) => {
  const { operands } = given;
  if (hasOption(given, 'get get-all get-regexp get-urlmatch')) return operands.length > 0;
  return hasOption(given, 'l list') ? operands.length === 0 : operands.length === 1 && operands[0]!.includes('.');
});

const remotes = telling('remote', optionTable('v', 'verbose'), ({ operands }) => operands.length === 0);
const remoteUrl = telling('get-url', optionTable('', 'push all'));

/** "show" asks the other machine. */
const remote: Parser = (words) => {
  if (words[0] !== 'get-url') return remotes(words);
  const call = remoteUrl(words.slice(1));
  return call && { ...call, words: ['remote', ...call.words] };
};

const STATUS = optionTable(
  'sbzu?',
  'short branch porcelain? long show-stash untracked-files? ignored? ahead-behind no-ahead-behind renames no-renames ' +
    'find-renames? column? no-column null',
);
const FILES = optionTable(
  'cdmoisuktvzx:',
  'cached deleted modified others ignored stage unmerged killed exclude-standard exclude: directory no-empty-directory ' +
    'error-unmatch full-name eol abbrev? deduplicate',
);
const REVISIONS = optionTable(
  'q',
  'short? abbrev-ref? verify quiet show-toplevel show-prefix show-cdup show-superproject-working-tree git-dir ' +
    'git-common-dir absolute-git-dir is-inside-work-tree is-inside-git-dir is-bare-repository is-shallow-repository ' +
    'symbolic symbolic-full-name all branches? tags? remotes?',
);
const DESCRIPTION = optionTable(
  '',
  'tags all always long abbrev? match: exclude: exact-match candidates: contains first-parent',
);
const AUTHORS = optionTable(
  'sne#',
  'summary numbered email max-count: since: after: until: before: author: grep: all branches? tags? remotes? merges ' +
    'no-merges first-parent',
);

/** What tells of versions and the names of their files, but nothing of what these hold. */
const ofVersions =
  (command: string, table: OptionTable, takesPaths = false): Parser =>
  (words) => {
    const given = parseArguments(words, table);
    if (!given || (given.behind && !takesPaths)) return null;
    const behind = given.behind ?? [];
    return {
      words: [command, ...optionWords(given.options)],
      versions: given.operands.slice(0, given.operands.length - behind.length),
      paths: takesPaths ? behind : null,
      listing: null,
    };
  };

/** Without a version it waits for a log on its standard input. */
const shortlog: Parser = (words) => {
  const call = ofVersions('shortlog', AUTHORS, true)(words);
  const isTold =
    !call || call.versions.length > 0 || call.words.some((word) => /^--(?:all|branches|tags|remotes)/.test(word));
  return isTold ? call : { ...call, versions: ['HEAD'] };
};

const COUNTED = optionTable(
  'n:#',
  'count left-right left-only right-only cherry-pick cherry-mark merges no-merges first-parent reverse min-parents: max-parents: ' +
    'max-count: skip: since: after: until: before: author: grep: all branches? tags? remotes? abbrev-commit topo-order date-order',
);
const TREE = optionTable('drtlz', 'name-only name-status long full-name full-tree abbrev?');
const CHANGED = optionTable('rtmz', 'no-commit-id name-only name-status root find-renames? diff-filter:');

/** With a second word it is set. */
const symbolicRef = telling('symbolic-ref', optionTable('q', 'quiet short'), ({ operands }) => operands.length === 1);
const worktrees = telling('list', optionTable('v', 'verbose porcelain'), ({ operands }) => operands.length === 0);

const worktree: Parser = (words) => {
  const call = words[0] === 'list' ? worktrees(words.slice(1)) : null;
  return call && { ...call, words: ['worktree', ...call.words] };
};

const COMMANDS: ReadonlyMap<string, Parser> = new Map<string, Parser>([
  ['status', listingPaths('status', STATUS, ['--ignore-submodules=dirty'])],
  ['log', history(['log'])],
  ['whatchanged', history(['whatchanged'])],
  ['diff', history(['diff'], { showsPatch: true })],
  ['show', history(['show'], { showsPatch: true })],
  ['reflog', reflog],
  ['stash', stash],
  ['shortlog', shortlog],
  ['blame', blame('blame')],
  ['annotate', blame('annotate')],
  ['grep', grep],
  ['cat-file', catFile],
  ['ls-files', listingPaths('ls-files', FILES, [])],
  ['ls-tree', ofVersions('ls-tree', TREE, true)],
  ['diff-tree', ofVersions('diff-tree', CHANGED, true)],
  ['rev-list', ofVersions('rev-list', COUNTED, true)],
  ['merge-base', ofVersions('merge-base', optionTable('a', 'all octopus independent is-ancestor fork-point'))],
  ['name-rev', ofVersions('name-rev', optionTable('', 'tags name-only always refs:'))],
  ['cherry', ofVersions('cherry', optionTable('v', 'abbrev?'))],
  ['for-each-ref', listingRefs('for-each-ref', REFS, () => true)],
  ['show-ref', telling('show-ref', optionTable('dsq', 'heads tags dereference hash? abbrev? verify quiet'))],
  ['symbolic-ref', symbolicRef],
  ['worktree', worktree],
  ['count-objects', telling('count-objects', optionTable('vH', 'verbose human-readable'))],
  ['rev-parse', telling('rev-parse', REVISIONS)],
  ['describe', telling('describe', DESCRIPTION)],
  ['branch', branch],
  ['tag', tag],
  ['remote', remote],
  ['config', config],
  ['help', telling('help', optionTable(), ({ operands }) => operands.every((word) => /^[\w-]+$/.test(word)))],
  ['version', telling('version', optionTable(), ({ operands }) => operands.length === 0)],
]);

/** null when git may do more than read with these words. */
export function parseGitCall(words: readonly string[]): GitCall | null {
  if (words.length === 1 && /^(?:-v|--version)$/.test(words[0]!)) return parseGitCall(['version']);
  const folders: string[] = [];
  let at = 0;
  for (; words[at]?.startsWith('-'); at++) {
    if (words[at] === '-C' && words[at + 1]) folders.push(words[++at]!);
    else if (!/^(?:--no-pager|-P|--no-optional-locks)$/.test(words[at]!)) return null;
  }
  const name = words[at] ?? '';
  const call = COMMANDS.get(name)?.(words.slice(at + 1));
  return call ? { ...call, folders, name } : null;
}
