import { attempt } from '../../../base/data/shared/attempt';
import type { MainContext } from '../../start/main/context';
import { nothingGoesBefore } from '../shared/expiry';

/** Whether the date can be trusted with what it says to be old. Whoever removes such things for good asks first. */
export function isDateSure({ store, now }: Pick<MainContext, 'store' | 'now'>): boolean {
  const time = now().getTime();
  const clock = attempt('[main] 读取上次使用的时间', () => store.read('trashClock') ?? { usedAt: time, keptUntil: 0 });
  return clock !== undefined && time >= nothingGoesBefore(clock, time);
}
