// For others to call; the application itself doesn't.
import { secretIn } from '../../shared/secret-files';
import type { Redirect, ShellWord } from '../commands/steps';
import { parseGitCall } from './git-commands';
import { folderGiven, type JoinedCommand, joinedCommands, programOf, shellOf } from './line-parts';
import { READERS } from './programs';
import { withoutVariables } from './words';

export const READONLY_BINARIES: ReadonlySet<string> = new Set(['cd', 'git', ...READERS.keys()]);

/** Whether a line only reads, as far as its text alone tells: nothing is known of files and repositories. */
export function isReadOnlyShellCommand(commandText: unknown, platform = 'linux'): boolean {
  const line = String(commandText ?? '').trim();
  // Whoever runs it may take each line of a text for itself.
  const commands = (!line.includes('\n') && joinedCommands(line, platform)) || [];
  const shell = shellOf(platform);
  const reads = ({ words, redirects }: JoinedCommand, at: number): boolean => {
    const settled = [...words, ...redirects].map((word) => withoutVariables(word, { homeDir: '/', folder: '/' }));
    // A file may be named like an option.
    const isClear = settled.every((word) => word && !/^(?:[*?]|\[.)/.test(word.live));
    const [given, targets] = [settled.slice(0, words.length), settled.slice(words.length)];
    const program = isClear && programOf(given as ShellWord[], targets as Redirect[], shell);
    if (!program) return false;
    const { name, args, inputs } = program;
    if (folderGiven(program, shell) !== null) return true;
    const call = shell.readers.get(name)?.(args, { platform, isPipedInto: commands[at - 1]?.end === '|' });
    const git = name === 'git' ? parseGitCall(args) : null;
    const named = git ? [...git.versions, ...(git.paths ?? [])] : (call?.files ?? []);
    // An object that only has a number could be any file.
    const isNamed = git?.name !== 'cat-file' || git.versions.every((version) => version.includes(':'));
    return (git ?? call ?? null) !== null && isNamed && ![...named, ...inputs].some(namesSecret);
  };
  return commands.length > 0 && commands.every(reads);
}

/** Some systems leave out what stands behind a name. */
const namesSecret = (path: string): boolean =>
  !path.startsWith(':(') && path.split(':').some((part) => secretIn(part.replace(/[. ]+$/, '')) !== null);
