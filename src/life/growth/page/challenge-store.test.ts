/*
 * Tests the challenge store through its exported functions, with a fake clock and a test disk
 * under the store. The import of the disk stands first, so it is evaluated before the store
 * itself. Each test begins at nine in the morning on 1 March 2026 and moves the clock where days
 * matter. Devices are imitated by saving their data straight into the store.
 */
import '../../../shell/store/page/test-disk';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import { STORE_KEYS, type StoreKey } from '../../../shell/store/shared/keys';
import type { ChallengeEvent } from '../../../shell/store/shared/records';
import { getChallengeDef } from '../shared/challenge-definitions';
import { getAchievements, getEvents, getInstances, getProgress } from './challenge-records';
import * as challenges from './challenge-store';
import { restoredChallenge } from './restore-challenge';

/**
 * Taken from the real definition, so that a complete day stays complete when the items change.
 */
const ITEMS = getChallengeDef('self-drive-50')!.items.map(({ id }) => id);

// The times carry no zone and are therefore local, which lets the turn of the day be tested in any
// time zone.
beforeEach(() => {
  vi.useFakeTimers();
  vi.setSystemTime(new Date('2026-03-01T09:00:00'));
});
// Drops every key, so that a test doesn't start with the instances and events of the one before,
// and takes the spy off the disk.
afterEach(() => {
  for (const key of Object.keys(STORE_KEYS) as StoreKey[]) void Store.invalidate(key);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const start = (): string => challenges.startChallenge('self-drive-50').id;

/**
 * The day is given outright and may lie before the start or ahead of the clock. A shorter `items`
 * leaves the day incomplete.
 */
function finishDay(id: string, day: string, items = ITEMS): void {
  for (const item of items) challenges.recordItemEvent(id, item, 'complete', 'manual', day);
}

test('complete days make total and longest run, and unlock each achievement once', () => {
  vi.setSystemTime(new Date('2026-02-26T09:00:00'));
  const id = start();
  // What a phone still holds from before a restart.
  finishDay(id, '2026-02-25');
  for (const day of ['02-26', '02-27', '02-28', '03-01', '03-02', '03-03', '03-05']) finishDay(id, `2026-${day}`);
  // All items but the first, so 4 March is begun but not complete and breaks the run.
  finishDay(id, '2026-03-04', ITEMS.slice(1));
  // The total of 7 is 26, 27 and 28 February with 1, 2, 3 and 5 March; 25 February lies before the
  // start. The run of 6 goes from 26 February to 3 March, across the end of the month.
  expect(challenges.computeInstanceStats(id)).toEqual({ totalDays: 7, maxStreak: 6 });
  expect(challenges.checkAchievements(id).map(({ definitionId }) => definitionId)).toEqual(['self-drive-7-total']);
  // The second call finds the achievement among the unlocked ones and gives nothing new.
  expect(challenges.checkAchievements(id)).toEqual([]);
  // One item taken back makes 5 March incomplete, so the total falls to 6. The seal already earned
  // stays.
  challenges.recordItemEvent(id, ITEMS[0]!, 'uncomplete', 'manual', '2026-03-05');
  expect(challenges.computeInstanceStats(id).totalDays).toBe(6);
  expect(getAchievements()).toHaveLength(1);
});

test('what is begun or ticked in the night counts for the evening, and can be taken back', () => {
  // Half past midnight on 2 March still belongs to the evening of 1 March.
  vi.setSystemTime(new Date('2026-03-02T00:30:00'));
  const id = start();
  expect(challenges.findInstance(id)!.startDate).toBe('2026-03-01');
  const [item] = ITEMS;
  challenges.recordItemEvent(id, item!, 'complete');
  // By nine in the evening the default day is 2 March, so the same item is now checked on two
  // different days.
  vi.setSystemTime(new Date('2026-03-02T21:00:00'));
  challenges.recordItemEvent(id, item!, 'complete');
  const earned = () =>
    Store.load('lifeSimEvents', []).filter(({ valid, actionType }) => valid && actionType === 'challenge-checkin')
      .length;
  const both = earned();
  // Needs the explicit date, as the default would take back the check of 2 March.
  challenges.recordItemEvent(id, item!, 'uncomplete', 'manual', '2026-03-01');
  expect(earned()).toBe(both / 2);
  expect(challenges.getDailyState(id, '2026-03-02')).toEqual({ [item!]: true });
});

test('a seal that two devices have unlocked is one, and comes off', () => {
  const unlock = { definitionId: 'self-drive-7-total', instanceId: '', unlockedAt: '', equipped: true };
  const [here, there] = [
    { ...unlock, id: 'a', equippedOrder: 5 },
    { ...unlock, id: 'b', equippedOrder: 9 },
  ];
  void Store.save('userAchievements', [here, there, { ...here, id: 'c', definitionId: 'other' }]);
  // Of the two worn copies the one with order 9 stays, and 'c' is untouched because it belongs to
  // another achievement.
  expect(getAchievements().map(({ id }) => id)).toEqual(['b', 'c']);
  // Now both have order 5, and the earlier one in the list stays.
  void Store.save('userAchievements', [here, { ...here, id: 'd' }]);
  expect(getAchievements()).toEqual([here]);
});

test('a finished challenge that comes back stands beside the one that was begun since', () => {
  vi.setSystemTime(new Date('2026-01-01T09:00:00'));
  const id = start();
  finishDay(id, '2026-01-01');
  vi.setSystemTime(new Date('2026-03-01T09:00:00'));
  // Moves the check-in of January into the recycle bin and begins the same instance anew in March.
  challenges.resetInstance(id);
  finishDay(id, '2026-03-01');
  const [entry] = Store.load('trash', []);
  void Store.save(restoredChallenge(entry!.item as never)!);
  // The restored run and the new one each have a day of their own; check-ins mixed between them
  // would show up as other totals.
  const runs = getInstances().map((run) => [run.startDate, challenges.computeInstanceStats(run.id).totalDays]);
  expect(runs).toEqual([
    ['2026-01-01', 1],
    ['2026-03-01', 1],
  ]);
  // Bringing the old run back doesn't change which one the chat follows.
  expect(challenges.getActiveInstance()?.id).toBe(id);
});

test('check-ins from the phone count in the order in which they were made', () => {
  // Needed here for its listeners: they bring the day snapshots in line when events are saved
  // without `recordItemEvent`.
  challenges.bootstrap();
  const id = start();
  const here = challenges.recordItemEvent(id, 'read', 'complete');
  // Copies the local event with its `seq`, so these events can be told apart in time by
  // `recordedAt` alone.
  const there = (itemId: string, recordedAt: string): ChallengeEvent => ({ ...here, id: itemId, itemId, recordedAt });
  const earlier = { ...there('read', '2026-02-28T23:00:00.000Z'), eventType: 'item_uncomplete' as const };
  // The uncheck stands last in the log but was recorded first, so it must not undo the check of
  // 'read'.
  void Store.save('challengeEvents', [...getEvents(), there('plan', '2026-03-01T02:00:00.000Z'), earlier]);
  expect(challenges.getDailyState(id, '2026-03-01')).toEqual({ read: true, plan: true });
  void Store.save('challengeProgress', { [id]: {} }); // the phone's snapshots, older than its log
  // The log wins: saving the empty snapshots makes the listener replay them from the events.
  expect(challenges.getDailyState(id, '2026-03-01')).toEqual({ read: true, plan: true });
});

test('a reset empties the running challenge, keeps its seals and leaves what the recycle bin needs', () => {
  const id = start();
  finishDay(id, '2026-02-28');
  // Events and snapshots are read before the reset, to be compared with what lands in the bin.
  const events = getEvents();
  const progress = getProgress()[id]!;
  vi.setSystemTime(new Date('2026-03-09T09:00:00'));
  expect(challenges.resetInstance(id).startDate).toBe('2026-03-09');
  // Log and snapshots are empty, yet the instance keeps its id and the chat still follows it.
  expect([getEvents(), getProgress(), challenges.getActiveInstance()?.id]).toEqual([[], {}, id]);
  expect(Store.load('trash')).toMatchObject([
    { type: 'challengeReset', label: '挑战 的重置前进度', item: { instanceId: id, progress, events } },
  ]);
  challenges.completeInstance(id);
  expect(() => challenges.resetInstance(id)).toThrow('只有进行中的挑战可以重置');
});

test('after its last day a challenge has ended, with what was reached, until it is begun anew', () => {
  const id = start();
  // The 50 days from 1 March end on 19 April. A check-in on the 18th counts, and the one on the
  // 20th below falls outside.
  finishDay(id, '2026-04-18');
  expect(challenges.getActiveInstance()?.id).toBe(id);
  finishDay(id, '2026-04-20');
  vi.setSystemTime(new Date('2026-04-19T23:59:00'));
  // One minute before midnight on day 50 the challenge is still running.
  expect(challenges.getActiveInstances()).toHaveLength(1);
  // At four in the morning the night no longer belongs to 19 April, so the last day is over.
  vi.setSystemTime(new Date('2026-04-20T04:00:00'));
  expect([challenges.getActiveInstances(), challenges.getActiveInstance()]).toEqual([[], null]);
  // Ending writes nothing: the stored status stays 'active', and the date alone makes the
  // difference.
  expect(challenges.findInstance(id)!.status).toBe('active');
  expect(challenges.computeInstanceStats(id).totalDays).toBe(1);
  challenges.resetInstance(id);
  expect(challenges.getActiveInstance()?.id).toBe(id);
  // The run begun anew on 20 April ended on 8 June. The three new ones take all places, so a reset
  // of the ended one would make a fourth.
  vi.setSystemTime(new Date('2026-07-01T09:00:00'));
  for (const _ of [1, 2, 3]) start();
  expect(() => challenges.resetInstance(id)).toThrow('最多同时进行 3 个挑战');
});

test('three challenges run at most, and the chat follows one that does', () => {
  const ids = [start(), start(), start()];
  expect(start).toThrow('最多同时进行 3 个挑战');
  // The third was begun last, so the chat follows it. Abandoning it leaves the chat without a
  // challenge until `bootstrap` chooses the first that is running.
  challenges.abandonInstance(ids[2]!);
  expect(challenges.getActiveInstance()).toBeNull();
  challenges.bootstrap();
  expect(challenges.getActiveInstance()?.id).toBe(ids[0]);
});

test('the start leaves absent keys absent', () => {
  // Listens to all keys. The active id is not among those written, because without a running
  // challenge it would be the empty value that is read anyway.
  const written: string[] = [];
  const stop = Store.on('*', (key) => written.push(key));
  challenges.bootstrap();
  stop();
  expect(written).toEqual(['userData', 'userAchievements']);
});

test('day snapshots that the disk refuses are not tried for ever', async () => {
  const id = start();
  challenges.recordItemEvent(id, 'read', 'complete');
  // Leaves the log ahead of the snapshots, so that `bootstrap` has something to write, which the
  // disk then refuses.
  await Store.save('challengeProgress', {});
  disk.refused.add('challengeProgress');
  const tries = vi.spyOn(disk.refused, 'has');
  challenges.bootstrap();
  await vi.advanceTimersByTimeAsync(1000);
  // The bound leaves room for a few writes of other keys and still catches a loop of saving,
  // taking back and saving again.
  expect(tries.mock.calls.length).toBeLessThan(20);
  disk.refused.clear();
});
