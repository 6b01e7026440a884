import type { RunningTasks } from '../../../../shell/start/main/context';

/** Disks tell times a little late or early. */
const MARGIN_MS = 1000;

/** Tells of a moment whether the agent was at work then, in this run. */
export function workTimes(tasks: Pick<RunningTasks, 'any' | 'changed'>, now = Date.now): (moment: number) => boolean {
  const times: { from: number; to: number }[] = [];
  tasks.changed.add(() => {
    const last = times.at(-1);
    const isKnown = last?.to === Number.POSITIVE_INFINITY;
    if (tasks.any && !isKnown) times.push({ from: now(), to: Number.POSITIVE_INFINITY });
    if (!tasks.any && isKnown) last.to = now();
  });
  return (moment) => times.some(({ from, to }) => moment > from - MARGIN_MS && moment < to + MARGIN_MS);
}
