import { isUtf8 } from 'node:buffer';
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import type { Entry, ZipFile } from 'yauzl';
import { runProgram } from '../../../../base/process/main/run-program';
import { startOf } from '../skill-files';

const LIMIT_MS = 60_000;
const MAX_BYTES = 500 * 1024 * 1024;
const LINK = 0o120000;

/** Unpacks an archive of any usual kind. Nothing is written outside the folder. */
export async function unpack(archive: string, folder: string, maxBytes = MAX_BYTES): Promise<void> {
  try {
    if (await (startOf(archive, 2) === 'PK' ? unzip : untar)(archive, folder, maxBytes)) return;
  } catch (error) {
    if (error instanceof TooLarge) throw error;
    console.warn('[agent-install-skill] 解压失败:', error);
  }
  throw new Error('解压失败，文件格式不支持或已损坏，请提供 .zip 格式的文件');
}

class TooLarge extends Error {
  constructor(maxBytes: number) {
    super(`解压后的内容超过 ${Math.round(maxBytes / 1024 / 1024)} MB，已停止`);
  }
}

async function unzip(archive: string, folder: string, maxBytes: number): Promise<boolean> {
  const { open, validateFileName } = await import('yauzl');
  const options = { lazyEntries: true, decodeStrings: false, validateEntrySizes: true, autoClose: true };
  const zip = await promisify<string, typeof options, ZipFile>(open)(archive, options);
  const openEntry = promisify<Entry, NodeJS.ReadableStream>(zip.openReadStream.bind(zip));
  const signal = AbortSignal.timeout(LIMIT_MS);
  let bytes = 0;
  const save = async (entry: Entry): Promise<void> => {
    const raw = entry.fileName as unknown as Buffer;
    const name = new TextDecoder(isUtf8(raw) ? 'utf-8' : 'gb18030').decode(raw).replaceAll('\\', '/');
    const refusal = validateFileName(name);
    if (refusal) throw new Error(refusal);
    // Sizes are checked while reading, so this sum holds.
    bytes += entry.uncompressedSize;
    if (bytes > maxBytes) throw new TooLarge(maxBytes);
    const path = join(folder, name);
    if (name.endsWith('/')) return void (await mkdir(path, { recursive: true }));
    if (((entry.externalFileAttributes >>> 16) & 0o170000) === LINK) return;
    await mkdir(dirname(path), { recursive: true });
    const mode = (entry.externalFileAttributes >>> 16) & 0o111 ? 0o755 : 0o644;
    await pipeline(await openEntry(entry), createWriteStream(path, { mode }), { signal });
  };
  await new Promise<void>((done, fail) => {
    zip.on('entry', (entry: Entry) => save(entry).then(() => zip.readEntry(), fail));
    zip.on('end', done);
    zip.on('error', fail);
    zip.readEntry();
  }).finally(() => zip.close());
  return true;
}

/** The system's own `tar` knows the compressions and refuses names and links that lead out of the folder. */
async function untar(archive: string, folder: string, maxBytes: number): Promise<boolean> {
  // GNU tar, which comes to Windows with Git, takes "C:" for another machine.
  const name = `./${basename(archive)}`;
  const options = { cwd: dirname(archive), timeoutMs: LIMIT_MS, env: { ...process.env, LC_ALL: 'C' } };
  const listed = await runProgram('tar', ['-tvf', name], options);
  if (listed.code !== 0) return false;
  if (listed.cut || listedBytes(listed.out) > maxBytes) throw new TooLarge(maxBytes);
  const { code } = await runProgram('tar', ['-xf', name, '-C', folder], { ...options, env: process.env });
  return code === 0;
}

/** The size stands before the date: "2026-03-05" with GNU tar, "Mar  5" with others, on a Chinese Windows "3月 05". */
export function listedBytes(list: string): number {
  const sizes = list.matchAll(/^\S.*? (\d+) (?:\d{4}-\d\d-\d\d|(?:[A-Z][a-z]{2}|\d{1,2}[^\d\s]+) +\d+) /gm);
  return [...sizes].reduce((sum, [, size]) => sum + Number(size), 0);
}
