import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { normalizeCommandBase } from '../shared/start-gate';

/**
 * Where a server starts, and with which arguments. It runs in the user's workspace, where what it saves is found. That may
 * be a stranger's project, whose own packages and settings must not get into its way.
 */
export function startIn(
  workspace: unknown,
  command: string | undefined,
  args: readonly string[],
): { args: string[]; cwd: string } {
  const home = homedir();
  const launcher = normalizeCommandBase(command);
  const isThere = typeof workspace === 'string' && existsSync(workspace);
  const takesCodeFromThere =
    ['deno', 'bun', 'uv'].includes(launcher) || (launcher.startsWith('py') && args.some((flag) => /^-\w*m/.test(flag)));
  const own = launcher === 'npx' ? ['--prefix', home] : [];
  return { args: [...own, ...args], cwd: isThere && !takesCodeFromThere ? workspace : home };
}
