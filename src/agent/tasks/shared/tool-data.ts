import { isRecord, type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import type { AgentHistoryEntry, AgentProcessStep } from '../../../shell/store/shared/records';

/** Their results are the user's own records: they leave the computer as a summary only. */
const PRIVACY_SENSITIVE_TOOLS: ReadonlySet<string> = new Set(['read_app_data']);
const MAX_FIELDS = 20;

/** What a tool gave, as it may stand in a diagnostics package. */
export function summarizeToolData(toolName: string, data: unknown): unknown {
  if (!PRIVACY_SENSITIVE_TOOLS.has(toolName)) return data;
  if (typeof data === 'string') return `[string len=${data.length}]`;
  if (!isRecord(data)) return data;
  const summary = {
    ...pick(data, ['key', 'exists', 'truncated', 'total_bytes']),
    ...('parse_error' in data && { parse_error: true }),
    ...overviewOf(recordOf(data.overview)),
    ...('data' in data && formOf(data.data)),
  };
  return Object.keys(summary).length > 0 ? summary : `[object keys: ${Object.keys(data).slice(0, 10).join(',')}]`;
}

const pick = (record: JsonRecord, names: readonly string[]): JsonRecord =>
  Object.fromEntries(names.filter((name) => record[name] !== undefined).map((name) => [name, record[name]]));

function overviewOf(overview: JsonRecord): JsonRecord {
  const counts = pick(overview, ['type', 'total_count', 'key_count']);
  return Object.keys(counts).length > 0 ? { overview: counts } : {};
}

function formOf(value: unknown): JsonRecord {
  const fieldsOf = (record: object): string[] => Object.keys(record).slice(0, MAX_FIELDS);
  if (Array.isArray(value))
    return { data_count: value.length, ...(isRecord(value[0]) && { fields: fieldsOf(value[0]) }) };
  if (isRecord(value)) return { data_type: `object(${Object.keys(value).length} keys)`, fields: fieldsOf(value) };
  return { data_type: typeof value };
}

/** Arguments that are JSON text, as a record: only there are secrets known by their names. */
export const readableArgs = (args: unknown): unknown => (typeof args === 'string' ? (parseJson(args) ?? args) : args);

/** A conversation with its steps, as it may stand in a diagnostics package. */
export function slimSessionHistory(history: unknown): unknown[] {
  if (!Array.isArray(history)) return [];
  return (history as AgentHistoryEntry[]).map((entry) =>
    entry?.type === 'process' && Array.isArray(entry.steps) ? { ...entry, steps: entry.steps.map(slimStep) } : entry,
  );
}

function slimStep(step: AgentProcessStep): AgentProcessStep {
  if (step?.kind === 'tool_complete') return { ...step, data: summarizeToolData(step.toolName, step.data) };
  return step?.kind === 'tool_start' ? { ...step, args: readableArgs(step.args) } : step;
}
