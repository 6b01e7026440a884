/*
 * Runs the gate for local MCP servers over many command lines, then checks which environment
 * variables it drops. Many rows belong together: the same flag is refused where an interpreter
 * would run its text and allowed where it goes to the server behind.
 */
import { expect, test } from 'vitest';
import { validateStdioServerConfig } from './start-gate';

// `npx -y some-server -c x` passes because what follows the package is the server's, while in `npx
// -y -c code` npx itself would run the text. In `--loglevel error node -e code`, `error` may be a
// value or the package, so the search goes on to `node` and finds its `-e`.
test.each<[string, string[], boolean]>([
  ['C:\\Tools\\NPX.CMD', ['-y', 'some-server', '-c', 'x'], true],
  ['npx', ['-y', '-c', 'code'], false],
  ['npx', ['--call=code'], false],
  ['npx', ['-y', 'node', '-e', 'code'], false],
  ['node', ['server.js', '--inspect'], true],
  ['node', ['--eval=code'], false],
  ['node', ['-pcode'], false],
  ['node', ['--import', 'data:text/javascript,code'], false],
  ['node', ['--import=data:text/javascript,code'], false],
  ['deno', ['run', 'server.ts'], true],
  ['deno', ['eval', 'code'], false],
  ['/usr/bin/python3', ['-m', 'calendar_server'], true],
  ['python', ['-mcalendar'], true],
  ['python', ['-Ic', 'code'], false],
  ['uv', ['run', 'server.py', '-c', 'settings.json'], true],
  ['uv', ['run', 'python', '-c', 'code'], false],
  ['uv', ['run', 'bash', '-lc', 'code'], false],
  ['uvx', ['some-server', '-c', 'x'], true],
  ['uvx', ['python@3.12', '-c', 'code'], false],
  ['uvx', ['--from', 'ipython', 'ipython', '-c', 'code'], false],
  ['npx', ['-y', 'node@20', '-e', 'code'], false],
  ['npx', ['-y', 'tsx', '--eval=code'], false],
  ['npx', ['-y', 'tsx@latest', 'server.ts', '--port', '3'], true],
  ['npx', ['--loglevel', 'error', 'node', '-e', 'code'], false],
  ['npx', ['--userconfig', 'x', '-c', 'code'], false],
  ['npx', ['--loglevel', 'error', 'some-server', '-c', 'x', 'node'], true],
  ['npx', ['--yes', '--', 'some-server', 'node', '-e', 'x'], true],
  ['bun', ['exec', 'code'], false],
  ['bun', ['x', 'bash', '-c', 'code'], false],
  ['bun', ['x', 'some-server', '-c', 'x'], true],
  ['deno', ['run', '-A', 'npm:tsx', '-e', 'code'], false],
  ['deno', ['repl', '--eval', 'code'], false],
  ['python3.12', [], false],
  ['npx.ps1', [], false],
  ['bash', [], false],
])('%s %j', (command, args, ok) => {
  expect(validateStdioServerConfig({ command, args }).ok).toBe(ok);
});

test('variables that could take over the program are left out and told', () => {
  // Names are compared in upper case, so both spellings are caught, yet they are reported as
  // written. The number 80 becomes a string.
  const env = { node_options: '--import x', COMPlus: '1', PORT: 80 };
  // The command is refused too, and the result still tells the variables, because they are
  // filtered before the command is checked.
  expect(validateStdioServerConfig({ command: 'bash', env })).toMatchObject({
    commandBase: 'bash',
    safeEnv: { PORT: '80' },
    droppedEnvKeys: ['node_options', 'COMPlus'],
    error: expect.stringContaining('"bash" 已被拒绝'),
  });
});
