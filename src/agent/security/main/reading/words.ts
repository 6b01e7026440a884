import { endOfInsert, type ShellWord } from '../../shared/shell-line';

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
