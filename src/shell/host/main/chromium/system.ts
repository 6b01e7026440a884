import { dirname, win32 } from 'node:path';
import { launchDetached } from '../../../../base/process/main/launch';

type Command = [program: string, args: string[]];

/** The Explorer takes a path only with backslashes, and in quotes of its own: a bare comma would end it. */
const forExplorer = (path: string): string => `"${win32.normalize(path)}"`;

export function openCommand(target: string, platform = process.platform): Command {
  if (platform === 'darwin') return ['open', [target]];
  if (platform !== 'win32') return ['xdg-open', [target]];
  // Given an address with a query, the Explorer may show the user's documents instead.
  if (/^https?:/i.test(target)) return ['rundll32.exe', ['url.dll,FileProtocolHandler', new URL(target).href]];
  return ['explorer.exe', [forExplorer(target)]];
}

export function revealCommand(path: string, platform = process.platform): Command {
  if (platform === 'darwin') return ['open', ['-R', path]];
  return platform === 'win32'
    ? ['explorer.exe', [`/select,${forExplorer(path)}`]]
    : openCommand(dirname(path), platform);
}

/** Opens a file, a folder or an address with the program that the system has for it. */
export const openWithSystem = (target: string): Promise<string> =>
  launchDetached(...openCommand(target), { verbatim: true });

/** Shows a file in the file manager, marked where the system can do that. */
export const revealWithSystem = (path: string): Promise<string> =>
  launchDetached(...revealCommand(path), { verbatim: true });
