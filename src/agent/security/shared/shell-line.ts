/** One word of a command line. */
export interface ShellWord {
  /** As the program gets it, quotes and escapes undone; variables and wildcards as written. */
  text: string;
  /** As long as `text`, with a blank for each character that was quoted and so means nothing to the shell. */
  live: string;
  /** Set on the target of a redirection: ">", "2>>", "<" … */
  redirect?: string;
  /** Of a here-document that only is data, what stands in it. */
  document?: string;
}

export interface ShellCommand {
  words: ShellWord[];
  /** What stands behind it: "|", "&&", "||", ";", "&", a line break, a bracket, or "" at the end. */
  end: string;
  /** How many brackets are open around it. */
  depth: number;
}

export interface ShellLine {
  commands: ShellCommand[];
  /** False when a part of the line can mean more than its words say: substitutions, groups, an open quote … */
  understood: boolean;
  /** The line without the here-documents that only are data. Of a text beyond MAX_TEXT only the first part is parsed. */
  text: string;
}

/** Going through the words of more would hold up everything else. */
export const MAX_TEXT = 20_000; // characters

/** No file has a longer number; looking for one must not take long at each digit of a text. */
const REDIRECT = /(\d{0,9})(<<<|<<-|<<|<>|<&|<|>>|>\||>&|>)|&>>?/y;
const SEPARATOR = /&&|\|\||\|&|;;|[;&|\n()`]/y;
const CLEAR_SEPARATORS = new Set(['&&', '||', '|', ';', '&', '\n']);
/** What a "$" begins besides a plain variable, which is left as it stands. */
const SUBSTITUTION = /\$[({'"]/y;
const BRACES = /\{[^{}]*\}/g;
const SHELLS = /(?:^|[\\/])(?:(?:ba|z|da|k|a|fi|t?c)?sh|ssh|pwsh|powershell|cmd)(?:\.exe)?$/i;

/** Whether a program runs the commands that it is given as text. */
export const isShell = (program: string): boolean => SHELLS.test(program);

/** Whether a text that a shell gets is more than the name of a file. */
export const holdsCommands = (text: string): boolean => /[\s(]/.test(text);

/** Whether the shell puts the output of other commands into a word. */
export const hasSubstitution = ({ text, live }: ShellWord): boolean => /[$`]/.test(live) && /\$\(|`/.test(text);

/** Whether a word is the target of a redirection that writes a file: not in "2>&1", but in "2>&1x". */
export function isWritten({ redirect = '', text }: ShellWord): boolean {
  return redirect.includes('>') && !(redirect.endsWith('&') && /^(?:\d+|-)$/.test(text));
}

/** Takes a line apart as `sh` does, or roughly as Windows' `cmd` does. Every text gives an answer; see `understood`. */
export const parseShellLine = (line: string, platform = 'linux'): ShellLine =>
  new ShellLineParser(line, platform === 'win32').parse();

class ShellLineParser {
  private readonly commands: ShellCommand[] = [];
  private understood = true;
  private text = '';
  private at = 0;
  /** Where the part begins that `text` doesn't hold yet. */
  private kept = 0;
  private words: ShellWord[] = [];
  private word: ShellWord | null = null;
  private redirect = '';
  private depth = 0;
  /** Here-documents that begin behind this line. */
  private documents: { word: ShellWord; indented: boolean }[] = [];
  private lineStart = 0;

  constructor(
    private readonly line: string,
    private readonly windows: boolean,
  ) {}

  parse(): ShellLine {
    while (this.at < this.line.length && !this.isTooLong) this.step();
    if (this.isTooLong) this.understood = false;
    this.endCommand('');
    if (this.documents.length > 0) this.understood = false;
    return { commands: this.commands, understood: this.understood, text: this.text + this.line.slice(this.kept) };
  }

  private get isTooLong(): boolean {
    return this.text.length + this.at - this.kept > MAX_TEXT;
  }

  private step(): void {
    const character = this.line[this.at]!;
    if (character === ' ' || character === '\t') {
      this.endWord();
      this.at++;
    } else if (character === "'" || character === '"') this.parseQuoted(character);
    else if (character === '\\' && !this.windows) this.parseEscape();
    else if (character === '^' && this.windows) this.parseCaret();
    else if (character === '#' && !this.word && !this.windows) this.skipComment();
    else if (!this.parseRedirect() && !this.parseSeparator()) {
      if (this.match(SUBSTITUTION) && !this.windows) this.understood = false;
      this.add(character, character);
      this.at++;
    }
  }

  private match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at;
    return pattern.exec(this.line);
  }

  private add(text: string, live = ' '.repeat(text.length)): void {
    this.word ??= { text: '', live: '' };
    this.word.text += text;
    this.word.live += live;
  }

  private parseQuoted(quote: string): void {
    this.add('');
    for (this.at++; this.line[this.at] !== quote; this.at++) {
      if (this.at >= this.line.length || this.isTooLong) {
        this.understood = false;
        return;
      }
      const escapes = quote === '"' && !this.windows;
      if (escapes && /^\\[$`"\\\n]/.test(this.line.slice(this.at, this.at + 2))) {
        this.at++;
        if (this.line[this.at] !== '\n') this.add(this.line[this.at]!);
        continue;
      }
      const character = this.line[this.at]!;
      const expands = escapes && (character === '$' || character === '`');
      if (expands && /^(?:\$[({]|`)/.test(this.line.slice(this.at, this.at + 2))) this.understood = false;
      this.add(character, expands ? character : ' ');
    }
    this.at++;
  }

  private parseEscape(): void {
    const next = this.line[this.at + 1];
    if (next === undefined) this.understood = false;
    else if (next !== '\n') this.add(next);
    this.at += 2;
  }

  /** To cmd it takes the meaning from a sign, and means nothing before others. */
  private parseCaret(): void {
    const sign = /[&|<>^()"]/.exec(this.line[this.at + 1] ?? '')?.[0];
    if (sign && sign !== '"') this.add(sign);
    this.at += sign ? 2 : 1;
  }

  private skipComment(): void {
    const end = this.line.indexOf('\n', this.at);
    this.at = end < 0 ? this.line.length : end;
  }

  private parseRedirect(): boolean {
    const found = this.match(REDIRECT);
    // In "a2>b" the digit belongs to the word.
    if (!found || (found[1] && this.word)) return false;
    this.endWord();
    if (this.redirect) this.understood = false;
    this.redirect = found[0];
    this.at += found[0].length;
    return true;
  }

  private parseSeparator(): boolean {
    const found = this.match(SEPARATOR)?.[0];
    if (!found) return false;
    if (!CLEAR_SEPARATORS.has(found)) this.understood = false;
    this.endCommand(found);
    if (found === '(') this.depth++;
    if (found === ')') this.depth = Math.max(0, this.depth - 1);
    this.at += found.length;
    if (found === '\n') this.passDocuments();
    return true;
  }

  private endWord(): void {
    const { word, redirect } = this;
    if (!word) return;
    if (!this.windows && word.live.match(BRACES)?.some((set) => /,|\.\./.test(set))) this.understood = false;
    if (redirect) word.redirect = redirect;
    else if (this.windows && this.words.length === 0) this.partSwitches(word);
    if (/^\d*<<-?$/.test(redirect)) {
      this.documents.push({ word, indented: redirect.endsWith('-') });
    }
    this.words.push(word);
    this.word = null;
    this.redirect = '';
  }

  /** "rd/s/q" is "rd /s/q". */
  private partSwitches(word: ShellWord): void {
    const program = /^[a-z]+(?=(?:\/[a-z](?::[^/]*)?)+$)/i.exec(word.live)?.[0];
    if (!program) return;
    this.words.push({ text: program, live: program });
    for (const part of ['text', 'live'] as const) word[part] = word[part].slice(program.length);
  }

  private endCommand(end: string): void {
    this.endWord();
    if (this.redirect) this.understood = false;
    this.redirect = '';
    const last = this.commands.at(-1);
    if (this.words.length > 0) this.commands.push({ words: this.words, end, depth: this.depth });
    // What stands in brackets is piped on as a whole.
    else if (end === '|' && last?.end === ')') last.end = end;
    this.words = [];
  }

  /** What stands here up to a line that is nothing but `end`, or all that is left. */
  private documentTo(end: string, indented: boolean): string {
    for (let from = this.at; from < this.line.length; ) {
      const at = this.line.indexOf('\n', from);
      const to = at < 0 ? this.line.length : at;
      const text = this.line.slice(from, to);
      if ((indented ? text.replace(/^\t+/, '') : text) === end) return this.line.slice(this.at, to);
      from = to + 1;
    }
    return this.line.slice(this.at);
  }

  /** Leaves out the here-documents of the line that has just ended. What a shell gets to run is parsed on as commands. */
  private passDocuments(): void {
    const readers = this.commands.slice(this.lineStart).flatMap(({ words }) => words);
    const runs = readers.some(({ text }) => isShell(text));
    for (const { word, indented } of this.documents) {
      const document = this.documentTo(word.text, indented);
      const isLiteral = word.live !== word.text;
      if (runs || (!isLiteral && /\$\(|`/.test(document))) break;
      word.document = document;
      this.text += this.line.slice(this.kept, this.at);
      this.at = this.kept = Math.min(this.line.length, this.at + document.length + 1);
    }
    this.documents = [];
    this.lineStart = this.commands.length;
  }
}
