/*
 * Checks that both paths exist and are of the same kind, then hands the comparison to a job run
 * through `readBeside` with a time limit. The arguments are brought into one `Comparison` first,
 * with defaults filled in, and the job's result is merged into the answer.
 */
import { stat } from 'node:fs/promises';
import { meantPath } from '../../../../base/files/main/paths';
import type { ToolContext } from '../../main/context';
import { readBeside } from '../../main/read-beside';
import { toolClass } from '../../main/tool';
import type { Comparison } from './compare';
import { type SearchRoot, searchRoot } from './walk';

const DEFAULT_CONTEXT_LINES = 3;
const COMPARE_MS = 30_000;

export const FileCompareTool = toolClass({
  name: 'file_compare',
  brief: '比较两个文件或文件夹有哪些不同。',
  description: 'Compare two files or directories: line-by-line diff, structural comparison, change statistics.',
  inputSchema: {
    type: 'object',
    properties: {
      left: { type: 'string', description: 'Left-side file/directory path' },
      right: { type: 'string', description: 'Right-side file/directory path' },
      context_lines: { type: 'number', description: 'Number of context lines around each change (default 3)' },
      ignore_whitespace: { type: 'boolean', description: 'Ignore whitespace differences (default false)' },
      stat_only: { type: 'boolean', description: 'Return statistics only, no detailed diff (default false)' },
    },
    required: ['left', 'right'],
  },
  targets: ({ left, right }, { workDir }) =>
    [left, right].map((path) => ({ path: meantPath(workDir, String(path)), operation: 'read' })),
  async implementation({ left, right, context_lines, ignore_whitespace, stat_only }, context) {
    const roots = [searchRoot(context, left), searchRoot(context, right)] as const;
    // Awaited in order, so when both paths are missing the error names the left one.
    const kinds = [await kindOf(left, roots[0]), await kindOf(right, roots[1])];
    const type = kinds[0];
    // Two entries that are neither file nor folder, such as sockets, are refused too, although
    // their kinds agree.
    if (type === 'other' || type !== kinds[1]) throw new Error('类型不匹配：不能比较文件和目录');
    // The context lines become a whole number from zero up: 2.7 gives 2, -1 gives 0, and null or
    // nothing gives 3.
    const comparison: Comparison = {
      left: roots[0],
      right: roots[1],
      statOnly: stat_only === true,
      contextLines: Math.max(0, Math.floor(context_lines ?? DEFAULT_CONTEXT_LINES)),
      ignoreWhitespace: ignore_whitespace === true,
    };
    return { success: true, type, left, right, ...(await compare(type, comparison, context)) };
  },
});

const compare = (type: 'file' | 'directory', comparison: Comparison, context: ToolContext): Promise<object> =>
  readBeside(type === 'file' ? 'compare-files' : 'compare-folders', comparison, context, COMPARE_MS);

/**
 * `stat` follows links, so a link counts as what it leads to. Only a missing path gets its own
 * message; other errors pass through unchanged.
 */
async function kindOf(path: string, { folder }: SearchRoot): Promise<'file' | 'directory' | 'other'> {
  const stats = await stat(folder).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ENOENT' ? new Error(`路径不存在: ${path}`) : error;
  });
  return stats.isFile() ? 'file' : stats.isDirectory() ? 'directory' : 'other';
}
