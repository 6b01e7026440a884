/*
 * Decides whether a call of `git` only reads, by lists of what may pass: a subcommand without an
 * entry is refused. readOnlyGitCall steps over the general options, takes the next word as the
 * subcommand and hands the rest to the check that SUBCOMMANDS holds for it. It returns the parts
 * of the call for those who need them, while isReadOnlyGit gives a plain answer and also refuses
 * versions of .env files.
 */
import { allowedOptions } from './allowed-options';
import { below } from './command-folder';
import type { ShellWord } from './shell-line';

/** What the commands that show history and files have in common; "--output", "--ext-diff" and their like are missing. */
const showOptions = allowedOptions({
  short: 'a-z0-9A-GMPRT',
  valued: 'nSGLUMCBX',
  long:
    'all branches tags remotes oneline graph decorate no-decorate stat shortstat numstat summary dirstat name-only ' +
    'name-status patch no-patch raw format pretty abbrev abbrev-commit no-abbrev-commit date relative-date since after ' +
    'until before author committer grep all-match invert-grep max-count skip reverse follow first-parent merges ' +
    'no-merges cached staged color no-color word-diff color-words ignore-all-space ignore-space-change ' +
    'ignore-blank-lines ignore-space-at-eol unified minimal patience histogram diff-algorithm diff-filter find-renames ' +
    'find-copies no-renames full-index binary check text relative exit-code quiet no-ext-diff no-textconv ' +
    'function-context inter-hunk-context pickaxe-regex pickaxe-all topo-order date-order author-date-order cherry-pick ' +
    'left-right cherry-mark merge-base full-history simplify-merges show-signature porcelain line-porcelain short ' +
    'branch show-stash long untracked-files ignored ahead-behind no-ahead-behind null others modified deleted stage ' +
    'unmerged killed exclude-standard directory error-unmatch full-name show-toplevel show-prefix show-cdup git-dir ' +
    'git-common-dir absolute-git-dir is-inside-work-tree is-bare-repository abbrev-ref verify symbolic-full-name always ' +
    'dirty long match exact-match candidates contains numbered email group root show-name show-number score-debug',
});
const listOptions = allowedOptions({
  short: 'arvl',
  other: /^--(?:list|all|remotes|show-current|(?:format|sort)=.*)$/,
});
const configOptions = allowedOptions({
  short: 'lz',
  long: 'get get-all get-regexp get-urlmatch list global local system worktree show-origin show-scope name-only null type',
});
const noOptions = allowedOptions({});

const isOption = ({ text }: ShellWord): boolean => text.startsWith('-');
/**
 * The value of an option counts as well when it is a word of its own: "--type bool core.bare" has
 * two operands.
 */
const operands = (words: readonly ShellWord[]): string[] =>
  words.filter((word) => !isOption(word)).map(({ text }) => text);

/**
 * With a name, `branch` and `tag` create something, so each word must be an option: "branch -a"
 * passes, "branch topic" does not.
 */
const lists = (words: readonly ShellWord[]): boolean => listOptions(words) && words.every(isOption);

function readsConfig(words: readonly ShellWord[]): boolean {
  if (!configOptions(words)) return false;
  // These make the call a query, so that words behind them are no values to store. The last form
  // is for bundles such as "-lz"; "--local" does not fit it, as it has two dashes.
  if (words.some(({ text }) => /^(?:--get(?:-all|-regexp|-urlmatch)?|--list|-\w*l\w*)$/.test(text))) return true;
  // A key alone is read. Without a dot it is a command such as "edit".
  const keys = operands(words);
  // A second operand would be the value to store: "core.editor" passes, "core.editor vim" does
  // not.
  return keys.length === 1 && keys[0]!.includes('.');
}

function readsRemote(words: readonly ShellWord[]): boolean {
  const [first, ...rest] = words.map(({ text }) => text);
  if (first === undefined) return true;
  // A word behind "-v" is a subcommand again, as in "remote -v update", which fetches.
  if (first === '-v' || first === '--verbose') return rest.length === 0;
  return (first === 'show' || first === 'get-url') && showOptions(words);
}

/** `reflog` also takes commands that drop entries. */
const readsReflog = (words: readonly ShellWord[]): boolean =>
  showOptions(words) && /^(?:show|list|HEAD.*)?$/.test(operands(words)[0] ?? '');

/** Other addresses than a remote's name can start programs. */
const asksRemote = (words: readonly ShellWord[]): boolean =>
  allowedOptions({ short: 'htq', long: 'heads tags branches refs symref' })(words) &&
  operands(words).every((name) => /^[\w.*-]+$/.test(name));

/** Only a file that is named by its path: a bare object could be any file. */
const readsObject = (words: readonly ShellWord[]): boolean =>
  showOptions(words) && words.every((word) => isOption(word) || word.text.includes(':'));

/**
 * A bare `git stash` puts changes away, so the verb must be written out; without words it is ''
 * and fails.
 */
const readsStash = ([verb, ...rest]: readonly ShellWord[]): boolean =>
  /^(?:show|list)$/.test(verb?.text ?? '') && showOptions(rest);

/**
 * Each check gets only the words behind the subcommand. One whose operands can change something
 * needs more than a list of options, as `branch` and `remote` show.
 */
const SUBCOMMANDS = new Map<string, (words: readonly ShellWord[]) => boolean>([
  ...'status log diff show blame rev-parse describe shortlog ls-files whatchanged annotate grep'
    .split(' ')
    .map((name) => [name, showOptions] as const),
  ['reflog', readsReflog],
  ['stash', readsStash],
  ['cat-file', readsObject],
  ['ls-remote', asksRemote],
  ['remote', readsRemote],
  ['branch', lists],
  ['tag', lists],
  ['config', readsConfig],
  ['help', noOptions],
  ['version', noOptions],
]);

/** A call of `git` that only reads. */
export interface GitCall {
  /** Where it works, as written; "." unless given. */
  folder: string;
  subcommand: string;
  words: readonly ShellWord[];
}

/** null when a call of `git` with these words may do more than read. */
export function readOnlyGitCall(words: readonly ShellWord[]): GitCall | null {
  let folder = '.';
  let at = 0;
  // Besides "-C", three general options get through. "-c" is refused, since it sets configuration,
  // and that can name programs to run.
  for (; at < words.length && isOption(words[at]!); at++) {
    const { text } = words[at]!;
    // Each folder is seen from the one before, so "-C a -C b" ends in b below a. `++at` steps over
    // the value, which would otherwise be taken for the subcommand.
    if (text === '-C' && words[at + 1] && noOptions([words[at + 1]!])) folder = below(folder, words[++at]!.text);
    else if (!/^(?:--no-pager|-P|--no-optional-locks)$/.test(text)) return null;
  }
  // When no word is left, the subcommand is '', which has no check, and the result is null.
  const call = { folder, subcommand: words[at]?.text ?? '', words: words.slice(at + 1) };
  return SUBCOMMANDS.get(call.subcommand)?.(call.words) ? call : null;
}

/**
 * Fits "HEAD:.env" and "HEAD:app/.env.local", but not "HEAD:a.env": the name itself must begin
 * with ".env".
 */
const isSecretVersion = ({ text }: ShellWord): boolean => /:(?:.*\/)?\.env(?:\.[^/]*)?$/i.test(text);

/**
 * readOnlyGitCall does not ask which file a version names. That is done here, over all words, so
 * "show HEAD:.env" is refused although it changes nothing.
 */
export const isReadOnlyGit = (words: readonly ShellWord[]): boolean =>
  readOnlyGitCall(words) !== null && !words.some(isSecretVersion);
