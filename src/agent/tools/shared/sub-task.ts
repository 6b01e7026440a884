import { isRecord } from '../../../base/data/shared/objects';

/** What a sub-agent is to do: a task stands in a call as a record, or as its text alone. */
export const promptOf = (task: unknown): unknown => (isRecord(task) ? task.prompt : task);
