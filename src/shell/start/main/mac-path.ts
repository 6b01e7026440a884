import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import { newestVersions } from '../../../base/data/shared/versions';

/** Where people keep their command line tools; an application that the Finder starts knows none of these folders. */
const SYSTEM_FOLDERS = ['/opt/homebrew/bin', '/usr/local/bin'];
const HOME_FOLDERS = ['.volta/bin', '.npm-global/bin', '.local/bin', 'bin'];

/** The version that nvm uses by default, else the highest one installed. */
function nvmFolder(nvm: string): string[] {
  try {
    const versions = join(nvm, 'versions/node');
    const alias = join(nvm, 'alias/default');
    const named = existsSync(alias) && `v${readFileSync(alias, 'utf8').trim().replace(/^v/, '')}`;
    if (named && existsSync(join(versions, named))) return [join(versions, named, 'bin')];
    const [highest] = newestVersions(readdirSync(versions));
    return highest ? [join(versions, highest, 'bin')] : [];
  } catch {
    return [];
  }
}

/** Completes the PATH on macOS, for every program that the application starts. */
export function expandMacPath(env = process.env, home = homedir(), platform = process.platform): void {
  if (platform !== 'darwin') return;
  const known = (env.PATH ?? '').split(delimiter).filter(Boolean);
  const folders = [
    ...SYSTEM_FOLDERS,
    ...HOME_FOLDERS.map((folder) => join(home, folder)),
    ...nvmFolder(env.NVM_DIR || join(home, '.nvm')),
  ].filter((folder) => existsSync(folder) && !known.includes(folder));
  if (folders.length === 0) return;
  env.PATH = [...folders, ...known].join(delimiter);
  console.log('[PATH] mac GUI 环境 PATH 已补全:', folders.join(delimiter));
}
