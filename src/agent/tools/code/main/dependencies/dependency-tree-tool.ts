/*
 * The tool that reports on a project's dependencies. It turns the path into a search root and
 * hands the analysis to readBeside as a "dependencies" job. Only "outdated" goes on from there and
 * runs npm in that folder.
 */
import { searchRoot } from '../../../files/main/walk';
import { readBeside } from '../../../main/read-beside';
import { toolClass } from '../../../main/tool';
import { ANALYSES, type DependencyRequest } from './dependencies-job';
import { findOutdated, REPORT_COMMAND } from './outdated';

const LIMIT_MS = 30_000;

export const DependencyTreeTool = toolClass({
  name: 'dep_tree',
  brief: '分析项目的依赖：没用到的、缺少的、过期的。',
  description:
    'Analyze project dependencies: list all deps, find unused/missing deps, check version health, and show dependency tree structure.',
  inputSchema: {
    type: 'object',
    properties: {
      path: { type: 'string', description: 'Project path (defaults to workspace root)' },
      action: { type: 'string', enum: [...ANALYSES], default: 'summary', description: 'Analysis type' },
      include_dev: { type: 'boolean', description: 'Include devDependencies (default true)' },
    },
  },
  // Only "outdated" runs a program, so it alone names a command; the other analyses just read.
  commandOf: ({ action }) => (action === 'outdated' ? REPORT_COMMAND : null),
  async implementation(args, context) {
    const path = args.path || '.';
    const root = searchRoot(context, path);
    const action = args.action ?? 'summary';
    const request: DependencyRequest = {
      root,
      path,
      includeDev: args.include_dev !== false,
      action: action === 'outdated' ? 'summary' : action,
    };
    // A folder without a manifest has nothing that could be out of date.
    const report = await readBeside<object>('dependencies', request, context, LIMIT_MS);
    // For "outdated" the summary served only as a check of the manifest and is dropped. If the job
    // throws, npm isn't started.
    return action === 'outdated' ? findOutdated(root.folder, context.abortSignal) : report;
  },
});
