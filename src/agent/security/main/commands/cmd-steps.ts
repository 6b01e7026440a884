/*
 * Reads a Windows command line from left to right into a tree of steps: commands with their words
 * and redirects, and blocks for brackets. A joint such as `&&` ends the command collected so far;
 * all else builds up the open word or notes a redirect sign. The methods share the position, the
 * open word and the pending sign, so a reader serves for one line. `isWhole` turns false, and
 * stays so, once something is incomplete, such as a quote without its end.
 */
import type { Parsed, Redirect, ShellWord, Step } from './steps';

/**
 * Longer signs stand first, so that `2>&1` gives the sign `2>&` and the target `1`; otherwise the
 * `&` would count as a joint.
 */
const REDIRECT = /(\d?)(<<|<&|<|>>|>&|>)/y;
const JOINT = /&&|\|\||[;&|\n()]/y;

/** Takes a line apart roughly as `cmd` does. `isPowerShell`: so that texts can stand in single quotes, too. */
export const parseCmd = (line: string, isPowerShell = false): Parsed => new CmdReader(line, isPowerShell).parse();

class CmdReader {
  private isWhole = true;
  private at = 0;
  private words: ShellWord[] = [];
  private redirects: Redirect[] = [];
  private word: ShellWord | null = null;
  private sign = '';

  constructor(
    private readonly line: string,
    private readonly isPowerShell: boolean,
  ) {}

  parse(): Parsed {
    const steps: Step[] = [];
    // A bracket too many ends nothing.
    while (this.at < this.line.length) steps.push(this.list());
    return { steps: { type: 'list', steps, joints: steps.map(() => '&') }, isWhole: this.isWhole };
  }

  /** Up to the bracket that ends it. */
  private list(): Step {
    const steps: Step[] = [];
    const joints: string[] = [];
    while (this.at < this.line.length) {
      const joint = this.match(JOINT)?.[0];
      if (!joint) {
        this.step();
        continue;
      }
      const command = this.endCommand();
      const isBehindBrackets = steps.at(-1)?.type === 'block' && !joints[steps.length - 1];
      // `a & & b` lacks a command between its joints. In `(a) & b` nothing is missing: the block
      // is the step before the `&`.
      if (command.length === 0 && /[&|]/.test(joint) && !isBehindBrackets) this.isWhole = false;
      steps.push(...command);
      this.at += joint.length;
      if (joint === ')') break;
      if (joint === '(') steps.push({ type: 'block', steps: this.list(), redirects: [], isOwnShell: false });
      else if (steps.length > 0) joints[steps.length - 1] = joint;
    }
    steps.push(...this.endCommand());
    return { type: 'list', steps, joints: steps.map((_, at) => joints[at] ?? '&') };
  }

  private match(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = this.at;
    return pattern.exec(this.line);
  }

  /**
   * `live` keeps the length of `text`, with blanks where characters have lost their meaning: `a"b
   * c"d` gives `ab cd` and `a   d`. An empty text opens a word, too, so `""` is an argument.
   */
  private add(text: string, live = ' '.repeat(text.length)): void {
    this.word ??= { text: '', live: '' };
    this.word.text += text;
    this.word.live += live;
  }

  private step(): void {
    const character = this.line[this.at]!;
    if (character === ' ' || character === '\t') {
      this.endWord();
      this.at++;
    } else if (character === '"' || (character === "'" && this.isPowerShell)) this.quoted(character);
    else if (character === '^') this.caret();
    else if (!this.redirect()) {
      this.add(character, character);
      this.at++;
    }
  }

  private quoted(quote: string): void {
    const end = this.line.indexOf(quote, this.at + 1);
    if (end < 0) this.isWhole = false;
    this.add(this.line.slice(this.at + 1, end < 0 ? undefined : end));
    this.at = end < 0 ? this.line.length : end + 1;
  }

  /** It takes the meaning from a sign, and means nothing before others. */
  private caret(): void {
    // `^&` adds a plain `&`, `^a` drops just the caret and leaves `a` to the next step, and `^"`
    // adds nothing and opens no quote.
    const sign = /[&|<>^()"]/.exec(this.line[this.at + 1] ?? '')?.[0];
    if (sign && sign !== '"') this.add(sign);
    this.at += sign ? 2 : 1;
  }

  private redirect(): boolean {
    const found = this.match(REDIRECT);
    // In "a2>b" the digit belongs to the word.
    if (!found || (found[1] && this.word)) return false;
    // In `>a>b` this stores `a` for the first sign. A sign still left afterwards got no target, as
    // in `> >b`.
    this.endWord();
    if (this.sign) this.isWhole = false;
    this.sign = found[0];
    this.at += found[0].length;
    return true;
  }

  private endWord(): void {
    const { word, sign } = this;
    // Without a word the sign stays, so `> a` finds its target behind the blank.
    if (!word) return;
    if (sign) this.redirects.push({ ...word, sign });
    else if (this.words.length === 0) this.words.push(...programAndSwitches(word));
    else this.words.push(word);
    this.word = null;
    this.sign = '';
  }

  private endCommand(): Step[] {
    this.endWord();
    if (this.sign) this.isWhole = false;
    const { words, redirects } = this;
    this.sign = '';
    [this.words, this.redirects] = [[], []];
    return words.length > 0 || redirects.length > 0 ? [{ type: 'command', words, redirects }] : [];
  }
}

/** "rd/s/q" is "rd /s/q". */
function programAndSwitches({ text, live }: ShellWord): ShellWord[] {
  // Tested on `live`, so a quoted slash splits nothing. `usr/bin` stays whole as well, since a
  // switch is a single letter, at most with a value behind a colon.
  const length = /^@?[a-z]+(?=(?:\/[a-z](?::[^/]*)?)+$)/i.exec(live)?.[0].length;
  if (!length) return [{ text, live }];
  return [
    { text: text.slice(0, length), live: live.slice(0, length) },
    { text: text.slice(length), live: live.slice(length) },
  ];
}
