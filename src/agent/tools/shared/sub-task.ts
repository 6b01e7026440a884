import { isRecord } from '../../../base/data/shared/objects';
import { trimmed } from '../../../base/data/shared/text';

/** What a sub-agent is to do: a task stands in a call as a record, with all that it has to know, or as its text alone. */
export function promptOf(task: unknown): unknown {
  if (!isRecord(task) || !trimmed(task.prompt)) return isRecord(task) ? task.prompt : task;
  const { prompt, ...more } = task;
  const told = Object.entries(more).map(
    ([name, value]) => `${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`,
  );
  return [prompt, ...told].join('\n\n');
}
