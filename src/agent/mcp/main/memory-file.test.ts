/*
 * Checks which entries withMemoryFile changes, what the new file starts with, and that connecting
 * a server stored earlier writes the path into the configuration. The cache of `npx` is faked
 * through environment variables and file times, while npm itself is really asked where its cache
 * lies.
 */
import { mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { mcpApp } from '../../../../testing/mcp';
import { withMemoryFile } from './memory-file';

const npx = (...args: string[]) => ({ command: 'npx', args: ['-y', ...args] });
const server = '@modelcontextprotocol/server-memory';

/** Memories in the cache of `npx`, the first one the newest. */
function cached(...memories: string[]): void {
  const home = mkdtempSync(join(tmpdir(), 'lorwen-npx-'));
  // npm derives its default cache from the home folder, or from LOCALAPPDATA on Windows, so these
  // lead it into the temporary folder.
  for (const name of ['HOME', 'USERPROFILE']) vi.stubEnv(name, home);
  vi.stubEnv('LOCALAPPDATA', home);
  const cache = join(home, process.platform === 'win32' ? 'npm-cache' : '.npm', '_npx');
  for (const [at, memory] of memories.entries()) {
    const folder = join(cache, `${at}`, 'node_modules', server, 'dist');
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'memory.jsonl'), memory);
    // Each memory is a second older than the one before: the first gets 1000, the second 999.
    utimesSync(join(folder, 'memory.jsonl'), 1000 - at, 1000 - at);
  }
}

test('the memory server gets a file that outlives its releases, with what it was told before', async () => {
  cached('new', 'old');
  const { userData } = mcpApp();
  const path = join(userData, 'mcp-memory.jsonl');
  const entry = { ...npx(`${server}@2026.7.4`), env: { A: '1' } };
  const kept = await withMemoryFile(entry, userData);
  expect(kept).toEqual({ ...entry, env: { A: '1', MEMORY_FILE_PATH: path } });
  expect(readFileSync(path, 'utf8')).toBe('new');
  // The file exists by now, so the second call must leave it alone; copying from the cache again
  // would bring back 'new'.
  writeFileSync(path, 'newer');
  await withMemoryFile(npx(server), userData);
  expect(readFileSync(path, 'utf8')).toBe('newer');
});

test('other servers, and a place of the user’s own, stay as they are', async () => {
  // `toBe` asks for the very same object, not an equal copy. Each entry is returned before the
  // folder is used, so it needn't exist.
  for (const entry of [
    npx('other'),
    { ...npx(server), env: { MEMORY_FILE_PATH: '/mine' } },
    { url: 'https://a.example' },
  ])
    expect(await withMemoryFile(entry, '/nowhere')).toBe(entry);
});

test('a server that was set up earlier gets its file with the next start', async () => {
  // Without memories this still moves the home folder, so that no real cache on the computer is
  // found.
  cached();
  const app = mcpApp({ memory: npx(server), other: { url: 'https://a.example' } });
  const { manager } = app.task();
  // Changed only in the manager's copy, to make the start fail. The path must be stored all the
  // same, and with the command from the file.
  manager.config.mcpServers.memory!.command = '/nowhere/node';
  await expect(manager.connectServer('memory')).rejects.toThrow();
  expect(app.stored()).toMatchObject({ memory: npx(server), other: { url: 'https://a.example' } });
  // toMatchObject above passes over additional fields, so the new variable is checked separately.
  expect(Object.keys(app.stored().memory.env)).toEqual(['MEMORY_FILE_PATH']);
});
