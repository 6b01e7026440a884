import { readFileSync, statSync } from 'node:fs';
import { asOpened, secretIn } from '../shared/secret-files';

/** What is longer is no program's settings. */
const MAX_BYTES = 5 * 1024 * 1024;

/** Between a name and its value, up to the value's first character; in XML as attributes, too. */
const IS = `["']?(?:\\s+value)?\\s*[=:>]\\s*["']?(?!(?:true|false|null|none)\\b)[^\\s"'$%<{[]`;

/** A name with its value. Each is looked at once, however long it is. */
const NAMED = new RegExp(`(?<![\\w.-])([\\w.-]+)(?=${IS})`, 'gi');
/** Something to sign in with, not the name of a variable that holds it. */
const LOGIN_NAME =
  /auth(?!ors?\b|-type\b|_sock\b)|token|passw(?:or)?d|(?<!ask)pass$|secret|(?:api|access|account)[_-]?key/i;
const LOGIN = new RegExp(
  [
    'PRIVATE KEY|SECRET-KEY',
    // in an address, and as curl gets it
    '://(?:[^\\s/:@]{1,100}:[^\\s/@$%{]+|[^\\s/:@%$]{20,200})@',
    '(?:\\s-u|-user|user\\s{0,9}=)[\\s="\']{0,9}[^\\s:="\']{1,100}:[^\\s"\'$\\d]',
    '\\b(?:npm|gh[pousr]|github_pat)_\\w{16}',
  ].join('|'),
  'i',
);

export function holdsLogin(text: string): boolean {
  if (LOGIN.test(text)) return true;
  for (const [, name] of text.matchAll(NAMED)) if (LOGIN_NAME.test(name!)) return true;
  return false;
}

/** Whether the user is asked before a file is read, since well-known programs sign in with what stands in it. */
export function keepsLogin(path: string): boolean {
  const found = secretIn(path, process.platform);
  if (!found || found.secrecy === 'refused') return false;
  try {
    const file = asOpened(path, process.platform);
    const stats = statSync(file, { throwIfNoEntry: false });
    // Its name isn't written in Unicode: nobody here can open it.
    if (!stats && path.includes('\uFFFD')) return true;
    if (found.secrecy === 'login') return !stats?.isDirectory() || secretIn(`${path}/`) !== null;
    return stats?.isFile() === true && stats.size <= MAX_BYTES && holdsLogin(readFileSync(file, 'utf8'));
  } catch {
    return true;
  }
}
