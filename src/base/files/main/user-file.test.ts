import {
  chmodSync,
  chownSync,
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { writeUserFile, writeUserFileSync } from './user-file';

/** `room`: bytes that a file may have. */
const disk = vi.hoisted(() => ({ room: Number.POSITIVE_INFINITY, barred: false }));
const failure = (code: string) => Object.assign(new Error(code), { code });
vi.mock('node:fs', async (load) => {
  const fs = await load<typeof import('node:fs')>();
  return {
    ...fs,
    writeFileSync(file: string | number, content: string | Uint8Array, options?: { flag?: string }) {
      const bytes = Buffer.from(content);
      const held = options?.flag === 'r+' ? fs.statSync(file as string).size : 0;
      const room = Math.max(held, disk.room);
      fs.writeFileSync(file, bytes.subarray(0, room), options);
      if (bytes.length > room) throw failure('ENOSPC');
    },
    renameSync(from: string, to: string) {
      if (disk.barred) throw failure('EPERM');
      fs.renameSync(from, to);
    },
  };
});
vi.mock('node:fs/promises', async (load) => {
  const fs = await load<typeof import('node:fs/promises')>();
  return {
    ...fs,
    async writeFile(path: string, bytes: Uint8Array, options: object) {
      await fs.writeFile(path, bytes.subarray(0, disk.room), options);
      if (bytes.length > disk.room) throw failure('ENOSPC');
    },
    rename: (from: string, to: string) => (disk.barred ? Promise.reject(failure('EPERM')) : fs.rename(from, to)),
  };
});

let folder = '';
const at = (name: string): string => join(folder, name);
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lorwen-user-file-'));
  Object.assign(disk, { room: Number.POSITIVE_INFINITY, barred: false });
  writeFileSync(at('a.sh'), 'old text');
});

test.each([
  ['writeUserFile', writeUserFile],
  ['writeUserFileSync', writeUserFileSync],
])('a file that %s writes keeps its rights and its other names', async (_, write) => {
  chmodSync(at('a.sh'), 0o751);
  // Windows knows fewer.
  const rights = statSync(at('a.sh')).mode & 0o777;
  await write(at('a.sh'), 'new');
  expect(readFileSync(at('a.sh'), 'utf8')).toBe('new');
  expect(statSync(at('a.sh')).mode & 0o777).toBe(rights);
  linkSync(at('a.sh'), at('b.sh'));
  await write(at('b.sh'), '日');
  expect(readFileSync(at('a.sh'), 'utf8')).toBe('日');
  disk.barred = true;
  await write(at('a.sh'), 'held');
  expect(readFileSync(at('a.sh'), 'utf8')).toBe('held');
  expect(readdirSync(folder)).toEqual(['a.sh', 'b.sh']);
});

test.runIf(process.getuid?.() === 0)('a file keeps its owner', async () => {
  chownSync(at('a.sh'), 1234, 1234);
  await writeUserFile(at('a.sh'), 'new');
  expect(statSync(at('a.sh'))).toMatchObject({ uid: 1234, gid: 1234 });
});

test.each([
  ['writeUserFile', writeUserFile],
  ['writeUserFileSync', async (path: string, content: string) => writeUserFileSync(path, content)],
])('on a full disk %s writes what is no longer, else changes nothing and leaves no half file', async (_, write) => {
  disk.room = 8;
  await expect(write(at('a.sh'), 'longer text')).rejects.toThrow('ENOSPC');
  await expect(write(at('new.sh'), 'longer text')).rejects.toThrow('ENOSPC');
  linkSync(at('a.sh'), at('b.sh'));
  await expect(write(at('a.sh'), 'longer text')).rejects.toThrow('ENOSPC');
  expect(readdirSync(folder)).toEqual(['a.sh', 'b.sh']);
  expect(readFileSync(at('a.sh'), 'utf8')).toBe('old text');
  rmSync(at('b.sh'));
  disk.room = 2;
  await write(at('a.sh'), 'new');
  expect(readFileSync(at('a.sh'), 'utf8')).toBe('new');
});
