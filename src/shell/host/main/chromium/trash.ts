import { lstat, mkdir, open, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { localDateStr } from '../../../../base/data/shared/dates';
import { isThere } from '../../../../base/files/main/is-there';
import { NoTrashError, requireTrash } from '../trash';
import { forAppleScript, forPowerShell, powerShell, runScript } from './scripts';

/** Puts a file, a folder or a link into the system's trash. */
export async function trashWithSystem(path: string): Promise<void> {
  // Fails for a missing one, which the programs below would pass over.
  const entry = await lstat(path);
  requireTrash(path);
  if (process.platform === 'linux') return trashOnLinux(path, new Date());
  const kind = entry.isDirectory() ? 'Directory' : 'File';
  const { code, err } = await runScript(
    process.platform === 'darwin'
      ? ['osascript', ['-e', `tell application "Finder" to delete POSIX file ${forAppleScript(path)}`]]
      : powerShell(
          `$ErrorActionPreference = 'Stop'; Add-Type -AssemblyName Microsoft.VisualBasic; [Microsoft.VisualBasic.FileIO.FileSystem]::Delete${kind}(${forPowerShell(path)}, 'OnlyErrorDialogs', 'SendToRecycleBin')`,
        ),
  );
  if (code !== 0) throw new Error(err.trim() || '无法移到回收站');
}

/** As the desktops on Linux agree on it: beside the files lies what they were called and when they went. */
export async function trashOnLinux(path: string, now: Date, env = process.env): Promise<void> {
  const source = resolve(path);
  const home = join(env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'Trash');
  const { dev } = await lstat(source);
  const { trash, top } = (await deviceOf(dirname(home))) === dev ? { trash: home, top: '/' } : await diskTrash(source);
  try {
    for (const folder of ['files', 'info']) await mkdir(join(trash, folder), { recursive: true, mode: 0o700 });
  } catch (error) {
    const isRefused = ['EACCES', 'EPERM', 'EROFS'].includes((error as NodeJS.ErrnoException).code ?? '');
    throw isRefused ? new NoTrashError() : error;
  }
  const original = top === '/' ? source : relative(top, source);
  const time = `${localDateStr(now)}T${now.toTimeString().slice(0, 8)}`;
  const note = `[Trash Info]\nPath=${encodeURI(original).replace(/[?#]/g, encodeURIComponent)}\nDeletionDate=${time}\n`;
  for (let copy = 1; ; copy++) {
    const name = copy === 1 ? basename(source) : `${basename(source)}.${copy}`;
    const info = join(trash, 'info', `${name}.trashinfo`);
    const target = join(trash, 'files', name);
    if ((await isThere(target)) || !(await writeNew(info, note))) continue;
    try {
      return await rename(source, target);
    } catch (error) {
      await rm(info);
      throw error;
    }
  }
}

/** The device of a folder, or of the nearest one above it that is there. */
async function deviceOf(folder: string): Promise<number> {
  try {
    return (await lstat(folder)).dev;
  } catch {
    return deviceOf(dirname(folder));
  }
}

/** Files don't leave their disk: others than the home folder's have a trash of their own at the top. */
async function diskTrash(source: string): Promise<{ trash: string; top: string }> {
  let top = dirname(source);
  const { dev } = await lstat(top);
  while (top !== '/' && (await lstat(dirname(top))).dev === dev) top = dirname(top);
  return { trash: join(top, `.Trash-${process.getuid!()}`), top };
}

/** False when the name is taken. */
async function writeNew(path: string, text: string): Promise<boolean> {
  try {
    const file = await open(path, 'wx', 0o600);
    await file.writeFile(text).finally(() => file.close());
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}
