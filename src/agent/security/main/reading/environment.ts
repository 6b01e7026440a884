import { accessSync, constants, existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, posix, resolve, win32 } from 'node:path';
import { isPathInside } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { safeRead } from '../../../../base/files/main/text-file';
import { gitEnvironment, READING, type Setting } from './git-environment';

/** What programs need to work as the user knows them. Keys and tokens stand in others. */
const KEPT = /^(?:HOME|USER|LOGNAME|TZ|TMPDIR|XDG_CONFIG_HOME)=/;
/** In others, such as GBK, programs take a character and what stands behind it for one. */
export const LOCALE = /^(?:LANG|LC_[A-Z]+)=(?:C|POSIX|(?:[\w@-]+\.)?utf-?8)?$/i;
const KEPT_ON_WINDOWS =
  /^(?:SystemRoot|SystemDrive|windir|ComSpec|PATHEXT|OS|TEMP|TMP|USERNAME|USERDOMAIN|USERPROFILE|HOMEDRIVE|HOMEPATH|APPDATA|LOCALAPPDATA|ProgramData|ProgramFiles(?:\(x86\))?|ProgramW6432|CommonProgramFiles(?:\(x86\))?|NUMBER_OF_PROCESSORS|PROCESSOR_\w+)=/i;

const NPM = {
  npm_config_offline: 'true',
  npm_config_update_notifier: 'false',
  npm_config_logs_max: '0',
  // An error shows how a file begins that isn't understood, and a `package.json` can be a link to any.
  npm_config_loglevel: 'silent',
  npm_config_json: 'false',
  npm_config_timing: 'false',
  // It makes one where there is none.
  npm_config_cache: tmpdir(),
};

/** Where programs are looked for, and where they aren't: a workspace brings along what it likes. */
export interface SearchPath {
  kept: string[];
  left: string[];
}

export function searchPath(env: NodeJS.ProcessEnv, workDir: string, platform: string): SearchPath {
  const isWindows = platform === 'win32';
  const value = Object.entries(env).find(([name]) => (isWindows ? name.toUpperCase() : name) === 'PATH')?.[1] ?? '';
  const { isAbsolute, delimiter } = isWindows ? win32 : posix;
  const path: SearchPath = { kept: [], left: [] };
  for (const folder of value.split(delimiter)) {
    const isOwn = isPathInside(resolveRealPath(folder) ?? folder, workDir);
    path[isAbsolute(folder) && !isOwn ? 'kept' : 'left'].push(folder);
  }
  return path;
}

/** For programs that only read. */
export function readingEnvironment(env: NodeJS.ProcessEnv, path: SearchPath, platform: string): NodeJS.ProcessEnv {
  const isKept = (variable: string): boolean =>
    platform === 'win32' ? KEPT_ON_WINDOWS.test(variable) : KEPT.test(variable) || LOCALE.test(variable);
  return {
    ...Object.fromEntries(Object.entries(env).filter(([name, value]) => isKept(`${name}=${value}`))),
    PATH: path.kept.join(platform === 'win32' ? ';' : ':'),
    ...gitEnvironment(READING),
    ...NPM,
  };
}

/** For git in a project of unknown origin, which nobody was asked about. */
export const readingGitEnvironment = (workDir: string, settings: readonly Setting[]): NodeJS.ProcessEnv => ({
  ...readingEnvironment(process.env, searchPath(process.env, workDir, process.platform), process.platform),
  LC_ALL: 'C',
  ...gitEnvironment(settings),
});

/** Whether a program is found only where a reading line doesn't look for it. */
export function isLeftOut(program: string, { kept, left }: SearchPath, workDir: string): boolean {
  const runs = (folder: string): boolean => {
    try {
      accessSync(resolve(workDir, folder, program), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  };
  return !kept.some(runs) && left.some(runs);
}

/** Below version 7, npm runs what a project's settings name, whatever it is asked. */
export function isNewNpm({ kept }: SearchPath): boolean {
  const program = kept.map((folder) => join(folder, 'npm')).find((path) => existsSync(path));
  if (!program) return false;
  // On Windows its package lies beside it, elsewhere it is a link into it.
  const folders = [join(dirname(program), 'node_modules/npm'), join(resolveRealPath(program) ?? program, '../..')];
  const versions = folders.map((folder) => /"version":\s*"(\d+)/.exec(safeRead(join(folder, 'package.json')))?.[1]);
  return versions.some((version) => Number(version) >= 7);
}
