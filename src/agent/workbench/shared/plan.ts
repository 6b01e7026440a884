import { parseJson, recordOf } from '../../../base/data/shared/objects';
import type { View } from '../../tools/shared/tool-card';
import { argsOf, type Outcome } from './call-views';

/** As the model sends it: nothing of it is certain. */
export interface PlanItem {
  content: string;
  /** "pending", "in_progress" or "completed". */
  status: string;
  /** Shown while the item is being worked on. */
  activeForm?: string;
}

/** The plan that a call hands over; null for calls without one. */
export function planOf(toolName: string, args: unknown): readonly unknown[] | null {
  const todos = toolName === 'todo_write' && argsOf(args)?.todos;
  return Array.isArray(todos) && todos.length > 0 ? todos : null;
}

export function planProgress(items: readonly PlanItem[]): string {
  const count = (wanted: string): number => items.filter(({ status }) => status === wanted).length;
  const [done, doing] = [count('completed'), count('in_progress')];
  if (done === items.length) return `全部完成 ${done}/${done}`;
  return `${done}/${items.length}${doing > 0 ? ` · ${doing} 项进行中` : ''}`;
}

/** What there is to say about a call that changed the plan. */
export function todoResult({ success, error, data }: Outcome): View | null {
  if (!success) return error ? { line: error.split('\n')[0]!, tone: 'fail' } : null;
  const { warning } = recordOf(typeof data === 'string' ? parseJson(data) : data);
  return warning ? { line: String(warning), tone: 'warn' } : null;
}
