import { readFileSync, statSync } from 'node:fs';
import { asOpened, secretIn } from '../shared/secret-files';

/** What is longer is no program's settings. */
const MAX_BYTES = 5 * 1024 * 1024;

/** Something to sign in with, not the name of a variable that holds it. */
const LOGIN = new RegExp(
  [
    'PRIVATE KEY|SECRET-KEY',
    '(?:auth(?!ors?\\b|-type\\b)|token|passw(?:or)?d|secret|api_?key)[\\w.-]*["\']?\\s*[=:>]\\s*["\']?(?!(?:true|false|null|none)\\b)[^\\s"\'$%<{[]',
    '://[^\\s/:@]+:[^\\s/@$%{]+@',
    '\\b(?:npm|gh[pousr]|github_pat)_\\w{16}',
  ].join('|'),
  'i',
);

export const holdsLogin = (text: string): boolean => LOGIN.test(text);

/** Whether the user is asked before a file is read, since well-known programs sign in with what stands in it. */
export function keepsLogin(path: string): boolean {
  const found = secretIn(path, process.platform);
  if (!found || found.secrecy === 'refused') return false;
  try {
    const file = asOpened(path, process.platform);
    const stats = statSync(file, { throwIfNoEntry: false });
    if (found.secrecy === 'login') return !stats?.isDirectory() || secretIn(`${path}/`) !== null;
    return stats?.isFile() === true && stats.size <= MAX_BYTES && holdsLogin(readFileSync(file, 'utf8'));
  } catch {
    return true;
  }
}
