import { isUtf8 } from 'node:buffer';
import { type Dirent, readdirSync, readFileSync, statSync } from 'node:fs';
import { join, sep } from 'node:path';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { PathGuard } from '../../../security/main/path-guard';
import { withoutMark } from '../shared/encoding';
import { addContext, computeDiff, type DiffEntry } from '../shared/line-diff';
import type { SearchRoot } from './walk';

const MAX_BYTES = 50 * 1024 * 1024;
/** Of a byte-order mark, which is no part of the text. */
const MARK_BYTES = 3;
const MAX_CHANGES = 100;
const MAX_PREVIEW = 50;
const MAX_UNCHANGED = 50;

export interface Comparison {
  left: SearchRoot;
  right: SearchRoot;
  contextLines: number;
  ignoreWhitespace: boolean;
  statOnly: boolean;
}

const textOf = (bytes: Buffer): string => withoutMark(bytes.toString('utf8'));

/** Texts that look the same say nothing about files that are none: two pictures are full of the same marks. */
function holdSame(left: string, right: string): boolean {
  if (Math.abs(statSync(left).size - statSync(right).size) > MARK_BYTES) return false;
  const [old, now] = [readFileSync(left), readFileSync(right)];
  return old.equals(now) || (isUtf8(old) && isUtf8(now) && textOf(old) === textOf(now));
}

/** A job. */
export function compareFiles({ left, right, contextLines, ignoreWhitespace, statOnly }: Comparison): object {
  const files = [left, right].map(({ folder }) => {
    if (statSync(folder).size > MAX_BYTES) throw new Error('文件超过 50MB，无法逐行比较');
    return readFileSync(folder);
  }) as [Buffer, Buffer];
  const [old, now] = files.map((bytes) =>
    textOf(bytes)
      .split('\n')
      .map((line) => (ignoreWhitespace ? line.replace(/\s+/g, ' ').trim() : line)),
  ) as [string[], string[]];
  const diff = computeDiff(old, now);
  const count = (type: DiffEntry['type']): number => diff.filter((entry) => entry.type === type).length;
  const [additions, deletions, unchanged, modifications] = [
    count('add'),
    ...[count('delete'), count('context'), count('modify')],
  ] as [number, number, number, number];
  const changes = diff.length - unchanged;
  const identical = changes === 0 && (files.every((bytes) => isUtf8(bytes)) || files[0].equals(files[1]));
  const similarity = Math.round((unchanged / Math.max(old.length, now.length)) * 100);
  const counts = `+${additions} -${deletions} ~${modifications}`;
  const stats = {
    left_lines: old.length,
    right_lines: now.length,
    additions,
    deletions,
    unchanged,
    modifications,
    similarity,
  };
  if (statOnly) return { stats, identical, message: `相同度 ${similarity}%: ${counts}` };
  const message = identical
    ? '两个文件完全相同'
    : changes === 0
      ? '两个文件不同，但不是 UTF-8 文本，看不出差别在哪一行'
      : `${changes} 处变更: ${counts}`;
  return {
    stats,
    identical,
    message,
    changes: diff.filter(({ type }) => type !== 'context').slice(0, MAX_CHANGES),
    diff_preview: addContext(diff, contextLines, MAX_PREVIEW),
  };
}

/** A job. */
export function compareFolders({ left, right, statOnly }: Comparison): object {
  const [old, now] = [getFileMap(left), getFileMap(right)];
  const all = [...new Set([...old.keys(), ...now.keys()])];
  const added = all.filter((path) => !old.has(path));
  const deleted = all.filter((path) => !now.has(path));
  const both = all.filter((path) => old.has(path) && now.has(path));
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
      if (entry.name.startsWith('.') || entry.name === 'node_modules' || isBlocked(guard, path, entry)) continue;
      if (!statSync(path).isDirectory()) files.set(below + entry.name, path);
      else {
        const real = resolveRealPath(path) ?? path;
        if (!parents.includes(real)) add(path, below + entry.name + sep, [...parents, real]);
      }
    }
  };
  add(folder, '', [folder]);
  return files;
}

const isBlocked = (guard: PathGuard, path: string, entry: Dirent): boolean =>
  entry.isSymbolicLink()
    ? guard.getAccessLevel(path).level === 'blocked'
    : guard.isBlockedEntry(path, entry.isDirectory());
