/*
 * Runs the growth engine on a Store over a test disk, with the clock and the random draws held
 * still. The helpers move the day, report behaviours and read back points, so each test follows
 * one rule from a report to the stored log and levels. Both survive from step to step within a
 * test and are invalidated after it, which makes the order of the lines in a test matter.
 */
import '../../../shell/store/page/test-disk';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { ActionType } from '../shared/action-rules';
import type { GrowthStats } from '../shared/attributes';
import * as growth from './growth-engine';

const KEYS = [
  ...(['lifeSimStats', 'lifeSimEvents', 'lifeSimMilestones', 'checkInData'] as const),
  ...(['diaries', 'tasks', 'challengeEvents'] as const),
];

beforeEach(() => {
  vi.useFakeTimers();
  // At 0.99 a finished task draws no bonus and gives three events; tests that want the bonus lower
  // it to 0.1.
  vi.spyOn(Math, 'random').mockReturnValue(0.99);
  goTo('2025-03-10');
});
afterEach(() => {
  for (const key of KEYS) void Store.invalidate(key);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Without a zone the time is local, so the engine's local day is the given one wherever the tests
 * run.
 */
const goTo = (day: string): void => void vi.setSystemTime(new Date(`${day}T09:00:00`));
const earn = (action: ActionType, source: string) => growth.addEvent(action, source, {} as never);
const diary = (id: string, length: number) => growth.addEvent('diary', id, { length, date: '2025-03-10' });
const exp = (attr: keyof GrowthStats): number => growth.getStats()[attr].exp;
/**
 * Gains without a reason vanish here, as flatMap drops the empty arrays; an empty result means
 * that no bonus was drawn.
 */
const reasons = (gains: growth.Gain[]) => gains.flatMap(({ reason }) => reason ?? []);

test('a behaviour reported again on its day replaces the first, and draws its bonus anew', () => {
  expect(reasons(diary('d1', 120))).toEqual(['深度反思']);
  expect(exp('wisdom')).toBe(2);
  // The second report takes the first one's place: wisdom ends at 1, the plain point, not at 2 +
  // 1.
  expect(reasons(diary('d1', 40))).toEqual([]);
  expect(exp('wisdom')).toBe(1);
  expect(diary('d2', 200)).toEqual([]); // one diary counts on a day
  goTo('2025-03-11');
  expect(diary('d1', 40)).toHaveLength(3);
});

test('five tasks count on a day whatever their bonuses, and a sixth earns nothing', () => {
  const finish = (task: number) => earn('task-complete', `t${task}`);
  vi.mocked(Math.random).mockReturnValue(0.1);
  expect(reasons(finish(1))).toEqual(['执行力']);
  vi.mocked(Math.random).mockReturnValue(0.99);
  // The first task gave four events with its bonus, the next four give three each. The cap counts
  // tasks, not events, so it is the sixth that gets nothing.
  expect([2, 3, 4, 5, 6].map((task) => finish(task).length)).toEqual([3, 3, 3, 3, 0]);
});

test('what was done here and on the phone counts together, and the same thing once', () => {
  growth.followOtherDevices();
  for (const task of ['t1', 't2']) earn('task-complete', task);
  // The phone's tasks are copies of the three events of t1 under other ids and sources. t2 is thus
  // in both logs, as different events of the same behaviour.
  const there = ['t2', 't3', 't4', 't5', 't6'].flatMap((sourceId) =>
    growth
      .getEvents()
      .slice(0, 3)
      .map((event) => ({ ...event, id: sourceId + event.attribute, sourceId })),
  );
  const level = { level: 1, exp: 5 };
  void Store.save('lifeSimStats', { ...growth.getStats(), wisdom: level });
  // The joined log holds t1 to t6, with t2 twice. At one point a task wisdom is 6, not 7, and the
  // 5 from the saved levels doesn't stand.
  void Store.save('lifeSimEvents', [...growth.getEvents(), ...there]);
  expect([exp('wisdom'), exp('composure'), exp('wealth')]).toEqual([6, 6, 0]);
  growth.removeEvent('task-complete', 't2');
  expect(exp('wisdom')).toBe(5);
});

test('what a deleted record had earned comes back with it, and only that', async () => {
  await keeping(() => earn('task-complete', 't1')).kept;
  // Leaves withdrawn events of the same source from before the deletion. Restoring must not revive
  // them, or t1 would count twice.
  growth.removeEvent('task-complete', 't1', '2025-03-10');
  await keeping(() => earn('task-complete', 't1')).kept;
  const before = growth.getStats();
  for (const _ of ['once', 'twice']) {
    growth.invalidateEventsBySource('task-complete', 't1');
    expect(exp('wisdom')).toBe(0);
    growth.restoreEventsBySource('task-complete', 't1');
    // The second restore finds nothing left to bring back and must not add the points again.
    growth.restoreEventsBySource('task-complete', 't1');
    expect(growth.getStats()).toEqual(before);
  }
  expect(growth.getRecentEvents(1)).toHaveLength(3);
});

test('a profile may lack whatever another edition had nothing to say about', () => {
  // `health` is null here, not absent. Spreading null adds nothing, so the empty measures show
  // through.
  void Store.save('lifeSimProfile', { identity: '学生', health: null } as never);
  expect(growth.getProfile()).toMatchObject({ learning: '', identity: '学生', health: { height: null, weight: null } });
});

test('a behaviour is withdrawn on its own day, or wherever its record is deleted, with its bonus', async () => {
  vi.mocked(Math.random).mockReturnValue(0.1);
  await keeping(() => earn('task-complete', 't1')).kept;
  goTo('2025-03-11');
  // The task was done on the 10th, so withdrawing it for the 11th changes nothing.
  growth.removeEvent('task-complete', 't1', '2025-03-11');
  expect(exp('strength')).toBe(1);
  // A deletion names no day and reaches the events of the 10th, the bonus among them. They stay in
  // the log as invalid, and the milestone stays too.
  growth.invalidateEventsBySource('task-complete', 't1');
  expect(exp('strength')).toBe(0);
  expect(growth.getEvents().map(({ valid }) => valid)).toEqual([false, false, false, false]);
  expect(growth.getMilestones().map(({ key }) => key)).toContain('first_task');
});

test('levels rise over their border, never fall, and end at 30', () => {
  const wealth = (level: number, points: number) =>
    Store.save('lifeSimStats', { ...growth.getStats(), wealth: { level, exp: points } });
  // The streak earns 2 wealth: 9 + 2 = 11 passes the border of 10 and leaves level 2 with 1 point.
  // Taking the 2 back stops at 0 points instead of returning to level 1.
  void wealth(1, 9);
  earn('accounting-streak-7', 's1');
  expect(growth.getStats().wealth).toEqual({ level: 2, exp: 1 });
  growth.invalidateEventsBySource('accounting-streak-7', 's1');
  expect(growth.getStats().wealth).toEqual({ level: 2, exp: 0 });
  // 289 + 2 carries level 29 over its border; at level 30 no points are kept.
  void wealth(29, 289);
  earn('accounting-streak-7', 's2');
  expect(growth.getStats().wealth).toEqual({ level: 30, exp: 0 });
});

test('a failed write leaves the stored values as they were', () => {
  diary('d1', 120);
  const [events, stats] = [Store.load('lifeSimEvents'), Store.load('lifeSimStats')];
  // The loaded objects are compared with a copy from before the withdrawal. Compared with
  // themselves they would look equal even if the engine had changed them in place.
  const before = structuredClone([events, stats]);
  growth.invalidateEventsBySource('diary', 'd1');
  expect([events, stats]).toEqual(before); // the objects that a rollback puts back
});

test('unknown actions earn nothing', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // `constructor` exists on every plain object through its prototype, so a bare lookup in the
  // rules would find something. The rule must be the table's own.
  expect(earn('constructor' as ActionType, 'x')).toEqual([]);
  expect(growth.getEvents()).toEqual([]);
});

test('the growth force follows the last seven days, and is 35 without any', async () => {
  expect(growth.getGrowthForce()).toBe(35);
  for (const day of ['2025-03-08', '2025-03-09', '2025-03-10']) {
    goTo(day);
    await keeping(() => earn('accounting-streak-7', day)).kept;
  }
  // wealth 6 of 10 points, one of five attributes; three days in a row; one kind of behaviour
  expect(growth.getGrowthForce()).toBeCloseTo(50 + 12 + 6 + 3);
  // The sum is 71, past both borders.
  expect(growth.getMilestones().map(({ key }) => key)).toEqual(['growth_force_50', 'growth_force_70']);
  // Two days after the last behaviour the run is broken and the decay is 5. By the 20th the week
  // holds no events, and the decay is 15.
  goTo('2025-03-12');
  expect([growth.getConsecutiveActiveDays(), growth.getInactivityDecay()]).toEqual([0, 5]);
  goTo('2025-03-20');
  expect([growth.getRecentEvents().length, growth.getInactivityDecay()]).toEqual([0, 15]);
});

test('records from before the first growth become experience once', () => {
  growth.init();
  expect(Store.load('lifeSimEvents')).toBeUndefined();
  const diaries = [...Array(100).keys()].map((id) => ({ id: `diary_${id}`, date: '', content: '', timestamp: 0 }));
  void Store.save('diaries', [...diaries, { ...diaries[0]!, id: 'petdiary_1' }]);
  void Store.save('challengeEvents', [{ eventType: 'item_complete' }] as never);
  // The first `init` above found no records and saved nothing, so it could still run here. The one
  // after this finds growth and leaves the log alone.
  growth.init();
  growth.init();
  expect(growth.getEvents().map(({ attribute, value }) => [attribute, value])).toEqual([
    ['experience', 450],
    ['strength', 2],
    ['experience', 2],
  ]);
});
