import { textsOf } from './allowed-options';
import { folderAfter } from './command-paths';
import { normalizeProgramName } from './command-safety';
import { type GitCall, readOnlyGitCall } from './read-only-git';
import { below } from './searched-folders';
import { readShellLine } from './shell-line';

/** What a call of `git` prints out of files. */
export interface GitContents {
  /** Where it works, relative to the workspace or absolute. */
  folder: string;
  /** The files that its words may name, seen from `folder` or from the top of the repository. */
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
  const names = texts.filter((text) => !text.startsWith('-')).map((text) => text.replace(/^[^:]*:/, ''));
  if (/^(?:blame|annotate|cat-file)$/.test(subcommand)) return { names, listing: null };
  if (subcommand === 'grep') return { names: [], listing: ['grep', '-l', ...texts] };

  if (!/^(?:diff|show|log|whatchanged|reflog|stash)$/.test(subcommand)) return null;
  const printsPatch =
    !texts.some((text) => NAMES_ONLY.test(text)) &&
    (texts.some((text) => PATCH.test(text)) ||
      (/^(?:diff|show)$/.test(subcommand) && !texts.some((text) => SUMMARY.test(text))));
  if (!printsPatch) return null;
  // Options come before names. "show" and "list" of a stash or a reflog belong to the subcommand.
  const verbs = /^(?:reflog|stash)$/.test(subcommand) && /^(?:show|list)$/.test(texts[0] ?? '') ? 1 : 0;
  const rest = texts.slice(verbs).filter((text) => !IN_THE_WAY.test(text));
  const listing = [subcommand, ...texts.slice(0, verbs), '--name-status', ...rest];
  return { names: subcommand === 'show' ? names : [], listing };
}
