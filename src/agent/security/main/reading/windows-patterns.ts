import { readdir } from 'node:fs/promises';
import { join, resolve, win32 } from 'node:path';
import { runProgram } from '../../../../base/process/main/run-program';
import { nameSet, textsOf } from '../../shared/program-words';
import { secretIn } from '../../shared/secret-files';
import type { ShellCommand } from '../../shared/shell-line';
import { startedPrograms } from '../../shared/started-programs';
import { matchFilePattern } from '../rules/patterns';
import { listedBelow, type Sight } from './sight';

/** They show or pack what stands in the files that fit a pattern. */
const READS = nameSet('type more find findstr fc get-content gc cat select-string sls tar 7z compress-archive');
/** In PowerShell these pass on files, and not only their names, to those that read them. */
const LISTS = nameSet('get-childitem gci dir ls');
const READS_LISTED = nameSet('get-content gc cat select-string sls foreach-object % compress-archive');
const INTO_FOLDERS = /^(?:\/[a-z]*s[a-z]*|-r(?:ec\w*)?)$/i;
const SEARCH_MS = 2000;

/** Whether commands of Windows read secrets by a pattern: there, "*" also means names that begin with a dot. */
export async function readsSecretsByPattern(
  commands: readonly ShellCommand[],
  folder: string,
  sight: Sight,
): Promise<boolean> {
  for (const [at, command] of commands.entries()) {
    const [started] = startedPrograms(command);
    if (!started) continue;
    const { name, words } = started;
    const next = command.end === '|' && commands[at + 1];
    const isListed = LISTS.has(name) && !!next && startedPrograms(next).some((reader) => READS_LISTED.has(reader.name));
    if (!isListed && !READS.has(name)) continue;
    const texts = textsOf(started, true);
    const patterns = words.filter((word) => /[*?]/.test(word.text) && !texts.includes(word));
    const others = words.filter((word) => !patterns.includes(word)).map(({ text }) => text);
    const isDeep = others.some((text) => INTO_FOLDERS.test(text));
    for (const pattern of isListed && patterns.length === 0 ? ['*'] : patterns.map(({ text }) => text)) {
      const secrets = await secretsFitting(pattern, isDeep, folder, sight);
      if (!secrets) return true;
      for (const secret of secrets) if (name !== 'findstr' || (await finds([...others, secret], folder))) return true;
    }
  }
  return false;
}

/** null where there is too much to tell. */
async function secretsFitting(
  pattern: string,
  isDeep: boolean,
  folder: string,
  sight: Sight,
): Promise<string[] | null> {
  const place = resolve(folder, win32.dirname(pattern));
  const files = isDeep
    ? await listedBelow(place)
    : (await readdir(place).catch(() => [])).map((name) => join(place, name));
  // "*.*" fits all names, too.
  const wanted = win32.basename(pattern).replace(/\.\*$/, '*');
  const fits = (file: string): boolean => matchFilePattern(wanted, win32.basename(file), { caseInsensitive: true });
  const isSecret = (file: string): boolean => secretIn(file, 'win32') !== null && sight.isHidden(file);
  return files?.filter((file) => fits(file) && isSecret(file)) ?? null;
}

/** Whether a search would show anything of a file. */
async function finds(words: string[], folder: string): Promise<boolean> {
  const found = await runProgram('findstr', words, { cwd: folder, timeoutMs: SEARCH_MS }).catch(() => null);
  return found?.code !== 1;
}
