// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { followDueDays } from './placards';

test('what is due waits for the end of the quiet hours and for the companion, and is told once a day', () => {
  vi.useFakeTimers({ now: new Date('2026-03-11T07:58') });
  const emit = vi.fn();
  modules.PetBus = { emit } as unknown as typeof modules.PetBus;
  // Task a is ten days overdue and b is due today, so each placard counts one.
  const due = (id: string, dueDate: string) => ({ id, text: id, completed: false, dueDate }) as never;
  void Store.save('tasks', [due('a', '2026-03-01'), due('b', '2026-03-11')]);
  void Store.save('floatVisible', false);
  followDueDays();
  // Three of the minute checks pass, up to 08:01. The companion is still hidden, which alone holds
  // both back.
  vi.advanceTimersByTime(180_000);
  expect(emit).not.toHaveBeenCalled();
  void Store.save('floatVisible', true);
  // Showing the companion triggers nothing by itself; the next minute check does. The checks after
  // it stay silent, as the day is already marked.
  vi.advanceTimersByTime(180_000);
  expect(emit.mock.calls).toEqual([
    ['placard_task', { count: 1 }],
    ['placard_today', { count: 1 }],
  ]);
  emit.mockClear();
  vi.advanceTimersByTime(24 * 3_600_000);
  // A day later b is overdue as well: the count is 2 and nothing is due today.
  expect(emit.mock.calls).toEqual([['placard_task', { count: 2 }]]);
});
