/*
 * Turns the steps of a task into a short text of what it got done, and rebuilds such steps from
 * model messages. Both ways keep a list of open starts, and an end takes its start out of it.
 * Rebuilt steps carry no call ids, so `completedWork` pairs them by order again. Successful calls
 * leave a section, and so do those stopped at a known time.
 */
import { type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import type { ModelMessage } from '../../../shell/bridge/shared/types';
import type { AgentProcessStep } from '../../../shell/store/shared/records';
import { resultText, toolCard } from '../../tools/shared/tool-card';

const MAX_SECTIONS = 10;

type Start = Extract<AgentProcessStep, { kind: 'tool_start' }>;

/** What a task has done last, and what was running when it was stopped; "" for nothing. */
export const completedWork = (steps: readonly AgentProcessStep[]): string =>
  callsDone(steps).slice(-MAX_SECTIONS).join('\n\n');

/** The steps of a task that was cut off before they were stored, from what its model was told. */
export function stepsOf(messages: readonly ModelMessage[]): AgentProcessStep[] {
  const open: Start[] = [];
  return messages.flatMap(({ role, tool_calls: calls = [], content }): AgentProcessStep[] => {
    if (role !== 'tool') {
      const starts = calls.map(({ function: call }): Start => {
        return { kind: 'tool_start', toolName: call.name, args: parseJson(call.arguments ?? '') };
      });
      open.push(...starts);
      return starts;
    }
    // Results are matched by order alone: a tool message answers the oldest open call, and one
    // with no call before it is dropped.
    const start = open.shift();
    if (!start) return [];
    // Without a `data` of its own the content is kept whole as the result, and only an explicit
    // `success: false` counts as failed.
    const result = recordOf(typeof content === 'string' ? parseJson(content) : null);
    const data = result.data ?? content;
    return [{ kind: 'tool_complete', toolName: start.toolName, success: result.success !== false, data }];
  });
}

function callsDone(steps: readonly AgentProcessStep[]): string[] {
  const open: Start[] = [];
  const sections: string[] = [];
  for (const step of steps) {
    if (step.kind === 'tool_start') open.push(step);
    if (step.kind !== 'tool_complete' && step.kind !== 'tool_error') continue;
    // Taken out for failures too, or a later end without an id would get the wrong start.
    const start = takeStart(open, step.toolCallId);
    if (start && step.kind === 'tool_complete' && step.success) sections.push(sectionOf(start, step.data));
    // From 1000 to 56000 it ran 55 seconds. An error that lacks either time leaves no section.
    if (start?.at && step.kind === 'tool_error' && step.stoppedAt)
      sections.push(stoppedSection(start, step.stoppedAt - start.at));
  }
  return sections;
}

/** Records of earlier versions know the order only. */
function takeStart(open: Start[], toolCallId: string | undefined): Start | undefined {
  // An id that isn't found gives -1 and takes nothing. Without an id the oldest start goes, and an
  // empty list yields undefined.
  const at = toolCallId === undefined ? 0 : open.findIndex((start) => start.toolCallId === toolCallId);
  return at < 0 ? undefined : open.splice(at, 1)[0];
}

const argsOf = ({ args }: Start): JsonRecord => recordOf(typeof args === 'string' ? parseJson(args) : args);

function stoppedSection(start: Start, ms: number): string {
  const what = toolCard(start.toolName).main?.(argsOf(start)) || start.toolName;
  return `【停下时正在执行】${what}，已 ${Math.round(ms / 1000)} 秒`;
}

function sectionOf(start: Start, data: unknown): string {
  const { toolName } = start;
  const known = argsOf(start);
  // Strings go in as they are, since JSON would put quotes around them; null and undefined become
  // an empty text.
  const result = resultText(typeof data === 'string' ? data : data == null ? '' : JSON.stringify(data, null, 2));
  return toolCard(toolName).done?.(known, result) ?? `【已执行 ${toolName}】\n${result}`;
}
