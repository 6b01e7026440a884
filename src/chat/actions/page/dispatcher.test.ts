// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { eveningDay } from '../../../base/data/shared/dates';
import { registerAccounting } from '../../../life/accounting/page/register';
import { registerCalendar } from '../../../life/calendar/page/register';
import { registerGrowth } from '../../../life/growth/page/register';
import { registerMemo } from '../../../life/memo/page/register';
import { addTask } from '../../../life/memo/page/task-records';
import { registerStickyNotes } from '../../../life/sticky-notes/page/register';
import { modules } from '../../../shell/modules/page/modules';
import { disk } from '../../../shell/store/page/test-disk';
import { carryOut } from './dispatcher';

// Runs once, ahead of both tests, so every case below works with the same registered tools.
for (const register of [registerMemo, registerAccounting, registerGrowth, registerCalendar, registerStickyNotes])
  register();

test('an action is done once the disk has it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // From here a write of `diaries` fails while other keys are still stored, which lets one card
  // hold both outcomes.
  disk.refused.add('diaries');
  const actions = [
    { type: 'add_diary', content: '下雪了' },
    { type: 'set_nickname', nickname: '小满' },
    { type: 'fly' },
  ];
  // Three paths end here: the diary's handler threw nothing but its write wasn't kept, so
  // `carryOut` supplies the reason; the nickname was kept, hence null; `fly` has no kind, so the
  // message comes from `meaningOf`.
  expect(await carryOut(actions, new Date())).toEqual(['没能存下来', null, '还不会做这件事']);
  expect(disk.stored.get('userName')).toBe('小满');
  // A refusal left standing would make the `add_diary` row of the next test answer with a problem
  // instead of null.
  disk.refused.clear();
});

// Each row holds an action, the event it must earn and the details that must be among the event's
// own. The keyword 房租 has to come back as the full title 交房租.
test.each([
  [{ type: 'add_diary', content: '今天下了一整天的大雪' }, 'diary', {}],
  [{ type: 'complete_task', text: '房租' }, 'task-complete', { title: '交房租' }],
  [{ type: 'batch_move_tasks', action: 'mark_all_done', tasks: ['all'] }, 'task-complete', { title: '交房租' }],
  [{ type: 'check_in' }, 'mood', { date: eveningDay() }],
  [{ type: 'record_mood', mood: 'calm' }, 'mood', { mood: 'calm' }],
  [{ type: 'add_sticky', title: '买菜' }, 'sticky-note', { title: '买菜' }],
  [{ type: 'set_budget', amount: 2500 }, 'budget-category', { amount: 2500 }],
] as const)('%j earns what the same earns by hand', async (action, earned, details) => {
  const addEvent = vi.spyOn(modules.LifeSim!, 'addEvent');
  // Added again for each row, because the `complete_task` row uses one up and the row after it
  // needs another.
  addTask('交房租', 'monthly');
  expect(await carryOut([action], new Date())).toEqual([null]);
  expect(addEvent).toHaveBeenCalledWith(earned, expect.any(String), expect.objectContaining(details));
  // Drops the spy with its recorded calls; otherwise the second `task-complete` row could pass on
  // the call of the first.
  vi.restoreAllMocks();
});
