import { statSync } from 'node:fs';
import type { Found } from '../../../../base/files/main/folder-entries';
import { PathGuard } from '../../../security/main/path-guard';
import type { NameFilter } from '../shared/name-filter';
import { linePattern } from '../shared/patterns';
import { fileFilter } from './file-filter';
import { fittingLines, inCourse, type SearchAnswer, type SearchCourse, SearchedFiles } from './search';
import { isPassedFolder, type SearchRoot, walkReadable } from './walk';

const MAX_FILES = 5000;
const MAX_LINE = 2000; // characters
const MAX_NAMED_BYTES = 200 * 1024 * 1024;
/** Of all lines that are found: far more than a model reads. */
export const MAX_FOUND_CHARS = 2_000_000;

/** By the endings of names. */
const FILE_TYPES: ReadonlyMap<string, RegExp> = new Map(
  Object.entries({
    js: /\.(?:js|mjs|cjs)$/,
    ts: /\.(?:ts|tsx|mts)$/,
    py: /\.py$/,
    go: /\.go$/,
    rs: /\.rs$/,
    rust: /\.rs$/,
    java: /\.java$/,
    rb: /\.rb$/,
    php: /\.php$/,
    css: /\.(?:css|scss|less)$/,
    html: /\.html?$/,
    json: /\.json$/,
    md: /\.(?:md|markdown)$/,
    yaml: /\.ya?ml$/,
    sh: /\.(?:sh|bash)$/,
    c: /\.[ch]$/,
    cpp: /\.(?:cpp|cc|cxx|hpp)$/,
  }),
);

interface GrepFilter {
  glob: string;
  type: string;
}

export interface GrepCandidates {
  files: { path: string; shown: string }[];
  /** There are more than anybody searches. */
  isCut: boolean;
  /** The search is for one file, whatever its size. */
  isNamed: boolean;
}

/** A job: the files that a search looks into. One that is named itself is no matter of filters and sizes. */
export function grepFiles({ root, filter }: { root: SearchRoot; filter: GrepFilter }): GrepCandidates {
  const { folder, prefix } = root;
  const stats = statSync(folder);
  if (!stats.isDirectory()) {
    if (stats.size > MAX_NAMED_BYTES) throw new Error('文件超过 200MB，无法搜索');
    return { files: [{ path: folder, shown: prefix.slice(0, -1) }], isCut: false, isNamed: true };
  }
  const files: GrepCandidates['files'] = [];
  const name = filter.glob.trim() ? fileFilter(root, filter.glob) : null;
  const fits = filterBoth(name, filter.type);
  const passesOver = (entry: Found['entry']): boolean =>
    entry.isDirectory() && isPassedFolder(entry) && !name?.names(entry.name);
  for (const found of walkReadable(folder, { guard: new PathGuard(root.guard), passesOver })) {
    if (files.length > MAX_FILES) return { files, isCut: true, isNamed: false };
    const { path, below, entry } = found;
    if (entry.isFile() && fits(found)) files.push({ path, shown: prefix + below });
  }
  return { files, isCut: false, isNamed: false };
}

function filterBoth(name: NameFilter | null, type: string): (found: Found) => boolean {
  const ending = FILE_TYPES.get(type.toLowerCase());
  return ({ entry, below }) => (name?.fits(below) ?? true) && (ending?.test(entry.name) ?? true);
}

export interface GrepSearch extends Pick<GrepCandidates, 'files' | 'isNamed'> {
  pattern: string;
  flags: string;
  /** Results that are enough: lines with `content`, else files. */
  limit: number;
  /** Also the lines themselves, with so many before and after each. */
  content: { before: number; after: number; numbers: boolean } | null;
  root: SearchRoot;
  course?: SearchCourse;
}

export interface FileHits {
  path: string;
  /** Lines that match. */
  count: number;
  blocks: string[];
}

/** Characters that mean themselves, and alternatives of such: what a line holds of it, its file holds, too. */
const PLAIN_PATTERN = /^(?:[^\\^$.*+?()[\]{}]|\\[^\w\s])+$/;

/** A job. */
export function grep({
  files,
  isNamed,
  pattern,
  flags,
  limit,
  content,
  root,
  course,
}: GrepSearch): SearchAnswer<FileHits> {
  const expression = linePattern(pattern, flags);
  const searched = new SearchedFiles(root);
  const isPlain = PLAIN_PATTERN.test(pattern);
  const hits: FileHits[] = [];
  let results = 0;
  let chars = 0;
  for (const { path, shown } of course ? inCourse(files, (file) => file.shown, course) : files) {
    if (results >= limit || chars > MAX_FOUND_CHARS) break;
    const text = searched.textOf(path, shown, isNamed);
    if (text === null || (isPlain && !expression.test(text))) continue;
    const lines = text.split('\n');
    const matches = fittingLines(lines, pattern, (line) => expression.test(line));
    if (matches.length === 0) continue;
    const blocks: string[] = [];
    for (const match of content ? matches : []) {
      if (results + blocks.length >= limit || chars > MAX_FOUND_CHARS) break;
      blocks.push(`${shown}:${blockAround(lines, match, content!, expression)}`);
      chars += blocks.at(-1)!.length;
    }
    hits.push({ path: shown, count: matches.length, blocks });
    results += content ? blocks.length : 1;
  }
  return { found: hits, ...searched.leftOut };
}

/** A line may be as long as its file: then what was found is shown with what stands around it. */
function shownLine(line: string, expression: RegExp): string {
  if (line.length <= MAX_LINE) return line;
  const start = Math.max(0, (expression.exec(line)?.index ?? 0) - MAX_LINE / 4);
  return `${start > 0 ? '…' : ''}${line.slice(start, start + MAX_LINE)}…（这一行共 ${line.length} 字）`;
}

function blockAround(
  lines: readonly string[],
  match: number,
  { before, after, numbers }: NonNullable<GrepSearch['content']>,
  expression: RegExp,
): string {
  const first = Math.max(0, match - before);
  return lines
    .slice(first, match + after + 1)
    .map((line) => shownLine(line, expression))
    .map((line, i) => (numbers ? `${first + i + 1}${first + i === match ? ':' : '-'}${line}` : line))
    .join('\n');
}
