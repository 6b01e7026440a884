import type { ShellCommand } from './shell-line';

/** A path as seen from the workspace, when it was written in a folder of it. */
export function below(folder: string, path: string): string {
  return folder === '.' || /^(?:[/\\~%]|[a-z]:)/i.test(path) ? path : `${folder}/${path}`;
}

/** The folder in which the next command works. */
export function folderAfter({ words: [program, target, more] }: ShellCommand, folder: string): string {
  if (program?.text !== 'cd' || !target || more || target.live.includes('$')) return folder;
  return target.text === '-' ? '.' : below(folder, target.text);
}
