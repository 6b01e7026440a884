/*
 * Turns a line of shell text into the tree of `Step`s by walking the syntax tree that `unbash`
 * makes of it. `Reader` maps statements and commands to lists, blocks and commands, and
 * `WordBuilder` puts each word together. The two call each other: a command substitution within a
 * word goes back to the same `Reader`, so its steps hang on the word as an insert, and a fault in
 * it counts for the whole line.
 */
import {
  type Assignment,
  type CommandArgument,
  type CommandNode,
  type CompoundList,
  forEachChild,
  type ParsedScript,
  type PipelineNode,
  parse,
  type Redirection,
  type Statement,
  type SyntaxNode,
  type Word,
  type WordPart,
} from 'unbash';
import { type Insert, type Parsed, plainWord, quotedWord, type Redirect, type ShellWord, type Step } from './steps';

/** Takes a line apart as bash does. Throws where it is nested too deeply. */
export function parseSh(line: string): Parsed {
  const reader = new Reader();
  const steps = reader.script(parse(line));
  // `isWhole` has to be read after `script` has run, since faults are only met on the way.
  return { steps, isWhole: reader.isWhole };
}

/**
 * `isOwnShell` is set for subshells and coprocesses, whose change of folder or variables doesn't
 * reach the shell around them.
 */
const block = (steps: Step, isOwnShell = false): Step => ({ type: 'block', steps, redirects: [], isOwnShell });
const list = (steps: Step[], joints = steps.map(() => ';')): Step => ({ type: 'list', steps, joints });

class Reader {
  isWhole = true;

  script({ commands, errors }: ParsedScript): Step {
    // A fault doesn't end the reading: what could still be parsed becomes steps.
    if (errors?.length) this.isWhole = false;
    return this.statements(commands);
  }

  private statements(statements: readonly Statement[]): Step {
    return list(
      statements.map(({ command }) => this.step(command)),
      statements.map(({ background }) => (background ? '&' : ';')),
    );
  }

  /**
   * A field with an arrow function, as it is handed to `map` without its `this`; the same goes for
   * `word`.
   */
  private readonly body = ({ commands }: CompoundList): Step => this.statements(commands);

  private step(node: PipelineNode | Statement['command'] | CompoundList): Step {
    switch (node.type) {
      case 'AndOr':
        // There is one operator less than commands, so "" fills up the joints: `a && b || c` has
        // "&&", "||" and "".
        return list(
          node.commands.map((command) => this.step(command)),
          [...node.operators, ''],
        );
      case 'Pipeline': {
        const steps = list(
          node.commands.map((command) => this.step(command)),
          [...node.operators, ''],
        );
        return node.prefixes.length > 0 ? block(steps) : steps;
      }
      case 'CompoundList':
        return this.body(node);
      default:
        return this.command(node);
    }
  }

  private command(node: CommandNode): Step {
    switch (node.type) {
      case 'Command':
        // `A=1 ls x` gives the words `A=1`, `ls` and `x`; with assignments alone there is no name.
        return {
          type: 'command',
          words: [
            ...node.prefix.flatMap((word) => (word.type === 'Assignment' ? [this.assignment(word)] : [])),
            ...(node.name ? [this.word(node.name)] : []),
            ...node.args.map((word) => this.argument(word)),
          ],
          redirects: node.redirects.flatMap((redirect) => this.redirect(redirect)),
        };
      case 'Redirected': {
        const step = this.command(node.command);
        const redirects = node.redirects.flatMap((redirect) => this.redirect(redirect));
        // The order of the spread matters: `(a) > b` keeps the `isOwnShell` of the subshell, while
        // `redirects` comes last to replace the empty list that `block` made. A plain command is
        // wrapped instead.
        return { type: 'block', isOwnShell: false, ...(step.type === 'block' ? step : { steps: step }), redirects };
      }
      case 'Subshell':
        return block(this.body(node.body), true);
      case 'BraceGroup':
        return block(this.body(node.body));
      case 'If': {
        // Which branch runs isn't known here, so conditions and branches all stand in one list:
        // `if a; then b; else c; fi` gives a, b and c.
        const branches = [node.clause, node.then, ...node.elif.flatMap(({ clause, then }) => [clause, then])];
        return block(list([...branches, ...(node.else ? [node.else] : [])].map(this.body)));
      }
      case 'While':
        return block(list([node.clause, node.body].map(this.body)));
      case 'For':
      case 'Select':
        return block(
          list([this.words('for', [node.name, ...(node.wordlist ?? [])].map(this.word)), this.body(node.body)]),
        );
      case 'Case':
        // Of the patterns only the commands within them are kept, not their text.
        return block(
          list([
            this.words(
              'case',
              [this.word(node.word)],
              node.items.flatMap(({ pattern }) => pattern).flatMap((word) => insertsIn(word, this)),
            ),
            ...node.items.map(({ body }) => this.body(body)),
          ]),
        );
      case 'Function':
        return {
          type: 'block',
          steps: this.step(node.body),
          redirects: [],
          isOwnShell: false,
          defines: node.name.value,
        };
      case 'Coproc':
        return block(this.step(node.body), true);
      case 'TestCommand':
        return this.words('[[', wordsIn(node.expression).map(this.word));
      case 'ArithmeticCommand':
        // The body counts as quoted, so that a `>` or `*` in it means nothing to the shell.
        return this.words('((', [quotedWord(node.body.trim())], insertsIn(node, this));
      case 'ArithmeticFor':
        return block(list([this.words('for', [], insertsIn(node, this)), this.body(node.body)]));
    }
  }

  /** What a word of the shell itself is given. */
  private words(name: string, words: readonly ShellWord[], inserts: Insert[] = []): Step {
    const first: ShellWord = { ...plainWord(name), isDialect: true, ...(inserts.length > 0 && { inserts }) };
    return { type: 'command', words: [first, ...words], redirects: [] };
  }

  private argument(word: CommandArgument): ShellWord {
    return word.type === 'Assignment' ? this.assignment(word) : this.word(word);
  }

  private assignment(node: Assignment): ShellWord {
    const { text, value } = node;
    // The name reaches up to the value, so `A="x y"` is cut to `A=`. It stays live, which
    // `isAssignment` relies on, while the quoted value becomes three blanks. An array has no
    // single word as its value and is taken as a whole.
    const name = value.type === 'Word' ? text.slice(0, value.pos - node.pos) : text;
    const inserts = value.type === 'Word' ? [] : insertsIn(node, this);
    const word = new WordBuilder(this, inserts).plain(name);
    return (value.type === 'Word' ? word.whole(value) : word).word();
  }

  private readonly word = (word: Word): ShellWord => new WordBuilder(this).whole(word).word();

  private redirect(node: Redirection): Redirect[] {
    const { descriptor } = node;
    const sign = `${descriptor?.type === 'FileDescriptor' ? descriptor.value : ''}${node.operator}`;
    if (node.type !== 'HereDoc') return node.target ? [{ ...this.word(node.target), sign }] : this.fault();
    if (!node.delimiter) return this.fault();
    const document = new WordBuilder(this);
    // Parts are read as if in double quotes: the text is blank in `live`, but a `$` that expands
    // stays visible. Without parts, the whole document is mere text.
    if (node.body.parts) for (const part of node.body.parts) document.part(part, true);
    else document.quoted(node.body.text);
    return [{ ...document.word(), sign }];
  }

  /**
   * The empty list lets `flatMap` drop the redirect and go on with the rest.
   */
  private fault(): [] {
    this.isWhole = false;
    return [];
  }
}

function wordsIn(node: SyntaxNode): Word[] {
  const words: Word[] = [];
  // A word that was found isn't searched further; `WordBuilder` reads the commands in it.
  forEachChild(node, (child) => words.push(...(child.type === 'Word' ? [child] : wordsIn(child))));
  return words;
}

/** Commands that stand somewhere within an expression. */
function insertsIn(node: SyntaxNode, reader: Reader): Insert[] {
  const inserts: Insert[] = [];
  forEachChild(node, (child) => {
    // The search stops at a script, because `reader.script` finds what is nested in it; going
    // deeper here would list those commands twice.
    if (child.type !== 'Script') inserts.push(...insertsIn(child, reader));
    else inserts.push({ at: -1, length: 0, steps: reader.script(child), isFile: false });
  });
  return inserts;
}

class WordBuilder {
  private text = '';
  private live = '';
  private isDialect = false;

  constructor(
    private readonly reader: Reader,
    private readonly inserts: Insert[] = [],
  ) {}

  word(): ShellWord {
    const { text, live, inserts, isDialect } = this;
    return { text, live, ...(inserts.length > 0 && { inserts }), ...(isDialect && { isDialect }) };
  }

  whole({ parts, text }: Word): this {
    if (parts) for (const part of parts) this.part(part, false);
    else this.plain(text);
    return this;
  }

  quoted(text: string): this {
    return this.add(text, ' '.repeat(text.length));
  }

  /** A backslash takes the meaning from what stands behind it. */
  plain(text: string): this {
    // `a\*b` gives the text `a*b` and `a b` as `live`. A backslash at the very end stays as it is,
    // and one before a line break vanishes together with the break.
    for (const [piece] of text.matchAll(/\\.|[^\\]+|\\$/gs)) {
      if (!piece.startsWith('\\') || piece.length === 1) this.add(piece, piece);
      else if (piece !== '\\\n') this.quoted(piece.slice(1));
    }
    return this;
  }

  /**
   * Both strings must grow by the same length, as `isOpen`, `put` and `alternativesOf` use
   * positions of the one in the other.
   */
  private add(text: string, live: string): this {
    this.text += text;
    this.live += live;
    return this;
  }

  /** Only its first sign tells the shell something, and the second whether it stands in quotes. */
  private sign(text: string, isQuoted: boolean): this {
    // Unquoted `$(ls)` is `$____` in `live`, and in quotes `$` with four blanks. `put` looks at
    // that second character to decide whether a value with blanks may be put in. The text must not
    // be empty.
    return this.add(text, text[0]! + (isQuoted ? ' ' : '_').repeat(text.length - 1));
  }

  part(part: WordPart, isQuoted: boolean): void {
    switch (part.type) {
      case 'Literal':
        // Outside quotes the source text is needed, since `plain` has to see the backslash to tell
        // `\*` from `*`.
        if (isQuoted) this.quoted(part.value);
        else this.plain(part.text);
        break;
      case 'SingleQuoted':
        this.quoted(part.value);
        break;
      case 'AnsiCQuoted':
        this.isDialect = true;
        this.quoted(part.value);
        break;
      case 'LocaleString':
      case 'DoubleQuoted':
        this.isDialect ||= part.type === 'LocaleString';
        for (const inner of part.parts) this.part(inner, true);
        break;
      case 'CommandExpansion':
      case 'ProcessSubstitution': {
        const { script, text } = part;
        const isFile = part.type === 'ProcessSubstitution';
        // The place must be taken before `sign` adds the text: in `a$(ls)` the insert stands at 1
        // with length 5. Without a script the text is still added, only no insert.
        if (script)
          this.inserts.push({ at: this.text.length, length: text.length, steps: this.reader.script(script), isFile });
        this.sign(text, isQuoted);
        break;
      }
      case 'ArithmeticExpansion':
        this.isDialect = true;
        // Their place is -1, because the expression they stood in is replaced by the single digit.
        this.inserts.push(...insertsIn(part, this.reader));
        // Whatever it is, it is a number.
        this.quoted('0');
        break;
      case 'SimpleExpansion':
      case 'ParameterExpansion':
        // The expansion stays in the text as written, so that `Values` can fill it in later;
        // commands inside it, as in `${x:-$(ls)}`, are listed besides.
        this.inserts.push(...insertsIn(part, this.reader));
        this.sign(part.text, isQuoted);
        break;
      case 'BraceExpansion':
        this.isDialect = true;
        if (!part.parts) this.plain(part.text);
        else {
          // The braces stay live for `alternativesOf`, which splits at live commas only:
          // `{a,"b,c"}` gives `a` and `b,c`, as the quoted comma is a blank in `live`.
          this.add('{', '{');
          for (const inner of part.parts) this.part(inner, false);
          this.add('}', '}');
        }
        break;
      case 'ExtendedGlob':
      case 'Glob':
        // A mark set by an earlier part of the word is kept. Quotes within the pattern stay in the
        // text, as `plain` undoes backslashes alone.
        this.isDialect ||= part.type === 'ExtendedGlob' || /['"\\{$`]/.test(part.text);
        this.plain(part.text);
    }
  }
}
