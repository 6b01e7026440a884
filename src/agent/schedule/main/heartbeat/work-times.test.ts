/*
 * Drives workTimes with a clock set by hand and a registry in memory; a second start stands for
 * the restart and reads the spans that the first has saved.
 */
import { expect, test } from 'vitest';
import { RunningTasks } from '../../../../shell/start/main/context';
import type { AnyStoreValue } from '../../../../shell/store/shared/keys';
import { workTimes } from './work-times';

test('when the agent was at work is known after a restart, too, and what was cut off ended with it', () => {
  let registry: AnyStoreValue<'heartbeatRegistry'> | null = null;
  let now = 100_000;
  const store = {
    read: () => registry,
    update: (_key: string, change: (value: typeof registry) => typeof registry) => {
      registry = change(registry);
    },
  };
  const start = () => {
    const tasks = new RunningTasks();
    return { tasks, wasAtWork: workTimes(tasks, store as never, () => now) };
  };
  const first = start();
  const end = first.tasks.begin();
  now = 200_000;
  end();
  now = 300_000;
  first.tasks.begin();
  now = 400_000;
  const { wasAtWork } = start();
  now = 500_000;
  // 150_000 lies in the finished span from 100_000 to 200_000, 350_000 in the one begun at
  // 300_000, which the restart closes at 400_000.
  expect([50_000, 150_000, 250_000, 350_000, 450_000].filter(wasAtWork)).toEqual([150_000, 350_000]);
});
