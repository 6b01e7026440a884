import { meantPath } from '../../../../../base/files/main/paths';
import { guardedPath } from '../../../main/guarded-path';
import { readBeside } from '../../../main/read-beside';
import { toolClass } from '../../../main/tool';
import { queryText, type WrittenQuery } from './query';

const LIMIT_MS = 60_000;
const isInline = (source: string): boolean => /^[[{]/.test(source);

export const JsonQueryTool = toolClass({
  name: 'json_query',
  brief: '查 JSON 文件：取一段、筛选、排序、分组、求和。source 写文件路径，path 写 "users.*.name" 这样的位置。',
  description:
    'Query JSON files or JSON strings. Supports path access, filtering, sorting, aggregation, and grouped statistics without needing to remember jq syntax.',
  inputSchema: {
    type: 'object',
    properties: {
      source: { type: 'string', description: 'JSON file path (relative to workspace) or inline JSON string' },
      path: {
        type: 'string',
        description:
          'Dot-separated data path. E.g. "users" for top-level field, "users.0.name" for nested value. Supports * wildcard: "users.*.name"',
      },
      filter: {
        type: 'object',
        description:
          'Filter condition (object, key-value matching). E.g. {"type": "expense", "author.name": "li", "amount": {">=": 100}}. Operators: = != > >= < <= between in not_in contains starts_with ends_with',
      },
      sort: { type: 'object', description: 'Sort: {"field": "amount", "order": "desc"}' },
      group_by: {
        type: 'string',
        description: 'Group by field and aggregate. E.g. "category" returns {food: {count: 10, total: 350}, ...}',
      },
      limit: { type: 'number', description: 'Return only the first N results' },
      select: {
        type: 'array',
        items: { type: 'string' },
        description: 'Return only specified fields. E.g. ["date", "amount", "category"]',
      },
      aggregate: {
        type: 'object',
        description: 'Aggregate operations. E.g. {"field": "amount", "ops": ["sum", "avg", "min", "max", "count"]}',
      },
    },
    required: ['source'],
  },
  targets({ source }, { workDir }) {
    const text = String(source ?? '');
    return isInline(text) ? [] : [{ path: meantPath(workDir, text), operation: 'read' }];
  },
  implementation({ source, ...query }, context) {
    if (isInline(source)) return queryText(source, query as WrittenQuery);
    const file = guardedPath(context, source, 'read');
    return readBeside('json-query', { file, source, query }, context, LIMIT_MS);
  },
});
