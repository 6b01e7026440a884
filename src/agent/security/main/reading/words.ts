import type { ShellWord } from '../commands/steps';

/** What a word means where it stands. */
export interface Place {
  homeDir: string;
  /** Absolute, as the shell calls it. */
  folder: string;
}

/** A variable or a substitution; a "$" before anything else is only that. */
const INSERT = /\$(?:(HOME|PWD)(?!\w)|[\w{(@*#?$!'"-])/y;

/** Puts in "~", $HOME and $PWD. null for what only the shell can tell. */
export function withoutVariables(word: ShellWord, { homeDir, folder }: Place): ShellWord | null {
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
    INSERT.lastIndex = at;
    const insert = live[at] === '$' ? INSERT.exec(text) : null;
    const name = insert?.[1];
    if (live[at] === '`' || (insert && !name)) return null;
    if (name) add(name === 'HOME' ? homeDir : folder);
    else add(text[at]!, live[at]);
    at += insert?.[0].length ?? 1;
  }
  return settled;
}
