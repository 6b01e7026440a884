import { existsSync, realpathSync, statSync } from 'node:fs';
import { extname, isAbsolute, resolve, sep } from 'node:path';

const env = process.env;
const SYSTEM_ROOT = env.SystemRoot ?? env.windir ?? 'C:\\Windows';
const BLOCKED_ROOTS = [
  SYSTEM_ROOT,
  ...[env.ProgramFiles, env['ProgramFiles(x86)'], env.ProgramData].filter((folder) => folder !== undefined),
  ...['/System', '/bin', '/sbin', '/usr', '/etc', '/boot', '/lib', '/lib64'],
];

/** What the system runs instead of showing it. */
const PROGRAM =
  /\.(exe|com|scr|pif|cpl|msi|msix|bat|cmd|ps1|psm1|vbs|vbe|js|jse|wsf|wsh|hta|reg|lnk|url|jar|py|pyw|app|command|tool|workflow|scpt|pkg|sh|bash|run|appimage|desktop)[. ]*$/i;

/** One spelling for a path however it was written; the disks of Windows and macOS don't mind letter case. */
const comparable = (path: string): string => resolve(path).toLowerCase();

const blockedRoots = (): string[] =>
  BLOCKED_ROOTS.flatMap((root) => (existsSync(root) ? [root, realpathSync(root)] : [root])).map(comparable);

/** `\\server\share`: merely looking for it would log the user in there. */
export const isOnOtherMachine = (path: string): boolean => /^[\\/]{2}/.test(path);

/**
 * Whether pages may have a path opened or revealed: it exists, and lies, behind all links, neither in a folder
 * of the system nor on another machine.
 */
export function isAllowedShellPath(path: unknown): path is string {
  if (typeof path !== 'string' || !isAbsolute(path) || isOnOtherMachine(path)) return false;
  try {
    const real = realpathSync(path);
    if (/^([a-z]:)?[\\/]*$/i.test(real) || isOnOtherMachine(real)) return false;
    const tested = comparable(real);
    return !blockedRoots().some((root) => tested === root || tested.startsWith(root + sep));
  } catch {
    return false;
  }
}

/** Whether opening a path would start a program. */
export function runsWhenOpened(path: string): boolean {
  const real = realpathSync(path);
  if (PROGRAM.test(real)) return true;
  if (process.platform === 'win32' || extname(real)) return false;
  // macOS runs executables without an ending in a terminal.
  const entry = statSync(real);
  return entry.isFile() && (entry.mode & 0o111) !== 0;
}
