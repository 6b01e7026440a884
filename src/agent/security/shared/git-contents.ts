import { textsOf } from './allowed-options';
import { below, folderAfter } from './command-folder';
import { normalizeProgramName } from './command-safety';
import { type GitCall, readOnlyGitCall } from './read-only-git';
import { readShellLine } from './shell-line';

/** What a call of `git` prints out of files. */
export interface GitContents {
  /** Where it works, relative to the workspace or absolute. */
  folder: string;
  /** Words that may name files, also behind a version: "HEAD:a.txt". Seen from `folder` or the top of the repository. */
  names: string[];
  /** With these arguments `git` lists the files instead of printing what stands in them; null when the words tell all. */
  listing: string[] | null;
}

/** The parts of a line that print what git keeps of files, in its history as well. */
export function gitContents(line: string, platform: string): GitContents[] {
  let folder = '.';
  return readShellLine(line, platform).commands.flatMap((command) => {
    const [program, ...words] = command.words.filter(({ redirect }) => !redirect);
    const call = normalizeProgramName(program?.text) === 'git' ? readOnlyGitCall(words) : null;
    const contents = call && contentsOf(call);
    const found = contents ? [{ ...contents, folder: below(folder, call.folder) }] : [];
    folder = folderAfter(command, folder);
    return found;
  });
}

/** Options that print changed lines, also in a log. In doubt git is asked for the names. */
const PATCH = /^-(?:[^-]*[puUcLW]|-(?:patch|unified|binary|check|color-words|word-diff|function-context))/;
const NAMES_ONLY = /^--name-(?:only|status)$/;
const SUMMARY = /^(?:-s|--(?:(?:short|num|dir)?stat|summary|raw|no-patch|quiet)(?:=.*)?)$/;
/** They don't go together with a list of names, and say nothing about which files these are. */
const IN_THE_WAY = /^--(?:check|exit-code)$/;

function contentsOf({ subcommand, words }: GitCall): Omit<GitContents, 'folder'> | null {
  const texts = textsOf(words);
  const names = texts.filter((text) => !text.startsWith('-'));
  if (/^(?:blame|annotate|cat-file)$/.test(subcommand)) return { names, listing: null };
  if (subcommand === 'grep') return { names: [], listing: ['grep', '-l', ...texts] };

  if (!/^(?:diff|show|log|whatchanged|reflog|stash)$/.test(subcommand)) return null;
  const options = optionsIn(texts);
  const has = (pattern: RegExp): boolean => [...options].some((at) => pattern.test(texts[at]!));
  const isPatch = has(PATCH) || (/^(?:diff|show)$/.test(subcommand) && !has(SUMMARY));
  if (!isPatch || has(NAMES_ONLY)) return null;
  // Options come before names. "show" and "list" of a stash or a reflog belong to the subcommand.
  const verbs = /^(?:reflog|stash)$/.test(subcommand) && /^(?:show|list)$/.test(texts[0] ?? '') ? 1 : 0;
  const rest = texts.filter((text, at) => at >= verbs && !(options.has(at) && IN_THE_WAY.test(text)));
  const listing = [subcommand, ...texts.slice(0, verbs), '--name-status', ...rest];
  return { names: subcommand === 'show' ? names : [], listing };
}

/** Where options stand: behind "--" come names, and behind "-S" a text to look for. */
function optionsIn(texts: readonly string[]): Set<number> {
  const end = texts.indexOf('--');
  const places = [...texts.keys()].slice(0, end < 0 ? undefined : end);
  return new Set(places.filter((at) => texts[at]!.startsWith('-') && !/^-[SGL]$/.test(texts[at - 1] ?? '')));
}
