// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { afterEach, expect, test, vi } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import type { RepeatRule } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { addedTask } from '../shared/tasks';
import { followDueTasks } from './due-tasks';

// Fake timers would otherwise stay installed after a test.
afterEach(() => vi.useRealTimers());

test('each task is told once, at its time; those without one together in the morning', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T08:30:20') });
  // Replaces the real toast, so that the tests can read the notice from its second argument.
  const toast = vi.spyOn(Motion, 'toast').mockReturnValue(() => {});
  const told = (): string[] => toast.mock.calls.map(([, text]) => text!);
  const due = (id: string, time: string | null) => ({
    ...addedTask([], { text: id, period: 'daily', dueDate: '2026-12-10', time }, 1),
    id,
  });
  // 07:00 has passed when the clock starts at 08:30:20, so that task must never be told. The last
  // text has 100 characters and is cut to 60, which is 30 repeats.
  void Store.save('tasks', [
    due('早起', '07:00'),
    due('交房租', null),
    due('买菜', null),
    due('报名'.repeat(50), '20:00'),
  ]);
  followDueTasks();
  await vi.advanceTimersByTimeAsync(35 * 60_000);
  expect(told()).toEqual(['今天要做的事：交房租、买菜']);
  // Runs to 09:05:20 the next day: the tasks without a time are not told a second time.
  await vi.advanceTimersByTimeAsync(24 * 60 * 60_000);
  expect(told()).toEqual(['今天要做的事：交房租、买菜', `${'报名'.repeat(30)}…：说好 20:00 做的，时间到啦`]);
});

test('what is due in one minute stands in one notice, and a time without a day is the next one', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T20:30:20') });
  // spyOn gives back the spy that the first test set, so its recorded calls are cleared.
  const toast = vi.spyOn(Motion, 'toast').mockClear();
  const at = (id: string, time: string, repeat: RepeatRule | null = null) => ({
    ...addedTask([], { text: id, period: 'daily', repeat }, 1),
    id,
    time,
  });
  void Store.save('tasks', [at('收衣服', '08:00'), at('吃药', '21:00', { type: 'daily', interval: 1 })]);
  followDueTasks();
  // At 20:30, 08:00 is already over and gets tomorrow, while 21:00 still fits today. This happens
  // before the first timer runs.
  expect(Store.load('tasks')!.map(({ dueDate }) => dueDate)).toEqual(['2026-12-11', '2026-12-10']);
  // From a phone.
  void Store.save('tasks', [...Store.load('tasks')!, at('关窗', '21:00'), at('遛狗', '21:00'), at('倒垃圾', '21:00')]);
  // Ends at 20:30:20 on the 12th, so 21:00 comes twice, and the second time only the daily task is
  // due again.
  await vi.advanceTimersByTimeAsync(48 * 60 * 60_000);
  expect(toast.mock.calls.map(([, text]) => text)).toEqual([
    '说好 21:00 做的，时间到啦：吃药、关窗、遛狗、倒垃圾',
    '收衣服：说好 08:00 做的，时间到啦',
    '吃药：说好 21:00 做的，时间到啦',
  ]);
});
