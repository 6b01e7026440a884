/*
 * Reports the metadata of a file or folder. The tool resolves the path and leaves the rest to
 * `describePath`, which runs as the `file-stat` job. Common fields come first; then a file gets
 * its name and, for known text endings, line and character counts, while a folder gets its direct
 * entries and, on request, totals from `countRecursive`. Entries that cannot be read are left out
 * of those totals instead of failing the whole answer.
 */
import { accessSync, constants, lstatSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs';
import { extname, join, parse } from 'node:path';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import { PathGuard } from '../../../security/main/path-guard';
import { formatBytes } from '../../main/format-bytes';
import { guardedPlace } from '../../main/guarded-path';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import { type SearchRoot, searchRoot } from './walk';

const COUNT_MS = 30_000;
const TEXT_EXTENSIONS: ReadonlySet<string> = new Set(
  (
    '.txt .md .js .ts .jsx .tsx .json .html .css .scss .less .py .java .c .cpp .h .xml .yaml .yml .toml .ini .cfg .conf ' +
    '.vue .svelte'
  ).split(' '),
);
/**
 * Compared with bare names at every depth, so a file called "build" is left out like a folder of
 * that name.
 */
const NOT_COUNTED: ReadonlySet<string> = new Set(['node_modules', '.git', 'dist', 'build']);

export const FileStatTool = toolClass({
  name: 'file_stat',
  brief: '看文件或文件夹的大小和修改时间；recursive_count 数文件夹里有多少文件。',
  description:
    'Get file or directory metadata: size, modification time, permissions, type, etc. Useful for checking file existence, modification times, or counting directory contents.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'File/directory path (relative to workspace)' },
      recursive_count: {
        type: 'boolean',
        description: 'If directory, recursively count internal files (default false)',
      },
    },
    required: ['path'],
  },
  async implementation({ path, recursive_count }, context) {
    const request = { root: searchRoot(context, path, guardedPlace), counts: recursive_count === true };
    const about = await readBeside<object | null>('file-stat', request, context, COUNT_MS);
    // A missing path is a normal answer, not an error, because the model may be asking just
    // whether it exists.
    if (!about) return { success: true, path, exists: false, message: `路径不存在: ${path}` };
    return { success: true, path, exists: true, ...about };
  },
});

/** A job: what there is to say about a path; null for a missing one. */
export function describePath({ root, counts }: { root: SearchRoot; counts: boolean }): object | null {
  const path = root.folder;
  // Links are followed here, so a broken one counts as missing. Failures other than a missing
  // entry still throw.
  const stats = statSync(path, { throwIfNoEntry: false });
  if (!stats) return null;
  // The mask keeps the permission bits: a mode of 0o100644 becomes "644", and the padding keeps
  // leading zeros, as in "044".
  const about = {
    type: stats.isDirectory() ? 'directory' : stats.isFile() ? 'file' : 'other',
    size: stats.size,
    size_human: formatBytes(stats.size),
    modified: stats.mtime.toISOString(),
    created: stats.birthtime.toISOString(),
    accessed: stats.atime.toISOString(),
    permissions: (stats.mode & 0o777).toString(8).padStart(3, '0'),
    is_readable: isAllowed(path, constants.R_OK),
    is_writable: isAllowed(path, constants.W_OK),
  };
  if (stats.isFile()) return { ...about, ...describeFile(path) };
  if (!stats.isDirectory()) return about;
  const items = readdirSync(path);
  // `items` holds every direct entry, including those that the recursive count passes over, so the
  // two numbers can differ.
  const recursive_stats = counts && countRecursive(path, new PathGuard(root.guard));
  return { ...about, item_count: items.length, items, ...(recursive_stats && { recursive_stats }) };
}

function isAllowed(path: string, mode: number): boolean {
  try {
    accessSync(path, mode);
    return true;
  } catch {
    return false;
  }
}

function describeFile(path: string): object {
  const { ext: extension, name: basename } = parse(path);
  // Other files are not opened, which spares reading large binaries. `basename` is the name
  // without its ending: "report" for "report.txt".
  if (!TEXT_EXTENSIONS.has(extname(path).toLowerCase())) return { extension, basename };
  try {
    const text = readFileSync(path, 'utf8');
    // A final line break adds an empty last line: "a\nb\n" gives 3 lines and 4 characters.
    return { extension, basename, line_count: text.split('\n').length, char_count: text.length };
  } catch {
    return { extension, basename };
  }
}

/** Everything below a folder but dependencies and build results. Links count as files and lead nowhere. */
function countRecursive(folder: string, guard: PathGuard): object {
  const seen = new Set<string>();
  const sum = { fileCount: 0, dirCount: 0, totalSize: 0 };
  const waiting = [folder];
  // Folders wait in a list instead of being entered by recursion, so deep trees cannot exhaust the
  // call stack.
  for (let current = waiting.pop(); current !== undefined; current = waiting.pop())
    for (const name of namesIn(current)) {
      const path = join(current, name);
      const stats = NOT_COUNTED.has(name) ? null : statsOf(path);
      // Blocked entries are neither counted nor entered, so the totals do not reveal them.
      if (!stats || guard.isBlockedEntry(path, stats.isDirectory())) continue;
      if (!stats.isDirectory()) {
        sum.fileCount++;
        // The size of a link itself says nothing about content, so it adds 0 bytes though it
        // counts as a file.
        sum.totalSize += stats.isSymbolicLink() ? 0 : stats.size;
        continue;
      }
      // One folder can be mounted inside another, and again inside itself.
      const real = resolveRealPath(path) ?? path;
      // Skipping a known folder before it is queued keeps its files from being counted twice and
      // the loop from running on.
      if (seen.has(real)) continue;
      seen.add(real);
      sum.dirCount++;
      waiting.push(path);
    }
  return { ...sum, totalSize_human: formatBytes(sum.totalSize) };
}

/**
 * A folder that cannot be read counts as empty.
 */
function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

/**
 * `lstat` does not follow links, which is why a link to a folder is counted and not entered. null
 * covers entries that vanished after the listing.
 */
function statsOf(path: string): Stats | null {
  try {
    return lstatSync(path);
  } catch {
    return null;
  }
}
