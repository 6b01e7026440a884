import type { Dispose } from '../../../base/data/shared/disposers';
import type { MainContext } from '../../../shell/start/main/context';

const running = new WeakMap<object, Set<{ stop(): void }>>();

/** Has a run stopped when the application quits or all data are cleared; the stopper says that it has ended by itself. */
export function stopWithAll({ life }: Pick<MainContext, 'life'>, run: { stop(): void }): Dispose {
  let runs = running.get(life);
  if (!runs) {
    const all = new Set<{ stop(): void }>();
    runs = all;
    running.set(life, all);
    life.onEnd.push(() => {
      for (const each of all) each.stop();
    });
  }
  runs.add(run);
  return () => runs.delete(run);
}
