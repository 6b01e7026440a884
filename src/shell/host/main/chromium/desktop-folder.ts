/*
 * Finds the desktop folder by asking PowerShell on Windows and `user-dirs.dirs` on systems other
 * than macOS. A failure or an empty answer leads to `Desktop` in the home folder.
 */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { linuxConfigFolder } from '../user-data';
import { powerShell, runScript } from './scripts';

export async function desktopFolder(): Promise<string> {
  const found = await ask().catch(() => null);
  return found || join(homedir(), 'Desktop');
}

async function ask(): Promise<string | null> {
  if (process.platform === 'darwin') return null;
  if (process.platform === 'win32')
    return (await runScript(powerShell("[Environment]::GetFolderPath('Desktop')"))).out.trim();
  return fromUserDirs(await readFile(join(linuxConfigFolder(), 'user-dirs.dirs'), 'utf8'), homedir());
}

/** As the desktops on Linux keep it: `XDG_DESKTOP_DIR="$HOME/桌面"`. The home folder itself stands for none. */
export function fromUserDirs(text: string, home: string): string | null {
  // The lazy group leaves a final slash out: `"$HOME/"` gives `$HOME`, which becomes `home` and
  // then counts as none.
  const path = /^XDG_DESKTOP_DIR="(.+?)\/?"$/m.exec(text)?.[1]?.replace(/^\$HOME(?=\/|$)/, home);
  return path && path !== home ? path : null;
}
