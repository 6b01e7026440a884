import { recordsOf } from '../../../base/data/shared/objects';
import { argsOf } from './call-views';

/** As the model sends it: nothing of it is certain. */
export interface PlanItem {
  content: string;
  /** "pending", "in_progress" or "completed". */
  status: string;
  /** Shown while the item is being worked on. */
  activeForm?: string;
}

/** The plan that a call hands over; null for calls without one. */
export function planOf(toolName: string, args: unknown): PlanItem[] | null {
  const items = toolName === 'todo_write' ? recordsOf<PlanItem>(argsOf(args)?.todos) : [];
  return items.length > 0 ? items : null;
}

export function planProgress(items: readonly PlanItem[]): string {
  const count = (wanted: string): number => items.filter(({ status }) => status === wanted).length;
  const [done, doing] = [count('completed'), count('in_progress')];
  if (done === items.length) return `全部完成 ${done}/${done}`;
  return `${done}/${items.length}${doing > 0 ? ` · ${doing} 项进行中` : ''}`;
}
