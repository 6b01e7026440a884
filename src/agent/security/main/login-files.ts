import { readFileSync, statSync } from 'node:fs';
import { asOpened, secretIn } from '../shared/secret-files';

/** What is longer is no program's settings. */
const MAX_BYTES = 5 * 1024 * 1024;

/** Between a name and its value, up to the value's first character; in XML as attributes, too. */
const IS = `["']?(?:\\s+value)?\\s*[=:>]\\s*["']?(?!(?:true|false|null|none)\\b)[^\\s"'$%<{[]`;

/** Something to sign in with, not the name of a variable that holds it. */
const LOGIN = new RegExp(
  [
    'PRIVATE KEY|SECRET-KEY',
    `(?:auth(?!ors?\\b|-type\\b|_sock\\b)|token|passw(?:or)?d|(?<!ask)pass(?=["'\\s=:])|secret|(?:api|access|account)[_-]?key)[\\w.-]*${IS}`,
    // in an address, and as curl gets it
    '://(?:[^\\s/:@]+:[^\\s/@$%{]+|[^\\s/:@%$]{20,})@',
    '(?:\\s-u|-user|user\\s*=)[\\s="\']*[^\\s:="\']+:[^\\s"\'$\\d]',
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
