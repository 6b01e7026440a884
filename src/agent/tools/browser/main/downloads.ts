import { constants } from 'node:fs';
import { copyFile, mkdir, stat, writeFile } from 'node:fs/promises';
import { basename, join, parse } from 'node:path';
import type { Download } from 'playwright-core';
import { errorMessage } from '../../../../base/data/shared/objects';
import { formatBytes } from '../../main/format-bytes';
import { ownFolder } from '../../main/own-folder';

/** Makes the folder where a task finds what its browser brings. */
export async function browserFolder(workDir: string): Promise<string> {
  const folder = ownFolder(workDir, 'browser');
  if (!folder) throw new Error('工作区的 .lorwen/browser 是一个指向别处的链接');
  await mkdir(folder, { recursive: true });
  // What a project's own repository has no use for.
  await writeFile(join(folder, '.gitignore'), '*\n', { flag: 'wx' }).catch(() => {});
  return folder;
}

/** Waits for a download and keeps it beyond the browser, whose own files go with it. Says what became of it. */
export async function keepDownload(download: Download, workDir: string): Promise<string> {
  const name = basename(download.suggestedFilename()) || 'download';
  const file = await download.path().catch(() => null);
  if (!file) return `文件「${name}」没有下载完，中途断了`;
  try {
    const path = await copyAside(file, await browserFolder(workDir), name);
    return `已下载到 ${path}（${formatBytes((await stat(path)).size)}）`;
  } catch (error) {
    return `文件「${name}」下载了，但没能保存：${errorMessage(error)}`;
  }
}

/** Overwrites nothing: "a.pdf", "a (2).pdf". */
async function copyAside(file: string, folder: string, name: string): Promise<string> {
  const { name: stem, ext } = parse(name);
  for (let count = 1; ; count++) {
    const path = join(folder, count === 1 ? name : `${stem} (${count})${ext}`);
    try {
      await copyFile(file, path, constants.COPYFILE_EXCL);
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}
