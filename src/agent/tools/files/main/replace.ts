import { readFileSync, statSync } from 'node:fs';
import type { Found } from '../../../../base/files/main/folder-entries';
import { decodeUserText, encodeUserText, holdsText } from '../../../../base/files/main/user-text';
import { PathGuard } from '../../../security/main/path-guard';
import { compilePattern, namesCr } from '../shared/patterns';
import { fileFilter } from './file-filter';
import { denialCheck, type SearchRoot, walkReadable } from './walk';

const MAX_BYTES = 10 * 1024 * 1024;
const MAX_PREVIEW = 20;
const MAX_SAMPLE = 50; // characters
const MAX_LINE = 80; // characters

export interface Replacement {
  /** An expression. */
  pattern: string;
  global: boolean;
  /** With "$1", "$&" and their like. */
  replace: string;
}

export interface ReplacedText {
  matches: number;
  /** The whole new file. */
  bytes: Uint8Array;
  /** Lines that change, and the first of them. */
  changed: number;
  changes: { line: number; old?: string; new?: string }[];
}

export interface FolderMatches {
  scanned: number;
  /** Files that are no UTF-8 text, or too large. */
  leftAlone: number;
  /** Files that hold logins, or that the user's rules keep from the agent. */
  withheld: string[];
  files: { path: string; file: string; matches: number; sample: string }[];
}

const expressionOf = ({ pattern, global }: Replacement): RegExp => compilePattern(pattern, global ? 'g' : '');

interface EditableText {
  /** Its lines end in LF, as in the patterns and replacements of models. */
  text: string;
  /** The bytes of the file with another text. */
  encode(text: string): Uint8Array;
}

/** null for what a replacement would destroy. One that is about CR itself, and files that mix breaks, are left as they are. */
function editableText(path: string, { pattern, replace }: Replacement): EditableText | null {
  if (statSync(path).size > MAX_BYTES) return null;
  const bytes = readFileSync(path);
  const decoded = holdsText(bytes) ? decodeUserText(bytes) : null;
  if (!decoded || decoded.strays.size > 0) return null;
  const { text } = decoded;
  const encode = (replaced: string): Uint8Array => encodeUserText({ ...decoded, text: replaced });
  const hasCr = text.includes('\r\n') && !/(?<!\r)\n/.test(text) && !namesCr(pattern) && !replace.includes('\r');
  if (!hasCr) return { text, encode };
  return { text: text.replaceAll('\r\n', '\n'), encode: (replaced) => encode(replaced.replaceAll('\n', '\r\n')) };
}

function findMatches(expression: RegExp, text: string): { matches: number; sample: string } {
  const found = { matches: 0, sample: '' };
  const all = expression.global ? text.matchAll(expression) : [text.match(expression)];
  for (const match of all) if (match && found.matches++ === 0) found.sample = match[0].slice(0, MAX_SAMPLE);
  return found;
}

/** A job: what a file would hold after a replacement. null for a file that has to be left alone. */
export function replaceText({ path, ...request }: Replacement & { path: string }): ReplacedText | null {
  const editable = editableText(path, request);
  if (!editable) return null;
  const { text, encode } = editable;
  const expression = expressionOf(request);
  const { matches } = findMatches(expression, text);
  const replaced = matches > 0 ? text.replace(expression, request.replace) : text;
  const changes = changedLines(text, replaced);
  return {
    matches,
    bytes: encode(replaced),
    changed: changes.length,
    changes: changes.slice(0, MAX_PREVIEW),
  };
}

function changedLines(before: string, after: string): ReplacedText['changes'] {
  if (before === after) return [];
  const [old, now] = [before.split('\n'), after.split('\n')];
  const shown = (line: string | undefined): string | undefined => line?.trim().slice(0, MAX_LINE);
  return Array.from({ length: Math.max(old.length, now.length) }, (_, i) => i)
    .filter((i) => old[i] !== now[i])
    .map((i) => ({ line: i + 1, old: shown(old[i]), new: shown(now[i]) }));
}

/** A job: where a replacement in a whole folder finds something. */
export function findInFolder({
  root,
  filePattern,
  ...request
}: Replacement & { root: SearchRoot; filePattern: string }): FolderMatches {
  const found: FolderMatches = { scanned: 0, leftAlone: 0, withheld: [], files: [] };
  const [expression, isDenied] = [expressionOf(request), denialCheck(root, ['read', 'write'])];
  const filter = fileFilter(root, filePattern, { matchesCase: true });
  const guard = new PathGuard(root.guard);
  const passesOver = ({ name }: Found['entry']): boolean =>
    (name.startsWith('.') || name === 'node_modules') && !filter.names(name);
  for (const { path, below, entry } of walkReadable(root.folder, { guard, passesOver })) {
    if (!entry.isFile() || !filter.fits(below)) continue;
    if (!guard.check(path, 'write').allowed) continue;
    if (isDenied(path)) {
      found.withheld.push(root.prefix + below);
      continue;
    }
    found.scanned++;
    const editable = editableText(path, request);
    if (!editable) found.leftAlone++;
    const matches = editable && findMatches(expression, editable.text);
    if (matches?.matches) found.files.push({ path, file: root.prefix + below, ...matches });
  }
  return found;
}
