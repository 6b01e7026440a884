import { parseCmd } from './cmd-steps';
import { parseSh } from './sh-steps';
import type { Parsed } from './steps';

/** Going through the words of more would hold up everything else. Texts that only are data don't count. */
const MAX_TEXT = 20_000; // characters
const MAX_RAW_TEXT = 200_000;
/** Each level of substitutions makes a parser take the text again. */
const MAX_LEVELS = 30;
const MAX_INSERTS = 400;
/** Roughly counted, without what stands in quotes. */
const MAX_WORDS = 1500;
const QUOTED = /'[^']*'|"(?:[^"\\]|\\.)*"/gs;

/** What a shell makes of a text; null for one that would take too long, or is nested too deeply. */
export function parsedLine(text: string, platform: string, isPowerShell = false): Parsed | null {
  if (!mayBeParsed(text)) return null;
  try {
    return platform === 'win32' ? parseCmd(text, isPowerShell) : parseSh(text);
  } catch (error) {
    // The stack has an end.
    if (error instanceof RangeError) return null;
    throw error;
  }
}

function mayBeParsed(text: string): boolean {
  if (text.length > MAX_RAW_TEXT) return false;
  const own = withoutDocuments(text);
  if (own.length > MAX_TEXT) return false;
  if (own.replace(QUOTED, '').split(/[\s;&|]+/).length > MAX_WORDS) return false;
  const live = own.replace(QUOTED, (text) => (text.startsWith("'") ? '' : text));
  const levels = { ')': 0, '}': 0 };
  let inserts = 0;
  for (const [sign] of live.matchAll(/[`)}]|[$<>]\(|\$\{/g)) {
    if (sign === ')' || sign === '}') levels[sign] = Math.max(0, levels[sign] - 1);
    else if (++inserts > MAX_INSERTS) return false;
    else if (sign !== '`' && ++levels[sign === '${' ? '}' : ')'] > MAX_LEVELS) return false;
  }
  return true;
}

/** Without the here-documents in which the shell puts nothing. */
function withoutDocuments(text: string): string {
  if (!text.includes('<<')) return text;
  const kept: string[] = [];
  let end: string | undefined;
  let isLiteral = false;
  for (const line of text.split('\n')) {
    if (end === undefined) {
      kept.push(line);
      const [, quote, name] = /(?<!<)<<-?\s*(['"\\]?)([\w.-]+)/.exec(line) ?? [];
      [end, isLiteral] = [name, quote !== ''];
    } else if (line.replace(/^\t+/, '') === end) end = undefined;
    else if (!isLiteral && /\$\(|`/.test(line)) kept.push(line);
  }
  return kept.join('\n');
}
