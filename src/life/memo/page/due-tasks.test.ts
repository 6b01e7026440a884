// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { addedTask } from '../shared/tasks';
import { followDueTasks } from './due-tasks';

test('each task is told once, at its time; those without one together in the morning', async () => {
  vi.useFakeTimers({ now: new Date('2026-12-10T08:30:20') });
  const toast = vi.spyOn(Motion, 'toast').mockImplementation(() => {});
  const told = (): string[] => toast.mock.calls.map(([, text]) => text!);
  const due = (id: string, time: string | null) => ({
    ...addedTask([], { text: id, period: 'daily', dueDate: '2026-12-10', time }, 1),
    id,
  });
  void Store.save('tasks', [
    due('早起', '07:00'),
    due('交房租', null),
    due('买菜', null),
    due('报名'.repeat(50), '20:00'),
  ]);
  followDueTasks();
  await vi.advanceTimersByTimeAsync(35 * 60_000);
  expect(told()).toEqual(['今天要做的事：交房租、买菜']);
  await vi.advanceTimersByTimeAsync(24 * 60 * 60_000);
  expect(told()).toEqual(['今天要做的事：交房租、买菜', `${'报名'.repeat(30)}…：说好 20:00 做的，时间到啦`]);
  vi.useRealTimers();
});
