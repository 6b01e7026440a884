import type { AgentHistoryEntry, Ms } from '../../../shell/store/shared/records';

const KEPT = 5;
/** Part of a task's steps that are results of tools, roughly. */
const RESULTS = 0.8;

/** The last entries behind a line that says what stood before them; `freed` results no longer go to the model. */
export function compacted(
  entries: readonly AgentHistoryEntry[],
  now: Ms,
): { entries: AgentHistoryEntry[]; freed: number } {
  const old = entries.slice(0, -KEPT);
  const kept = entries.slice(-KEPT);
  if (old.length === 0) return { entries: kept, freed: 0 };
  const works = old.filter((entry) => entry.type === 'process');
  const steps = works.reduce((sum, work) => sum + work.steps.length, 0);
  const content = `[已压缩] 之前的 ${old.length} 条消息（含 ${works.length} 个任务、${steps} 个工具调用）已压缩。`;
  return {
    entries: [{ type: 'message', role: 'system', content, timestamp: now }, ...kept],
    freed: Math.round(steps * RESULTS),
  };
}
