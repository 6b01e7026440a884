import { existsSync } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { runProgram } from '../../../base/process/main/run-program';
import type { McpServerConfig } from './config-file';
import { buildSpawnEnv } from './stdio-transport';

const SERVER = '@modelcontextprotocol/server-memory';
const PLACE = 'MEMORY_FILE_PATH';
const FILE = 'mcp-memory.jsonl';
const NPM_LIMIT_MS = 10_000;

/**
 * The published memory server keeps what it was told inside its own package, which `npx` replaces with each release.
 * Gives its entry a file of the application's, and takes along what is there; any other entry stays as it is.
 */
export async function withMemoryFile(entry: McpServerConfig, userData: string): Promise<McpServerConfig> {
  const isMemory = Array.isArray(entry.args) && entry.args.some((argument) => isServer(String(argument)));
  if (!isMemory || entry.env?.[PLACE]) return entry;
  const path = join(userData, FILE);
  const before = existsSync(path) ? undefined : await newestInCache();
  if (before) replaceFileSync(path, await readFile(before));
  return { ...entry, env: { ...entry.env, [PLACE]: path } };
}

/** An entry that another computer had: its file lies where this one keeps it. */
export const withOwnPlace = (entry: McpServerConfig, userData: string): McpServerConfig =>
  entry.env?.[PLACE]?.endsWith(FILE) ? { ...entry, env: { ...entry.env, [PLACE]: join(userData, FILE) } } : entry;

const isServer = (argument: string): boolean => argument === SERVER || argument.startsWith(`${SERVER}@`);

/** `npx` has a folder for each way in which a package was asked for. */
async function newestInCache(): Promise<string | undefined> {
  const npm = { env: buildSpawnEnv({}), timeoutMs: NPM_LIMIT_MS };
  const cache = await runProgram('npm', ['config', 'get', 'cache'], npm).catch(() => null);
  const folder = join(cache?.out.trim() || '.', '_npx');
  const installed = cache?.code === 0 ? await readdir(folder).catch(() => []) : [];
  const files = installed.flatMap((name) =>
    ['memory.jsonl', 'memory.json'].map((file) => join(folder, name, 'node_modules', SERVER, 'dist', file)),
  );
  const found = await Promise.all(
    files.map((path) =>
      stat(path).then(
        ({ mtimeMs }) => [{ path, mtimeMs }],
        () => [],
      ),
    ),
  );
  return found.flat().sort((one, other) => other.mtimeMs - one.mtimeMs)[0]?.path;
}
