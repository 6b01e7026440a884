import type { RunningTasks } from '../../../../shell/start/main/context';
import type { StoreFiles } from '../../../../shell/store/main/store-files';
import type { HeartbeatRegistry } from '../../../../shell/store/shared/records';

/** Disks tell times a little late or early. */
const MARGIN_MS = 1000;
/** More than there are between two looks at the workspace. */
const KEPT = 50;

/** Tells of a moment whether the agent was at work then, also before a restart. What was cut off ended with that at the latest. */
export function workTimes(
  tasks: Pick<RunningTasks, 'any' | 'changed'>,
  store: Pick<StoreFiles, 'read' | 'update'>,
  now = Date.now,
): (moment: number) => boolean {
  const startedAt = now();
  const { agentWork = [] } = (store.read('heartbeatRegistry') ?? {}) as HeartbeatRegistry;
  const times = agentWork.map(({ from, to = startedAt }): { from: number; to?: number } => ({ from, to }));
  tasks.changed.add(() => {
    const last = times.at(-1);
    const isKnown = last !== undefined && last.to === undefined;
    if (tasks.any === isKnown) return;
    if (isKnown) last.to = now();
    else times.push({ from: now() });
    store.update('heartbeatRegistry', (stored) => ({ ...stored, agentWork: structuredClone(times.slice(-KEPT)) }));
  });
  return (moment) =>
    times.some(({ from, to = Number.POSITIVE_INFINITY }) => moment > from - MARGIN_MS && moment < to + MARGIN_MS);
}
