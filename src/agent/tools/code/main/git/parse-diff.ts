/*
 * Turns the text of `git diff` into one record per file. `parseDiff` cuts the output at each `diff
 * --git`, `parseFile` splits a piece into header and hunks, and the paths are read from the
 * header's clearest lines first. Files that git only names as unmerged are added at the end, with
 * an empty patch.
 */
import { unquoteGitPath } from './git-path';

export interface FileDiff {
  old_path: string;
  new_path: string;
  additions: number;
  deletions: number;
  is_new: boolean;
  is_deleted: boolean;
  is_renamed: boolean;
  /**
   * The sign at the start of a line is taken off, as `type` tells it; a hunk line stays whole.
   */
  patch: { type: 'hunk' | 'add' | 'delete' | 'context'; content: string }[];
  change_type: 'added' | 'deleted' | 'renamed' | 'modified' | 'unmerged';
  /**
   * The parser sets neither this nor the two fields below.
   */
  truncated?: true;
  note?: string;
  original_lines?: number;
}

/** Reads what `git diff` prints with its usual prefixes. */
export function parseDiff(output: string): FileDiff[] {
  // What stands before the first piece is kept, because an unmerged path may be printed with no
  // piece at all.
  const [before = '', ...pieces] = output.split(/^diff --git /m);
  const files = pieces.flatMap((piece) => parseFile(piece) ?? []);
  // A conflicted file can have both a diff and an unmerged line; the one with the diff is kept, so
  // that it isn't listed twice.
  const shown = new Set(files.map(({ new_path }) => new_path));
  const conflicts = [before, ...pieces].flatMap((piece) => [...piece.matchAll(/^\* Unmerged path (.*)$/gm)]);
  const unmerged = conflicts.map(([, path]) => unquoteGitPath(path!)).filter((path) => !shown.has(path));
  return [...files, ...unmerged.map(unmergedFile)];
}

function parseFile(piece: string): FileDiff | null {
  const lines = piece.split('\n');
  // Everything from the first `@@` on is content. Searched as header, an added line `++ x` would
  // print as `+++ x` and pass for a path.
  const start = lines.findIndex((line) => line.startsWith('@@'));
  const header = start < 0 ? lines : lines.slice(0, start);
  const paths = pathsOf(header);
  if (!paths) return null;
  const has = (beginning: string): boolean => header.some((line) => line.startsWith(beginning));
  const [is_new, is_deleted, is_renamed] = [has('new file'), has('deleted file'), has('rename from ')];
  const patch = start < 0 ? [] : lines.slice(start).flatMap((line) => entryOf(line) ?? []);
  const count = (wanted: string): number => patch.filter(({ type }) => type === wanted).length;
  return {
    ...paths,
    additions: count('add'),
    deletions: count('delete'),
    is_new,
    is_deleted,
    is_renamed,
    patch,
    change_type: is_new ? 'added' : is_deleted ? 'deleted' : is_renamed ? 'renamed' : 'modified',
  };
}

const ENTRY_TYPES = { '+': 'add', '-': 'delete', ' ': 'context' } as const;

function entryOf(line: string): FileDiff['patch'][number] | null {
  if (line.startsWith('@@')) return { type: 'hunk', content: line };
  // An empty line, such as the one after the last line break, and git's `\ No newline at end of
  // file` have no type and are dropped, so they count as nothing.
  const type = ENTRY_TYPES[line[0] as '+'];
  return type ? { type, content: line.slice(1) } : null;
}

/** The lines below the first one tell a path apart from a " b/" within it; a file without content has only the first. */
function pathsOf(header: readonly string[]): Pick<FileDiff, 'old_path' | 'new_path'> | null {
  const after = (beginning: string): string | undefined => {
    const line = header.slice(1).find((line) => line.startsWith(beginning));
    // Behind a path with blanks stands a tab.
    return line && unquoteGitPath(line.slice(beginning.length).replace(/\t$/, ''));
  };
  // An added or deleted file has `/dev/null` on one side; undefined lets the other side's path
  // stand for both. Rename and copy lines carry no `a/` or `b/`, so they don't pass through here.
  const content = (beginning: string): string | undefined => {
    const path = after(beginning);
    return path === '/dev/null' ? undefined : path?.slice(2);
  };
  const old = after('rename from ') ?? after('copy from ') ?? content('--- ');
  const fresh = after('rename to ') ?? after('copy to ') ?? content('+++ ');
  if (old ?? fresh) return { old_path: (old ?? fresh)!, new_path: (fresh ?? old)! };
  return pathsOfFirstLine(header[0]!);
}

function pathsOfFirstLine(line: string): Pick<FileDiff, 'old_path' | 'new_path'> | null {
  // Without a rename both are the same.
  const same = /^("?)a\/(.*)\1 \1b\/\2\1$/.exec(line);
  // For two different paths, quoted or not. Unquoted, the first " b/" is taken as the border, so
  // this is used only when `same` finds nothing: `a/x b/x b/x b/x` is `x b/x` twice there, but
  // would be cut after `a/x` here.
  const quoted = /^("(?:\\.|[^"\\])*"|a\/.*?) ("(?:\\.|[^"\\])*"|b\/.*)$/.exec(line);
  const paths = same ? [`${same[1]}a/${same[2]}${same[1]}`, `${same[1]}b/${same[2]}${same[1]}`] : quoted?.slice(1);
  if (!paths) return null;
  const [old_path, new_path] = paths.map((path) => unquoteGitPath(path).slice(2));
  return { old_path: old_path!, new_path: new_path! };
}

const unmergedFile = (path: string): FileDiff => ({
  old_path: path,
  new_path: path,
  additions: 0,
  deletions: 0,
  is_new: false,
  is_deleted: false,
  is_renamed: false,
  patch: [],
  change_type: 'unmerged',
});
