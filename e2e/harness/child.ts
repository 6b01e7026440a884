import { type ChildProcess, spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { build } from 'esbuild';

const root = join(import.meta.dirname, '../..');

/**
 * Makes a TypeScript file of ours runnable by itself; gives its path. It lies in the project, where packages are found.
 * As in the built application, what the start doesn't need is read when it is first used.
 */
export async function bundle(script: string): Promise<string> {
  const name = script.replace('.ts', '').replaceAll('/', '-');
  const outdir = join(root, '.cache/scripts');
  rmSync(join(outdir, name), { recursive: true, force: true });
  const common = { bundle: true, platform: 'node', format: 'esm', packages: 'external', logLevel: 'error' } as const;
  await build({
    ...common,
    entryPoints: { [name]: join(root, script) },
    outdir,
    outExtension: { '.js': '.mjs' },
    splitting: true,
    chunkNames: `${name}/[name]-[hash]`,
  });
  return join(outdir, `${name}.mjs`);
}

export interface Child {
  process: ChildProcess;
  /** Settles once the process is gone and all it printed has been heard. */
  ended: Promise<void>;
}

/** Runs a bundled script in a process of its own and hears every line that it prints. */
export function startChild(script: string, args: string[], onLine: (line: string) => void): Child {
  const child = spawn(process.execPath, [script, ...args], { stdio: ['ignore', 'pipe', 'inherit'] });
  createInterface({ input: child.stdout }).on('line', onLine);
  return { process: child, ended: new Promise((done) => child.once('close', () => done())) };
}
