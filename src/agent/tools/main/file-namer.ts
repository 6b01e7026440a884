import { readFile, stat } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import { type JsonRecord, mapStrings } from '../../../base/data/shared/objects';
import { meantPath } from '../../../base/files/main/paths';
import { nameFilter } from '../files/shared/name-filter';

const MAX_SCRIPT_BYTES = 200_000;
const MAX_WORDS = 200;
const BETWEEN = /[\s"'`=:;|&<>()]+/;

/**
 * Whether a file is named in the arguments of a call, or in a script that they name, so that its program may have changed it.
 * `wholeFolders`: folders of which a command names all files.
 */
export function fileNamer(
  args: JsonRecord,
  workDir: string,
  wholeFolders: readonly string[] = [],
): (path: string) => Promise<boolean> {
  let texts: Promise<string[]> | undefined;
  return async (path) => {
    if (wholeFolders.includes(dirname(path))) return true;
    texts ??= textsOf(args, workDir);
    return (await texts).some((text) => names(text, basename(path)));
  };
}

function names(text: string, name: string): boolean {
  if (text.includes(name)) return true;
  return text.split(BETWEEN).some((word) => {
    // A "*" alone is a sign of sums and scripts.
    const pattern = /[*?]/.test(word) && /[\p{L}\d]/u.test(word) && word.replace(/^.*\//s, '');
    try {
      return pattern && nameFilter(pattern).fits(name);
    } catch {
      return false;
    }
  });
}

async function textsOf(args: JsonRecord, workDir: string): Promise<string[]> {
  const given: string[] = [];
  mapStrings(args, (text) => {
    given.push(text);
    return text;
  });
  const words = new Set(given.flatMap((text) => text.split(BETWEEN)).slice(0, MAX_WORDS));
  // "cd tools && python a.py" runs a script in that folder.
  const folder = /\bcd\s+["']?([^\s"';&|]+)/.exec(given.join('\n'))?.[1];
  const folders = folder ? [workDir, meantPath(workDir, folder)] : [workDir];
  const scripts = folders.flatMap((at) => [...words].map((word) => textAt(meantPath(at, word))));
  return [...given, ...(await Promise.all(scripts))];
}

async function textAt(path: string): Promise<string> {
  const stats = await stat(path).catch(() => null);
  return stats?.isFile() && stats.size <= MAX_SCRIPT_BYTES ? readFile(path, 'utf8').catch(() => '') : '';
}
