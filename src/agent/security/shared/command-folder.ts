import { isOpen } from './settled-line';
import type { ShellCommand } from './shell-line';
import { startedPrograms } from './started-programs';

/** Whether a path of a command is the same in every folder. */
export const isAbsolute = (path: string): boolean => /^(?:[/\\~%]|[a-z]:)/i.test(path);

/** A path as seen from the workspace, when it was written in a folder of it. */
export function below(folder: string, path: string): string {
  return folder === '.' || isAbsolute(path) ? path : `${folder}/${path}`;
}

export interface WorkingFolder {
  /** As seen from the workspace. */
  path: string;
  /** The line goes to a folder that nobody can tell beforehand. */
  isOpen: boolean;
  /** Where `cd -` leads. */
  before?: WorkingFolder;
}

/** For each command of a line, the folder in which it works. */
export function workingFolders(commands: readonly ShellCommand[], platform: string): WorkingFolder[] {
  /** One for each open bracket: what happens in it changes nothing around it. */
  const folders: WorkingFolder[] = [{ path: '.', isOpen: false }];
  return commands.map((command) => {
    folders.length = Math.min(folders.length, command.depth + 1);
    while (folders.length <= command.depth) folders.push(folders.at(-1)!);
    const here = folders.at(-1)!;
    if (command.end !== '|') folders[command.depth] = folderBehind(command, here, platform);
    return here;
  });
}

function folderBehind(command: ShellCommand, here: WorkingFolder, platform: string): WorkingFolder {
  const change = startedPrograms(command).find(({ name }) => /^(?:cd|chdir|pushd|set-location)$/.test(name));
  if (!change) return here;
  const isWindows = platform === 'win32';
  const target = change.words.find(({ text }) => text === '-' || !(isWindows ? /^\/[a-z]$/i : /^-/).test(text));
  if (!target && isWindows) return here;
  if (target?.text === '-') return { ...(here.before ?? here), before: here };
  if (target && isOpen(target, platform)) return { ...here, isOpen: true, before: here };
  const path = below(here.path, target?.text ?? '~');
  return { path, isOpen: here.isOpen && !isAbsolute(path), before: here };
}
