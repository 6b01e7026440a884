import { dirname } from 'node:path';
import { launchDetached } from '../../../../base/process/main/launch';

/** Opens a file, a folder or an address with the program that the system has for it. */
export function openWithSystem(target: string): Promise<string> {
  if (process.platform === 'darwin') return launchDetached('open', [target]);
  if (process.platform === 'win32') return launchDetached('explorer.exe', [target]);
  return launchDetached('xdg-open', [target]);
}

/** Shows a file in the file manager, marked where the system can do that. */
export function revealWithSystem(path: string): Promise<string> {
  if (process.platform === 'darwin') return launchDetached('open', ['-R', path]);
  if (process.platform === 'win32') return launchDetached('explorer.exe', [`/select,${path}`]);
  return launchDetached('xdg-open', [dirname(path)]);
}
