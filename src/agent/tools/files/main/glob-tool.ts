/*
 * Lists files whose paths fit a glob pattern, up to a fixed number. The tool settles folder and
 * pattern, checks that the folder is there and hands both to a job, which walks the folder and
 * filters. The paths come back in walking order and are sorted for the reader, so which files are
 * kept is decided by the walk and not by the sorting.
 */
import { stat } from 'node:fs/promises';
import type { JsonRecord } from '../../../../base/data/shared/objects';
import { PathGuard } from '../../../security/main/path-guard';
import { readBeside } from '../../main/read-beside';
import { namedTargets } from '../../main/target-paths';
import { toolClass } from '../../main/tool';
import { fileFilter, splitWhole } from './file-filter';
import { isPassedFolder, type SearchRoot, searchRoot, walkReadable } from './walk';

const MAX_FILES = 200;

export const GlobTool = toolClass({
  name: 'glob',
  description:
    'Search files by glob pattern. Supports ** (any depth), * (any chars), ? (single char), {a,b} (alternatives). Returns a list of matching file paths.',
  inputSchema: {
    type: 'object',
    properties: {
      pattern: { type: 'string', description: 'Glob pattern, e.g. "**/*.py", "src/**/*.{ts,tsx}" or "*.md"' },
      path: {
        type: 'string',
        description: 'Directory to search (relative to workspace). Defaults to entire workspace.',
      },
    },
    required: ['pattern'],
  },
  targets: (args, { workDir }) => namedTargets('glob', { path: placeOf(args, workDir).path }, workDir),
  async implementation(args, context) {
    const start = performance.now();
    const { pattern } = args;
    const place = placeOf(args, context.workDir);
    const path = place.path ?? '.';
    const root = searchRoot(context, path);
    // A failing stat gives null, so that the error can tell a missing folder from a file.
    const folder = await stat(root.folder).catch(() => null);
    if (!folder?.isDirectory()) throw new Error(`${folder ? '这是文件，不是目录' : '目录不存在'}: ${path}`);
    const found = await readBeside<string[]>('glob', { root, pattern: place.pattern }, context);
    // src/a.ts comes before b.md, since paths with a slash go first; within each group the
    // collator decides.
    const filenames = found.sort(byFolder);
    // The job stops at 200, so exactly 200 files count as truncated even if there were no more.
    const truncated = filenames.length >= MAX_FILES;
    const message = truncated
      ? `找到 ${filenames.length}+ 个文件（已截断，结果可能不完整）`
      : `找到 ${filenames.length} 个文件`;
    const durationMs = Math.round(performance.now() - start);
    return { pattern, durationMs, numFiles: filenames.length, filenames, truncated, message };
  },
});

const { compare } = new Intl.Collator('zh-CN');

/** What lies in folders first. */
const byFolder = (a: string, b: string): number => Number(b.includes('/')) - Number(a.includes('/')) || compare(a, b);

/** A pattern may name the folder itself. */
function placeOf({ path, pattern }: JsonRecord, workDir: string): { path?: string; pattern: string } {
  // An explicit path wins: then the pattern is taken as it stands and not split.
  const whole = path ? null : splitWhole(workDir, String(pattern));
  return whole
    ? { path: whole.folder, pattern: `/${whole.pattern}` }
    : { ...(path ? { path: String(path) } : {}), pattern: String(pattern) };
}

/** A job. */
export function globFiles({ root, pattern }: { root: SearchRoot; pattern: string }): string[] {
  const filter = fileFilter(root, pattern);
  const files: string[] = [];
  const passesOver = (entry: Parameters<typeof isPassedFolder>[0]): boolean =>
    entry.isDirectory() && isPassedFolder(entry) && !filter.names(entry.name);
  // Folders that a search passes over are entered after all when the pattern names them.
  for (const { below, entry } of walkReadable(root.folder, { guard: new PathGuard(root.guard), passesOver })) {
    if (entry.isFile() && filter.fits(below)) files.push(root.prefix + below);
    // At most one file is added per round, so the count cannot jump past the limit.
    if (files.length === MAX_FILES) break;
  }
  return files;
}
