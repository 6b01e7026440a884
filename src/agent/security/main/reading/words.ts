import { readdir } from 'node:fs/promises';
import { isThere } from '../../../../base/files/main/is-there';
import { endOfInsert, type ShellWord } from '../../shared/shell-line';

/** Who looks for files with a wildcard that fits more than these wants something else than to read them. */
export const MAX_NAMES = 3000;

/** What stands for the number with which the command before has ended: it is known when the line runs. */
export const STATUS = '\0';

/** What a word means where it stands. */
export interface Place {
  homeDir: string;
  /** Absolute, as the shell calls it. */
  folder: string;
  /** By the names of variables, and by substitutions as they are written. */
  values?: ReadonlyMap<string, string>;
}

/** A variable or a substitution. */
const INSERT = /\$(?:(\w+)|\{(\w+)\}|[@*#?$!({'"-])/y;
/** In a value outside of quotes, blanks and wildcards mean what they mean in a line. */
const PARTING = '\n';

/** What is put in at a place of a word, as it is written and by its name; null for a "$" that is only that. */
function insertAt({ text, live }: ShellWord, at: number): { written: string; name: string } | null {
  if (live[at] === '`') return { written: '`', name: '`' };
  INSERT.lastIndex = at;
  const [sign, bare, braced] = (live[at] === '$' && INSERT.exec(text)) || [];
  if (!sign) return null;
  const written = text.slice(at, Math.max(endOfInsert(text, at), at + sign.length));
  return { written, name: bare ?? braced ?? written };
}

/** The substitutions in a word, with the commands in them. */
export function substitutionsIn(word: ShellWord): string[] {
  return [...word.text.matchAll(/\$\(/g)].flatMap(({ index }) => insertAt(word, index)?.written ?? []);
}

/** Puts in "~", $HOME, $PWD and the values of the place. null for what only the shell can tell. */
export function withoutVariables(word: ShellWord, { homeDir, folder, values }: Place): ShellWord | null {
  const { text, live } = word;
  const settled: ShellWord = { ...word, text: '', live: '' };
  const add = (value: string, lives = ' '.repeat(value.length)): void => {
    settled.text += value;
    settled.live += lives;
  };
  let at = 0;
  if (live.startsWith('~')) {
    if (!/^~(?:\/|$)/.test(text)) return null;
    add(homeDir);
    at = 1;
  }
  while (at < text.length) {
    const insert = insertAt(word, at);
    if (!insert) {
      add(text[at]!, live[at]);
      at++;
      continue;
    }
    const { written, name } = insert;
    const value = values?.get(name);
    if (value !== undefined) {
      const isQuoted = live[at + 1] === ' ';
      add(value, isQuoted ? undefined : value.replace(/[ \t\n]/g, PARTING).replace(/[^\n*?[]/g, ' '));
    } else if (name === 'HOME' || name === 'PWD') add(name === 'HOME' ? homeDir : folder);
    else return null;
    at += written.length;
  }
  return settled;
}

/** The words into which the values outside of quotes fall that were put in. */
export function partsOfValue(settled: ShellWord, written: ShellWord): ShellWord[] {
  if (!settled.text) return /^\$(?! )/.test(written.live) ? [] : [settled];
  return [...settled.live.matchAll(/[^\n]+/g)].map(({ index, 0: live }) => ({
    ...settled,
    text: settled.text.slice(index, index + live.length),
    live,
  }));
}

/** null where other programs would see other words. */
export function wordsPrinted(output: string, parted: 'blank' | 'line' | 'null'): ShellWord[] | null {
  const isUnclear = { blank: /['"\\\0]/, line: /['"\\\0]|^[ \t]|[ \t]$/m, null: /[^\0]$/ }[parted];
  const between = { blank: /[ \t\n]+/, line: '\n', null: '\0' }[parted];
  const texts = output.split(between).filter(Boolean);
  if (isUnclear.test(output) || texts.some((text) => text.startsWith('-'))) return null;
  return texts.map((text) => ({ text, live: ' '.repeat(text.length) }));
}

export const hasWildcard = ({ live }: ShellWord): boolean => /[*?[]/.test(live);

/** The files that a word with wildcards names, or the word itself where there are none. null: too many, or unclear. */
export async function filesFitting(word: ShellWord, folder: string): Promise<string[] | null> {
  const parts = partsOf(word);
  let found = [''];
  let isSure = true;
  for (const { text, live } of parts) {
    if (!hasWildcard({ text, live })) {
      found = found.map((path) => path + text);
      isSure = false;
      continue;
    }
    const steps = stepsOf({ text, live });
    if (!steps) return null;
    const isHidden = (name: string): boolean => name.startsWith('.') && !text.startsWith('.');
    const next: string[] = [];
    for (const path of found) {
      const names = await readdir(inFolder(folder, path || '.')).catch(() => []);
      next.push(...names.filter((name) => !isHidden(name) && fits(steps, name)).map((name) => path + name));
      if (next.length > MAX_NAMES) return null;
    }
    found = next;
    isSure = true;
  }
  if (!isSure) found = await existing(found, folder);
  return found.length > 0 ? found.sort() : [word.text];
}

/** As the system finds it: "a/.." is not the folder itself where "a" is a link. */
export const inFolder = (folder: string, path: string): string => (path.startsWith('/') ? path : `${folder}/${path}`);

async function existing(paths: readonly string[], folder: string): Promise<string[]> {
  const found = await Promise.all(paths.map((path) => isThere(inFolder(folder, path))));
  return paths.filter((_, at) => found[at]);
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
type Step = '*' | ((character: string) => boolean);

/** null for sets that name classes of characters. */
function stepsOf({ text, live }: ShellWord): Step[] | null {
  const steps: Step[] = [];
  const lastEnd = text.lastIndexOf(']');
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!;
    const [whole, not, members] =
      (live[at] === '[' && at < lastEnd && /^\[([!^]?)(\]?[^\]]*)\]/.exec(text.slice(at))) || [];
    if (whole !== undefined) {
      if (/\[[:.=]/.test(whole)) return null;
      steps.push((tried) => isMember(tried, members!) !== Boolean(not));
      at += whole.length - 1;
    } else if (live[at] === '*') steps.push('*');
    else steps.push(live[at] === '?' ? () => true : (tried) => tried === character);
  }
  return steps;
}

function isMember(character: string, members: string): boolean {
  for (const [part] of members.matchAll(/.-.|./gs)) {
    if (part.length === 1 ? part === character : part[0]! <= character && character <= part[2]!) return true;
  }
  return false;
}

/** Goes back to the last "*" alone, so that no pattern takes long. */
function fits(steps: readonly Step[], name: string): boolean {
  let [at, step, star, retry] = [0, 0, -1, 0];
  while (at < name.length) {
    const current = steps[step];
    if (current === '*') {
      star = step++;
      retry = at;
    } else if (current?.(name[at]!)) {
      at++;
      step++;
    } else if (star >= 0) {
      step = star + 1;
      at = ++retry;
    } else return false;
  }
  return steps.slice(step).every((rest) => rest === '*');
}
