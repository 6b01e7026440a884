import { parseJson, recordOf } from '../../../base/data/shared/objects';
import type { AgentProcessStep } from '../../../shell/store/shared/records';
import { resultText, toolCard } from '../../tools/shared/tool-card';

const MAX_SECTIONS = 10;

type Start = Extract<AgentProcessStep, { kind: 'tool_start' }>;

/** What a task has done so far, for a model that goes on with it; "" for nothing. */
export function completedWork(steps: readonly AgentProcessStep[]): string {
  const open: Start[] = [];
  const sections: string[] = [];
  for (const step of steps) {
    if (step.kind === 'tool_start') open.push(step);
    if (step.kind !== 'tool_complete' && step.kind !== 'tool_error') continue;
    const start = takeStart(open, step.toolCallId);
    if (start && step.kind === 'tool_complete' && step.success) sections.push(sectionOf(start, step.data));
  }
  return sections.slice(0, MAX_SECTIONS).join('\n\n');
}

/** Records of earlier versions know the order only. */
function takeStart(open: Start[], toolCallId: string | undefined): Start | undefined {
  const at = toolCallId === undefined ? 0 : open.findIndex((start) => start.toolCallId === toolCallId);
  return at < 0 ? undefined : open.splice(at, 1)[0];
}

function sectionOf({ toolName, args }: Start, data: unknown): string {
  const known = recordOf(typeof args === 'string' ? parseJson(args) : args);
  const result = resultText(typeof data === 'string' ? data : data == null ? '' : JSON.stringify(data, null, 2));
  return toolCard(toolName).done?.(known, result) ?? `【已执行 ${toolName}】\n${result}`;
}
