import { isAssignment, type ShellWord } from './steps';

export type Environment = Readonly<Record<string, string | undefined>>;

/** Of what is put in for a variable: no path is longer. */
const MAX_VALUE = 300;
const MAX_ALTERNATIVES = 100;
const MAX_SETS = 10;

const VARIABLE = /\$(?:([a-z_]\w*)|\{([a-z_]\w*)\})/gi;
/** Those of cmd, and at the beginning of a word those of PowerShell. */
const CMD_VARIABLE = /%([\w()]+)%/g;
const POWERSHELL_VARIABLE = /^\$(?:env:(\w+)|\{env:([\w()]+)\}|(HOME)\b)/i;

/** Whether it can only be known when the line runs what a word says. */
export function isOpen({ text, live }: ShellWord, platform: string): boolean {
  if (platform === 'win32') return /%[~a-z]|^\$env:\w+[\\/]/i.test(text);
  return (
    /[$`]/.test(live) && [...text.matchAll(/\$(?=[\w{(@*?!#-]|$)|`/g)].some(({ index }) => /[$`]/.test(live[index]!))
  );
}

/** What the variables of a line hold, as far as that is certain. */
export class Values {
  private readonly own = new Map<string, string>();
  /** How often the line names a variable otherwise than to use it: each time it may get another value. */
  private readonly mentions = new Map<string, number>();

  constructor(
    line: string,
    private readonly platform: string,
    private readonly env: Environment,
    private readonly outer?: Values,
  ) {
    // What cmd sets counts from the next line on.
    const names = platform === 'win32' ? /()\$env:(\w+)\s*=/gi : /(\$\{?)?\b([a-z_]\w*)/gi;
    for (const [, use, name] of line.matchAll(names))
      if (!use) this.mentions.set(name!, (this.mentions.get(name!) ?? 0) + 1);
  }

  private isMentioned(name: string): boolean {
    return this.mentions.has(name) || (this.outer?.isMentioned(name) ?? false);
  }

  private readonly lookUp = (name: string): string | undefined => {
    // The shell keeps these itself.
    if (name === 'PWD') return '.';
    return this.own.get(name) ?? (/^(?:OLDPWD|_)$/.test(name) || this.isMentioned(name) ? undefined : this.env[name]);
  };

  /** Learns from a command that does nothing else than to set variables, and certainly runs. */
  learn(words: readonly ShellWord[]): void {
    const set = words[0]?.text === 'export' ? words.slice(1) : words;
    if (!set.every(isAssignment)) return;
    for (const word of set) {
      const [, name = '', value = ''] = /^(\w+)=(.*)$/s.exec(word.text) ?? [];
      if (this.mentions.get(name) === 1 && !isOpen(word, this.platform)) this.own.set(name, value);
    }
  }

  /** Variables whose value is certain are put in, others stay as written. */
  fill(word: ShellWord): ShellWord {
    if (this.platform === 'win32') return this.fillOnWindows(word);
    return /\$/.test(word.live) ? replaced(word, VARIABLE, ([, bare, braced]) => this.lookUp(bare ?? braced!)) : word;
  }

  private fillOnWindows(word: ShellWord): ShellWord {
    const plain = replaced(word, CMD_VARIABLE, ([, name]) => this.onWindows(name!));
    const [written, bare, braced] = POWERSHELL_VARIABLE.exec(plain.text) ?? [];
    const name = bare ?? braced ?? 'USERPROFILE';
    const value = written && !this.isMentioned(name) ? this.onWindows(name) : undefined;
    return value ? put(plain, [{ at: 0, length: written!.length, value }]) : plain;
  }

  /** There, letter case doesn't matter. */
  private onWindows(name: string): string | undefined {
    return Object.entries(this.env).find(([own]) => own.toUpperCase() === name.toUpperCase())?.[1];
  }
}

export interface Value {
  at: number;
  length: number;
  value: string;
}

function replaced(
  word: ShellWord,
  pattern: RegExp,
  lookUp: (found: RegExpMatchArray) => string | undefined,
): ShellWord {
  const values = [...word.text.matchAll(pattern)].flatMap((found): Value[] => {
    const value = found[0].startsWith('$') && word.live[found.index] !== '$' ? undefined : lookUp(found);
    return value === undefined || value.length > MAX_VALUE
      ? []
      : [{ at: found.index!, length: found[0].length, value }];
  });
  return put(word, values);
}

/** Puts values in the place of parts of a word. Outside quotes, what has blanks would become several words, or none at all. */
export function put(word: ShellWord, values: readonly Value[]): ShellWord {
  let [text, live, from] = ['', '', 0];
  for (const { at, length, value } of values) {
    if (word.live[at] === '$' && word.live[at + 1] !== ' ' && !/^\S+$/.test(value)) continue;
    text += word.text.slice(from, at) + value;
    live += word.live.slice(from, at) + ' '.repeat(value.length);
    from = at + length;
  }
  return from === 0 ? word : { text: text + word.text.slice(from), live: live + word.live.slice(from) };
}

/** "{a,b}.txt" is "a.txt" and "b.txt", "{1..3}" is three words. Too many stay as they are. */
export function alternativesOf(word: ShellWord): ShellWord[] {
  if (word.live.split('{').length > MAX_SETS + 1) return [word];
  const done: ShellWord[] = [];
  const waiting = [word];
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const set = setIn(next);
    if (!set) done.push(next);
    else waiting.push(...set.reverse());
    if (done.length + waiting.length > MAX_ALTERNATIVES) return [word];
  }
  return done;
}

/** What the first set of braces in a word stands for. */
function setIn({ text, live }: ShellWord): ShellWord[] | null {
  // The innermost comes first.
  for (const { index, 0: whole } of live.matchAll(/\{[^{}]*\}/g)) {
    const [, first, last] = /^\{(\d{1,4})\.\.(\d{1,4})\}$/.exec(whole) ?? [];
    const end = index + whole.length;
    const withPart = (part: string, partLive: string): ShellWord => ({
      text: text.slice(0, index) + part + text.slice(end),
      live: live.slice(0, index) + partLive + live.slice(end),
    });
    if (first && last && Math.abs(+last - +first) <= MAX_ALTERNATIVES)
      return Array.from(
        { length: Math.abs(+last - +first) + 1 },
        (_, at) => `${+first + (+last > +first ? at : -at)}`,
      ).map((number) => withPart(number, number));
    if (!whole.includes(',')) continue;
    let at = index + 1;
    return whole
      .slice(1, -1)
      .split(',')
      .map((part) => {
        const found = withPart(text.slice(at, at + part.length), part);
        at += part.length + 1;
        return found;
      });
  }
  return null;
}
