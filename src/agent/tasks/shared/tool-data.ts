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

/**
 * Arguments as files may hold them: as a record, in which secrets are known by their names, and without what was typed
 * into a terminal, which may be a password.
 */
export function argsForFiles(toolName: string, args: unknown): JsonRecord {
  const known = recordOf(typeof args === 'string' ? parseJson(args) : args);
  const isTyped = toolName === 'terminal' && typeof known.input === 'string';
  return isTyped ? { ...known, input: `[${String(known.input).length} 个字符]` } : known;
}

/** A conversation with its steps, as it may stand in a diagnostics package. */
export function slimSessionHistory(history: unknown): unknown[] {
  if (!Array.isArray(history)) return [];
  return (history as AgentHistoryEntry[]).map((entry) =>
    entry?.type === 'process' && Array.isArray(entry.steps) ? { ...entry, steps: entry.steps.map(slimStep) } : entry,
  );
}

function slimStep(step: AgentProcessStep): AgentProcessStep {
  if (step?.kind === 'tool_complete') return { ...step, data: summarizeToolData(step.toolName, step.data) };
  return step?.kind === 'tool_start' ? { ...step, args: argsForFiles(step.toolName, step.args) } : step;
}
