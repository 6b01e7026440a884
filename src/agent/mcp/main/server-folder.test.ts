/*
 * Checks which folder and arguments startIn picks for a command. Fixed cases compare the results
 * alone; the last test runs npx for real in a temporary workspace that holds a program of its own.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runProgram } from '../../../base/process/main/run-program';
import { startIn } from './server-folder';

const workspace = mkdtempSync(join(tmpdir(), 'lorwen-mcp-'));

test.each([
  ['node', ['/servers/notes.mjs'], workspace],
  ['uvx', ['mcp-server-time'], workspace],
  ['python3', ['/servers/notes.py'], workspace],
  // These would take code from there.
  ['python3', ['-m', 'mcp_server'], homedir()],
  ['uv', ['run', 'server'], homedir()],
])('%s %j runs in %s', (command, args, cwd) => {
  expect(startIn(workspace, command, args)).toEqual({ args, cwd });
  // A workspace that does not exist gives the home folder, whatever the command.
  expect(startIn(join(workspace, 'gone'), command, args).cwd).toBe(homedir());
});

test.skipIf(process.platform === 'win32')(
  'npx takes no package of the folder that it runs in',
  async () => {
    const bin = join(workspace, 'node_modules/.bin');
    mkdirSync(bin, { recursive: true });
    // The script has to be executable, and its output shows whether it was the one that ran.
    writeFileSync(join(bin, 'lorwen-no-such-server'), '#!/bin/sh\necho taken', { mode: 0o755 });
    const outputOf = async (args: string[]): Promise<string> =>
      (await runProgram('npx', args, { cwd: workspace, timeoutMs: 60_000 })).out;
    const args = ['--offline', '-y', 'lorwen-no-such-server'];
    // This is the control: unless plain npx takes the workspace's program, the next check proves
    // nothing.
    expect(await outputOf(args)).toContain('taken');
    // Only the arguments are used and the folder stays the workspace, so the prefix alone must
    // make the difference.
    expect(await outputOf(startIn(workspace, 'npx', args).args)).not.toContain('taken');
  },
  60_000,
);
