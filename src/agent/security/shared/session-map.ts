/** The tokens of one task, such as "[[SEC:0007]]", and what they stand for. Lives in memory only. */
export interface SessionMap {
  /** The last number given. */
  seq: number;
  /** Token to plain text. */
  readonly pairs: Map<string, string>;
  /** Plain text to token. */
  readonly reverse: Map<string, string>;
}

/** Stands for what a rule keeps from the model altogether. It never turns back into plain text. */
export const DENIED_PLACEHOLDER = '[该内容命中安全规则，已拒绝传输给模型]';
/** Stands for a text that could not be searched for secrets. */
export const FAILED_PLACEHOLDER = '[敏感保护出错，这段内容没有发送]';

/** Tokens as models write them: with other brackets, blanks between their parts, or escaped for an address or Markdown. */
export const TOKEN_RE =
  /(?:[[［]\s*[[［]|%5[bB]%5[bB]|(?:\\{1,2}\[){2})\s*SEC\s*(?:[:：]|%3[aA])\s*([\da-fA-F]+)\s*(?:[\]］]\s*[\]］]|%5[dD]%5[dD]|(?:\\{1,2}\]){2})/g;

/** Where plain text may come back: in files, and before the user's eyes. */
export const UNMASK_SURFACES = ['file-write', 'assistant-text'] as const;

/** `seq`: the last number that is taken already, for instance in the messages of a task that goes on. */
export function newSessionMap(seq = 0): SessionMap {
  return { seq, pairs: new Map(), reverse: new Map() };
}

/** The token of a plain text: the one that it got before, or the next. */
export function nextToken(map: SessionMap, plaintext: string): string {
  const known = map.reverse.get(plaintext);
  if (known) return known;
  const token = `[[SEC:${String(++map.seq).padStart(4, '0')}]]`;
  map.pairs.set(token, plaintext);
  map.reverse.set(plaintext, token);
  return token;
}

const canonical = (digits: string): string => `[[SEC:${digits.toLowerCase()}]]`;

/** Puts plain text in the place of the tokens that the map knows, on the surfaces that allow it. */
export function unmask(text: string, map: SessionMap | null | undefined, surface: string): string {
  if (!map?.pairs.size || !UNMASK_SURFACES.includes(surface as 'file-write')) return text;
  return text.replace(TOKEN_RE, (found, digits: string) => {
    const plain = map.pairs.get(canonical(digits)) ?? map.pairs.get(found);
    if (plain === undefined) return found;
    return found.startsWith('%') ? encodeURIComponent(plain) : plain;
  });
}

/** The tokens in a text, in their usual form. */
export const tokensIn = (text: string): string[] =>
  [...text.matchAll(TOKEN_RE)].map(([, digits]) => canonical(digits!));

/** The highest number of a token in a text; 0 without one. */
export function lastTokenNumber(text: string): number {
  const numbers = tokensIn(text).map((token) => Number.parseInt(token.slice('[[SEC:'.length), 10) || 0);
  return numbers.reduce((highest, number) => Math.max(highest, number), 0);
}

/** For what outlives the task: there a token means nothing. */
export const hideTokens = (text: string): string => text.replace(TOKEN_RE, '（已隐去）');
