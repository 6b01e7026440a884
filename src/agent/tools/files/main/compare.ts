/*
 * Compares two files line by line, or two folders path by path, and returns plain objects with
 * counts, a message and, unless only statistics are wanted, capped lists. File comparison reads
 * both sides whole, decodes them, and takes statistics and preview from one diff. Folder
 * comparison first maps each side's relative paths to places on disk, then sorts the paths into
 * added, deleted, modified and unchanged. Both look at the bytes as well as the decoded text,
 * because different bytes can decode to the same characters.
 */
import { isUtf8 } from 'node:buffer';
import { type Dirent, readdirSync, readFileSync, statSync } from 'node:fs';
import { extname, join, sep } from 'node:path';
import { kindOf } from '../../../../base/files/main/entry-kind';
import { shownText } from '../../../../base/files/main/lossless-text';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { decodeUserText, holdsText } from '../../../../base/files/main/user-text';
import { PathGuard } from '../../../security/main/path-guard';
import { addContext, computeDiff, type DiffEntry } from '../shared/line-diff';
import { isSupported } from './office-extract';
import type { SearchRoot } from './walk';

const MAX_BYTES = 50 * 1024 * 1024;
/** Of a byte-order mark, which is no part of the text. */
const MARK_BYTES = 3;
/**
 * Cuts the list alone: statistics and message count the whole diff.
 */
const MAX_CHANGES = 100;
const MAX_PREVIEW = 50;
const MAX_UNCHANGED = 50;

const NO_LINES =
  '两个文件不同，但不是纯文本，不能逐行比较。Word、Excel 和 PDF 先分别用 file_read 读出文字，再看哪里不一样';

/**
 * Input of both jobs. For files, the `folder` of a root is the file itself; folder comparison
 * reads neither `contextLines` nor `ignoreWhitespace`.
 */
export interface Comparison {
  left: SearchRoot;
  right: SearchRoot;
  contextLines: number;
  ignoreWhitespace: boolean;
  statOnly: boolean;
}

/**
 * Bytes that cannot be decoded become replacement characters here, so equal results prove equal
 * content only if both inputs are valid UTF-8.
 */
const textOf = (bytes: Buffer): string => {
  const decoded = decodeUserText(bytes);
  return decoded ? shownText(decoded) : bytes.toString('utf8');
};

/** Texts that look the same say nothing about files that are none: two pictures are full of the same marks. */
function holdSame(left: string, right: string): boolean {
  // Sizes further apart than a mark settle it without reading. With 1 and 4 bytes, "a" and the
  // same text after a mark still go on to the comparison.
  if (Math.abs(statSync(left).size - statSync(right).size) > MARK_BYTES) return false;
  const [old, now] = [readFileSync(left), readFileSync(right)];
  return old.equals(now) || (isUtf8(old) && isUtf8(now) && textOf(old) === textOf(now));
}

function bytesOf({ folder: file }: SearchRoot): Buffer {
  if (statSync(file).size > MAX_BYTES) throw new Error('文件超过 50MB，无法逐行比较');
  return readFileSync(file);
}

/** A job. */
export function compareFiles({ left, right, contextLines, ignoreWhitespace, statOnly }: Comparison): object {
  const [before, after] = [bytesOf(left), bytesOf(right)];
  const isText =
    holdsText(before) && holdsText(after) && ![left, right].some(({ folder }) => isSupported(extname(folder)));
  // Equal bytes pass even when they are no text: their diff is empty, and the byte comparison
  // below reports them as identical.
  if (!isText && !before.equals(after)) return { identical: false, message: NO_LINES };
  const linesOf = (bytes: Buffer): string[] => {
    // A \r stays at the end of its line, so CR LF against LF counts as a change unless whitespace
    // is ignored. Then "a \t b\r" becomes "a b", and the changes show the lines in this folded
    // form.
    const lines = textOf(bytes).split('\n');
    return ignoreWhitespace ? lines.map((line) => line.replace(/\s+/g, ' ').trim()) : lines;
  };
  const [old, now] = [linesOf(before), linesOf(after)];
  const diff = computeDiff(old, now);
  const stats = statsOf(diff, old, now);
  const counts = `+${stats.additions} -${stats.deletions} ~${stats.modifications}`;
  const changes = diff.filter(({ type }) => type !== 'context');
  const looksSame = changes.length === 0;
  // An empty diff is not enough, since undecodable bytes may look alike. A byte-order mark or
  // ignored whitespace still allows identical.
  const identical = looksSame && ((isUtf8(before) && isUtf8(after)) || before.equals(after));
  if (statOnly) return { stats, identical, message: `相同度 ${stats.similarity}%: ${counts}` };
  const difference = looksSame
    ? '两个文件不同，但不是 UTF-8 文本，看不出差别在哪一行'
    : `${changes.length} 处变更: ${counts}`;
  return {
    stats,
    identical,
    message: identical ? '两个文件完全相同' : difference,
    changes: changes.slice(0, MAX_CHANGES),
    diff_preview: addContext(diff, contextLines, MAX_PREVIEW),
  };
}

/**
 * Splitting gives at least one line even for an empty file, so the divisor is never zero. With 19
 * of 20 lines unchanged the similarity is 95; rounding can give 100 despite a change, as with 299
 * of 300.
 */
function statsOf(diff: readonly DiffEntry[], old: readonly string[], now: readonly string[]) {
  const count = (type: DiffEntry['type']): number => diff.filter((entry) => entry.type === type).length;
  const unchanged = count('context');
  return {
    left_lines: old.length,
    right_lines: now.length,
    additions: count('add'),
    deletions: count('delete'),
    unchanged,
    modifications: count('modify'),
    similarity: Math.round((unchanged / Math.max(old.length, now.length)) * 100),
  };
}

/** A job. */
export function compareFolders({ left, right, statOnly }: Comparison): object {
  const [old, now] = [getFileMap(left), getFileMap(right)];
  const all = [...new Set([...old.keys(), ...now.keys()])];
  const added = all.filter((path) => !old.has(path));
  const deleted = all.filter((path) => !now.has(path));
  const both = all.filter((path) => old.has(path) && now.has(path));
  // Content is read just for paths present on both sides, which is also why the lookups cannot
  // come back empty.
  const isSame = new Set(both.filter((path) => holdSame(old.get(path)!, now.get(path)!)));
  const modified = both.filter((path) => !isSame.has(path));
  const stats = {
    total_left: old.size,
    total_right: now.size,
    added: added.length,
    deleted: deleted.length,
    modified: modified.length,
    unchanged: isSame.size,
  };
  const message = `目录对比: ${added.length} 新增, ${deleted.length} 删除, ${modified.length} 修改, ${isSame.size} 相同`;
  return statOnly
    ? { stats, message }
    : { stats, added, deleted, modified, unchanged: [...isSame].slice(0, MAX_UNCHANGED), message };
}

/** The files below a folder, also behind links: from their path in it to where they are. */
function getFileMap({ folder, guard: options }: SearchRoot): Map<string, string> {
  const guard = new PathGuard(options);
  const files = new Map<string, string>();
  /** `parents`: the real folders above, since a link may lead back into one of them. */
  const add = (current: string, below: string, parents: readonly string[]): void => {
    for (const entry of readdirSync(current, { withFileTypes: true })) {
      const path = join(current, entry.name);
      // Applies at each level below the root, but not to the root's own name.
      if (entry.name.startsWith('.') || entry.name === 'node_modules' || isBlocked(guard, path, entry)) continue;
      const kind = kindOf(path);
      if (kind === 'file') files.set(below + entry.name, path);
      if (kind === 'folder') {
        const real = resolveRealPath(path) ?? path;
        // Only folders on the way down count, so a folder reached by two separate links is listed
        // under both. In b/sub/deep/back, where back leads to b, the real path is already among
        // the parents and the walk turns round.
        if (!parents.includes(real)) add(path, below + entry.name + sep, [...parents, real]);
      }
    }
  };
  // The root is entered as given, so a link to it is recognised at once only if `folder` is
  // already a real path.
  add(folder, '', [folder]);
  return files;
}

/**
 * A link's directory entry does not say whether its target is a folder, so a link is judged by its
 * path instead.
 */
const isBlocked = (guard: PathGuard, path: string, entry: Dirent): boolean =>
  entry.isSymbolicLink()
    ? guard.getAccessLevel(path).level === 'blocked'
    : guard.isBlockedEntry(path, entry.isDirectory());
