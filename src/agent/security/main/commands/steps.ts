/** One word of a command line. */
export interface ShellWord {
  /** As the program gets it, quotes and escapes undone; variables and wildcards as written. */
  text: string;
  /** As long as `text`, with a blank for each character that was quoted and so means nothing to the shell. */
  live: string;
  /** Commands that the shell runs to make the word. */
  inserts?: readonly Insert[];
  /** Only some shells understand it so. */
  isDialect?: true;
  /** It is nothing but what commands put out. */
  output?: Output;
}

export interface Output {
  /** null for what can't be told beforehand. */
  text: string | null;
  /** Programs of this computer have made it up, which people know. */
  isKnown: boolean;
}

/** Commands in a word: `$(…)`, or `<(…)`, whose place a file takes. */
export interface Insert {
  /** Where it stands in the text; -1 for somewhere within a larger expression. */
  at: number;
  length: number;
  steps: Step;
  isFile: boolean;
}

/** A target as a word, or what a here-document holds. */
export interface Redirect extends ShellWord {
  /** ">", "2>>", "<", "<<" … */
  sign: string;
}

export interface Command {
  type: 'command';
  words: readonly ShellWord[];
  redirects: readonly Redirect[];
}

/** What a shell does, whatever its language is. */
export type Step =
  | Command
  /** `joints`: what stands behind each step: "|", "&&", "||", ";", "&", or "" at the end. */
  | { type: 'list'; steps: readonly Step[]; joints: readonly string[] }
  /** Brackets, loops, branches and functions. */
  | { type: 'block'; steps: Step; redirects: readonly Redirect[]; isOwnShell: boolean; defines?: string };

export interface Parsed {
  steps: Step;
  /** False where the shell would find a fault. */
  isWhole: boolean;
}

export const plainWord = (text: string): ShellWord => ({ text, live: text });
export const quotedWord = (text: string): ShellWord => ({ text, live: ' '.repeat(text.length) });

export const isAssignment = ({ live }: ShellWord): boolean => /^[a-z_]\w*=/i.test(live);

/** Whether the target is a file that is written: not in "2>&1", but in "2>&1x". */
export const isWritten = ({ sign, text }: Redirect): boolean =>
  sign.includes('>') && !(sign.endsWith('&') && /^(?:\d+|-)$/.test(text));
