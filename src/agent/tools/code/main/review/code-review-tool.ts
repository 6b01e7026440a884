import { existsSync } from 'node:fs';
import { searchRoot } from '../../../files/main/walk';
import { readBeside } from '../../../main/read-beside';
import { toolClass } from '../../../main/tool';
import { GROUPS } from './checks';
import type { ReviewRequest } from './review-job';

const LIMIT_MS = 60_000;

export const CodeReviewTool = toolClass({
  name: 'code_review',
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
    const groups = GROUPS.filter((group) => !focus || focus.includes('all') || focus.includes(group));
    const request: ReviewRequest = { root, path, groups, maxLines: max_lines || undefined };
    return readBeside('code-review', request, context, LIMIT_MS);
  },
});
