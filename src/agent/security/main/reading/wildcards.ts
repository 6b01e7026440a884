import { lstatSync } from 'node:fs';
import { entriesOf } from '../../../../base/files/main/folder-entries';
import type { ShellWord } from '../commands/steps';

/** Who looks for files with a wildcard that fits more than these wants something else than to read them. */
export const MAX_NAMES = 3000;

export const hasWildcard = ({ live }: ShellWord): boolean => /[*?[]/.test(live);

/** The files that a word with wildcards names, or the word itself where there are none. null: too many, or unclear. */
export function filesFitting(word: ShellWord, folder: string): string[] | null {
  const parts = partsOf(word);
  let found = [''];
  let isSure = true;
  for (const { text, live } of parts) {
    if (!hasWildcard({ text, live })) {
      found = found.map((path) => path + text);
      isSure = false;
      continue;
    }
    const pieces = piecesOf({ text, live });
    if (!pieces) return null;
    const isHidden = (name: string): boolean => name.startsWith('.') && !text.startsWith('.');
    const next: string[] = [];
    for (const path of found) {
      const names = entriesOf(inFolder(folder, path || '.')).map((entry) => entry.name);
      next.push(...names.filter((name) => !isHidden(name) && fits(pieces, name)).map((name) => path + name));
      if (next.length > MAX_NAMES) return null;
    }
    found = next;
    isSure = true;
  }
  if (!isSure) found = found.filter((path) => isThere(inFolder(folder, path)));
  return found.length > 0 ? found.sort() : [word.text];
}

/** As the system finds it: "a/.." is not the folder itself where "a" is a link. */
export const inFolder = (folder: string, path: string): string => (path.startsWith('/') ? path : `${folder}/${path}`);

/** Also a link that leads nowhere. */
export function isThere(path: string): boolean {
  try {
    return lstatSync(path, { throwIfNoEntry: false }) !== undefined;
  } catch {
    return false;
  }
}

/** The names in a path, with the slashes between them as parts of their own. */
function partsOf({ text, live }: ShellWord): ShellWord[] {
  let at = 0;
  return text.split(/(\/+)/).flatMap((part) => {
    const start = at;
    at += part.length;
    return part ? [{ text: part, live: live.slice(start, at) }] : [];
  });
}

/** One place of a pattern: any text, or a test for one character. */
type Piece = '*' | ((character: string) => boolean);

/** null for sets that name classes of characters. */
function piecesOf({ text, live }: ShellWord): Piece[] | null {
  const pieces: Piece[] = [];
  const lastEnd = text.lastIndexOf(']');
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    const [whole, not, members] =
      (live[at] === '[' && at < lastEnd && /^\[([!^]?)(\]?[^\]]*)\]/.exec(text.slice(at))) || [];
    if (whole !== undefined) {
      if (/\[[:.=]/.test(whole)) return null;
      pieces.push((tried) => isMember(tried, members!) !== Boolean(not));
      at += whole.length - 1;
    } else if (live[at] === '*') pieces.push('*');
    else pieces.push(live[at] === '?' ? () => true : (tried) => tried === character);
  }
  return pieces;
}

function isMember(character: string, members: string): boolean {
  for (const [part] of members.matchAll(/.-.|./gs)) {
    if (part.length === 1 ? part === character : part[0]! <= character && character <= part[2]!) return true;
  }
  return false;
}

/** Goes back to the last "*" alone, so that no pattern takes long. */
function fits(pieces: readonly Piece[], name: string): boolean {
  let [at, next, star, retry] = [0, 0, -1, 0];
  while (at < name.length) {
    const current = pieces[next];
    if (current === '*') {
      star = next++;
      retry = at;
    } else if (current?.(name[at]!)) {
      at++;
      next++;
    } else if (star >= 0) {
      next = star + 1;
      at = ++retry;
    } else return false;
  }
  return pieces.slice(next).every((rest) => rest === '*');
}
