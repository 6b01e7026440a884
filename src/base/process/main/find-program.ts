import { existsSync } from 'node:fs';
import { win32 } from 'node:path';

/** How a program has to be started. `verbatim`: the arguments reach it exactly as they are. */
interface CommandLine {
  file: string;
  args: string[];
  verbatim: boolean;
}

const PROGRAM_ENDINGS = ['.com', '.exe', '.bat', '.cmd'];
/** cmd.exe makes these up when nothing of that name is set. */
const BUILT_IN_VARIABLES = [
  'cd',
  'date',
  'time',
  'random',
  'errorlevel',
  'cmdextversion',
  'cmdcmdline',
  'highestnumanodenumber',
];

/** Names of variables don't mind letter case on Windows. */
function variable(env: NodeJS.ProcessEnv, name: string): string | undefined {
  const key = name in env ? name : Object.keys(env).find((key) => key.toLowerCase() === name.toLowerCase());
  return key && env[key];
}

const listOf = (value = ''): string[] =>
  value
    .split(';')
    .map((entry) => entry.trim())
    .filter(Boolean);

/**
 * The file of a program. Only Windows needs to be told: npx and its kin are batch files there, which no process start
 * finds by name. A program that isn't found is given as it is, and the system decides.
 */
export function findProgram(
  name: string,
  env: NodeJS.ProcessEnv = process.env,
  { platform = process.platform, exists = existsSync }: { platform?: string; exists?: (path: string) => boolean } = {},
): string {
  if (platform !== 'win32' || !name.trim() || win32.extname(name)) return name;
  const chosen = listOf(variable(env, 'PATHEXT')).map((ending) => (ending.startsWith('.') ? ending : `.${ending}`));
  const endings = chosen.length > 0 ? chosen : PROGRAM_ENDINGS;
  const places = /[\\/]/.test(name) ? [name] : listOf(variable(env, 'PATH')).map((folder) => win32.join(folder, name));
  return places.flatMap((place) => endings.map((ending) => place + ending)).find((path) => exists(path)) ?? name;
}

/** Windows runs batch files through its command interpreter, with each part in quotes of its own; never through a shell else. */
export function commandLine(
  program: string,
  args: string[],
  env: NodeJS.ProcessEnv = process.env,
  platform: string = process.platform,
): CommandLine {
  if (platform !== 'win32' || !/\.(bat|cmd)$/i.test(program)) return { file: program, args, verbatim: false };
  for (const argument of args) refuseExpanded(argument, env);
  const line = [program, ...args].map(escapeCmdArg).join(' ');
  return { file: variable(env, 'COMSPEC') || 'cmd.exe', args: ['/d', '/s', '/c', `"${line}"`], verbatim: true };
}

/** In quotes as programs on Windows read them. */
export const escapeCmdArg = (argument: string): string =>
  `"${argument.replace(/\\+$/, '$&$&').replace(/(\\*)"/g, '$1$1""')}"`;

/** The interpreter ends a line at a break, and puts in the value of `%NAME%` even between quotes. */
function refuseExpanded(argument: string, env: NodeJS.ProcessEnv): void {
  const names = [...Object.keys(env).map((name) => name.toLowerCase()), ...BUILT_IN_VARIABLES];
  const expands = argument
    .toLowerCase()
    .split('%')
    .slice(1)
    .some((rest) => names.some((name) => name && rest.startsWith(name)));
  if (expands || /[\r\n\0]/.test(argument)) throw new Error(`Windows 批处理程序不能安全地接收这个参数：${argument}`);
}
