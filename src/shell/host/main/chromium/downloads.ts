import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join, parse } from 'node:path';
import type { Download } from 'playwright-core';

/** The user's folder for downloads; on Linux its name depends on the language of the system. */
export function downloadsFolder(): string {
  const home = homedir();
  const settings = join(process.env.XDG_CONFIG_HOME ?? join(home, '.config'), 'user-dirs.dirs');
  const named = existsSync(settings) && /^XDG_DOWNLOAD_DIR="\$HOME\/(.+)"$/m.exec(readFileSync(settings, 'utf8'));
  return join(home, named ? named[1]! : 'Downloads');
}

/** Keeps what a page saved as a file: a browser that is driven from outside deletes it when it closes. */
export async function keepDownload(download: Download, folder: string): Promise<void> {
  const { name, ext } = parse(basename(download.suggestedFilename()));
  let path = join(folder, name + ext);
  for (let count = 1; existsSync(path); count++) path = join(folder, `${name} (${count})${ext}`);
  await download.saveAs(path);
}
