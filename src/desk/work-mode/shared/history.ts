import type { wmNode } from '../../../shell/store/shared/records/desk';

export const UNDO_LIMIT = 50;

/** A project's nodes as they were before a change. They are never changed in place, so the former list is all it takes. */
interface HistoryEntry {
  projectId: string;
  nodes: readonly wmNode[];
}

/** Of all projects together, the newest last. */
export interface History {
  undo: readonly HistoryEntry[];
  redo: readonly HistoryEntry[];
}

export const NO_HISTORY: History = { undo: [], redo: [] };

export function recordChange({ undo }: History, before: HistoryEntry): History {
  return { undo: [...undo, before].slice(-UNDO_LIMIT), redo: [] };
}

/**
 * One step back, or with `redo` forward again; `now` is what the shown project holds. Undefined where there is none, also
 * while the newest step belongs to another project.
 */
export function step(
  history: History,
  direction: keyof History,
  now: HistoryEntry,
): { history: History; nodes: readonly wmNode[] } | undefined {
  const entry = history[direction].at(-1);
  if (entry?.projectId !== now.projectId) return undefined;
  const opposite = direction === 'undo' ? 'redo' : 'undo';
  const next = { [direction]: history[direction].slice(0, -1), [opposite]: [...history[opposite], now] };
  return { history: { ...history, ...next }, nodes: entry.nodes };
}

/** Without the steps of projects whose cards have been changed otherwise: they would take that change along. */
export function stillFitting({ undo, redo }: History, isChanged: (projectId: string) => boolean): History {
  const fits = ({ projectId }: HistoryEntry): boolean => !isChanged(projectId);
  return { undo: undo.filter(fits), redo: redo.filter(fits) };
}
