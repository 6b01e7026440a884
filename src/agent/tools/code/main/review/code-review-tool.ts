/*
 * Offers the review of a file or folder as a tool. The implementation only prepares the work: it
 * resolves the path, turns the focus words into groups and hands the request to readBeside, whose
 * result it gives back. A path that doesn't exist or an unknown focus word throws before the job
 * is asked for.
 */
import { existsSync } from 'node:fs';
import { searchRoot } from '../../../files/main/walk';
import { readBeside } from '../../../main/read-beside';
import { toolClass } from '../../../main/tool';
import { GROUPS, type Group } from './checks';
import type { ReviewRequest } from './review-job';

const LIMIT_MS = 60_000;

/** Throws for a word that names none: nothing would be checked, and nothing found. */
function groupsOf(focus: readonly unknown[]): Group[] {
  const words = focus.map((word) => String(word).trim().toLowerCase());
  const unknown = words.find((word) => word !== 'all' && !GROUPS.includes(word as Group));
  // Compared with undefined because an empty word is unknown too, and a test for truth would let
  // it pass.
  if (unknown !== undefined) throw new Error(`focus 里不认识 "${unknown}"。可以用：${[...GROUPS, 'all'].join('、')}`);
  // Going through GROUPS gives its order and no duplicates: "security", "complexity", "security"
  // become complexity and security. An empty list means all groups.
  return GROUPS.filter((group) => words.length === 0 || words.includes('all') || words.includes(group));
}

export const CodeReviewTool = toolClass({
  name: 'code_review',
  brief: '检查一个文件或文件夹的代码：复杂度、安全、重复。',
  description:
    'Review code quality: complexity, security issues, bad practices, and duplication. Analyzes a file or directory and returns structured findings with severity and fix suggestions.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'File or directory path to review (relative to workspace)' },
      focus: {
        type: 'array',
        items: { type: 'string', enum: [...GROUPS, 'all'] },
        description: 'Review focus areas (optional)',
      },
      max_lines: { type: 'number', description: 'Max lines to analyze per file (default: all)' },
    },
    required: ['path'],
  },
  implementation({ path, focus, max_lines }, context) {
    const root = searchRoot(context, path);
    if (!existsSync(root.folder)) throw new Error(`路径不存在: ${path}`);
    const groups = groupsOf(focus ?? []);
    // 0 means no limit: reviewCode fills in its default for undefined only.
    const request: ReviewRequest = { root, path, groups, maxLines: max_lines || undefined };
    return readBeside('code-review', request, context, LIMIT_MS);
  },
});
