import { isRecord, type JsonRecord, parseJson } from '../../../base/data/shared/objects';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { code, toolCard, toolLabel, type View } from '../../tools/shared/tool-card';

/** How a call ended. */
export interface Outcome {
  success: boolean;
  data?: unknown;
  error?: string;
}

/** Null for arguments that can't be read. */
export function argsOf(args: unknown): JsonRecord | null {
  const known = typeof args === 'string' ? parseJson(args) : args;
  return isRecord(known) ? known : null;
}

/** The tool's name and what it works on. */
export function callTitle(toolName: string, args: unknown): { label: string; main: string } {
  const known = argsOf(args);
  return { label: toolLabel(toolName), main: (known && toolCard(toolName).main?.(known)) ?? '' };
}

export function callViews(toolName: string, args: unknown): View[] {
  const known = argsOf(args);
  if (!known) return [];
  return toolCard(toolName).input?.(known) ?? code(known, 'json');
}

/** A failed call shows why, and nothing of its data. */
export function outcomeViews(toolName: string, { success, data, error }: Outcome): View[] {
  if (!success && error) return code(error, 'error');
  if (!data) return [];
  const known = typeof data === 'string' ? (parseJson(data) ?? data) : data;
  return toolCard(toolName).output?.(known) ?? code(data, 'json');
}

/** What went wrong, what kind of fault that is, and what may help. */
export function toolErrorText({
  error,
  message,
  analysis,
}: Pick<Extract<AgentProgressEvent, { type: 'tool_error' }>, 'error' | 'message' | 'analysis'>): string {
  const said = error || message || '未知错误';
  if (!analysis) return said;
  const { type, severity, message: meaning, suggestions } = analysis;
  const about = [
    type && `\n【错误分类】${type}${severity && `（${severity}）`}`,
    meaning && `\n【分析】${meaning}`,
    suggestions?.length > 0 && `\n【建议】\n${suggestions.map((suggestion) => `  • ${suggestion}`).join('\n')}`,
  ];
  return `${said}\n${about.filter(Boolean).join('')}`;
}
