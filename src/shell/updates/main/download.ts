import { createHash, timingSafeEqual } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { open, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { DAY_MS } from '../../../base/data/shared/dates';
import type { CheckedPackage } from './manifest';
import { failingAs, isTrusted, requestUpdate, UpdateFailure, type UpdateLine } from './request';

export interface Progress {
  /** Whole percent; 0 while the total is not known. */
  percent: number;
  transferred: number;
  total: number;
}

export interface Download {
  settings: UpdateLine;
  file: CheckedPackage;
  /** Begins the name of a new folder of its own. */
  folder: string;
  name: string;
  /** "安装器" or "安装包" */
  what: string;
  onProgress: (progress: Progress) => void;
}

/** Downloads a package and gives its path. One that is not exactly the signed one is removed again. */
export async function downloadPackage({ settings, file, folder, name, what, onProgress }: Download): Promise<string> {
  if (!URL.canParse(file.url)) throw new UpdateFailure('更新下载地址非法');
  const address = new URL(file.url);
  if (!isTrusted(address, settings)) throw new UpdateFailure('更新下载地址不在信任白名单');
  const own = newFolder(folder);
  const path = join(own, name);
  try {
    const answer = await requestUpdate(address, settings, '更新下载超时（60 秒无数据）').catch(
      failingAs(`下载${what}失败`),
    );
    if (answer.statusCode !== 200) {
      answer.resume();
      throw new UpdateFailure(`更新下载失败: HTTP ${answer.statusCode}`);
    }
    const total = Number.parseInt(answer.headers['content-length'] ?? '', 10) || file.size;
    const received = await receive(answer, path, total, onProgress);
    if (!isSame(received, file)) throw new UpdateFailure('更新文件完整性校验失败，已中止');
    return path;
  } catch (error) {
    await rm(own, { recursive: true, force: true });
    throw error;
  }
}

/** Begins the name of every folder with a download. */
export const FOLDER = 'lorwen-update-';

/** Installers that have done their work, and downloads that a quit has cut off. Younger ones may still be in use. */
export async function removeOldDownloads(temp: string): Promise<void> {
  for (const name of await readdir(temp)) {
    if (!name.startsWith(FOLDER)) continue;
    const path = join(temp, name);
    if (Date.now() - (await stat(path)).mtimeMs > DAY_MS) await rm(path, { recursive: true, force: true });
  }
}

function newFolder(start: string): string {
  try {
    return mkdtempSync(start);
  } catch (error) {
    return failingAs('创建临时目录失败')(error);
  }
}

interface Received {
  sha512: string;
  size: number;
}

async function receive(
  body: AsyncIterable<Buffer>,
  path: string,
  total: number,
  onProgress: (progress: Progress) => void,
): Promise<Received> {
  const notWritten = failingAs('写入更新文件失败');
  const hash = createHash('sha512');
  let size = 0;
  // An installer has to be allowed to run.
  const target = await open(path, 'wx', 0o700).catch(notWritten);
  try {
    for await (const chunk of body) {
      hash.update(chunk);
      size += chunk.length;
      await target.appendFile(chunk).catch(notWritten);
      onProgress({ percent: total ? Math.round((size / total) * 100) : 0, transferred: size, total });
    }
  } catch (error) {
    failingAs('更新下载失败')(error);
  } finally {
    await target.close();
  }
  return { sha512: hash.digest('base64'), size };
}

function isSame(received: Received, wanted: CheckedPackage): boolean {
  const [actual, expected] = [received.sha512, wanted.sha512].map((text) => Buffer.from(text));
  const matches = actual!.length === expected!.length && timingSafeEqual(actual!, expected!);
  if (!matches) {
    const starts = { expected: wanted.sha512.slice(0, 12), actual: received.sha512.slice(0, 12) };
    console.error('[Update] 更新文件完整性校验失败，拒绝执行', starts);
  }
  return matches && (wanted.size === 0 || received.size === wanted.size);
}
