import type { TaskRecord } from '../../../shell/store/shared/records';

/** Marks the tasks of the user's list that were taken over from a plan of the agent. */
export const SOURCE = 'agent-plan';
export const SOURCE_LABEL = 'Agent 计划';

export const normalizeContent = (content: unknown): string => String(content ?? '').trim();

/** Tasks that the user wrote don't count, even with the same text. */
export function isTransferred(tasks: readonly TaskRecord[], content: unknown): boolean {
  const wanted = normalizeContent(content);
  return wanted !== '' && tasks.some(({ source, text }) => source === SOURCE && text === wanted);
}

/** What is to be written, each text once, and what stands in the list already. */
export function planTransfer(
  tasks: readonly TaskRecord[],
  contents: readonly unknown[],
): { add: string[]; skip: string[] } {
  const add: string[] = [];
  const skip: string[] = [];
  for (const text of contents.map(normalizeContent).filter(Boolean))
    (add.includes(text) || isTransferred(tasks, text) ? skip : add).push(text);
  return { add, skip };
}
