import { isRecord, type JsonRecord, parseJson } from '../../../base/data/shared/objects';
import { ALLOWED_MCP_COMMANDS, normalizeCommandBase } from './start-gate';

/**
 * Arguments as they are typed: apart by blanks, those with blanks in quotes, which may be Chinese ones. A quote that stays
 * open is a character.
 */
export function readArguments(text: string): string[] {
  const words = text.match(/(?:"[^"]*"|'[^']*'|“[^”]*”|\S)+/g) ?? [];
  return words.map((word) => word.replace(/"([^"]*)"|'([^']*)'|“([^”]*)”/g, '$1$2$3'));
}

/** `readArguments` reads them again as they were. */
export const writeArguments = (args: readonly string[]): string => args.map(written).join(' ');

function written(argument: string): string {
  if (/^[^\s"'“]+$/.test(argument)) return argument;
  if (!argument.includes('"')) return `"${argument}"`;
  return argument.includes("'")
    ? argument
        .split('"')
        .map((part) => `"${part}"`)
        .join(`'"'`)
    : `'${argument}'`;
}

interface CommandLine {
  /** Set for this program alone, as a shell understands it. */
  env: Record<string, string>;
  command: string;
  args: string[];
}

/** The line that a guide gives, with its arguments. The path of a program may have blanks of its own. */
export function readCommandLine(line: string): CommandLine {
  const [variables = ''] = /^(?:[a-z_]\w*=(?:"[^"]*"|'[^']*'|\S)*\s+)*/i.exec(line) ?? [];
  const env = readArguments(variables).map((variable) => /^(.*?)=(.*)$/s.exec(variable)!.slice(1));
  const rest = line.slice(variables.length);
  const ends = [...rest.matchAll(/(?=\s)|$/g)].map(({ index }) => index);
  const isProgram = (end: number): boolean => isLauncher(rest.slice(0, end).replace(/^["']|["']$/g, ''));
  const end = ends.find(isProgram) ?? /^[\w.]+(?=\s)/.exec(rest)?.[0].length ?? rest.length;
  const command = rest.slice(0, end).replace(/^(["'])(.*)\1$/, '$2');
  return { env: Object.fromEntries(env), command, args: readArguments(rest.slice(end)) };
}

interface WrittenServer {
  /** "" where only its settings are given. */
  name: string;
  entry: JsonRecord;
}

/** The servers in a piece of configuration, as guides give it, with or without its outer braces. */
export function readServers(text: string): WrittenServer[] {
  const [start] = text.trim();
  if (start !== '{' && start !== '"') return [];
  return serversWithin(parseJson(text) ?? parseJson(`{${text.trim().replace(/,$/, '')}}`));
}

/** null: there is none, or more than one. */
export function readServerEntry(text: string): JsonRecord | null {
  const [only, ...more] = readServers(text);
  return only && more.length === 0 ? only.entry : null;
}

function serversWithin(value: unknown, name = ''): WrittenServer[] {
  if (!isRecord(value)) return [];
  const isEntry = typeof value.command === 'string' || typeof value.url === 'string';
  return isEntry ? [{ name, entry: value }] : Object.entries(value).flatMap(([key, more]) => serversWithin(more, key));
}

const isLauncher = (program: string): boolean =>
  (ALLOWED_MCP_COMMANDS as readonly string[]).includes(normalizeCommandBase(program));
