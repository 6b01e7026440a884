// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { restoredChallenge } from './restore-challenge';

test('a challenge gets its past back and keeps what happened since', () => {
  void Store.save('challengeProgress', { c: { today: {} } } as never);
  void Store.save('challengeEvents', [{ id: 'new' }] as never);
  void Store.save('challengeInstances', [{ id: 'c', startDate: '2026-03-10' }] as never);
  // Without a `definitionId` the challenge cannot count as ended, so this follows the path that
  // merges into the present instance.
  const instance = { id: 'c', startDate: '2026-03-01' };
  // "new" is also among the stored events and must not come back twice.
  const events = [{ id: 'a' }, { id: 'b' }, { id: 'new' }];
  const before = { instanceId: 'c', instance, progress: { yesterday: {} }, events };
  // Progress already stored under "c" wins over the snapshot's, so "yesterday" stays out. The
  // earlier start date returns, and a missing `completedAt` becomes null.
  expect(restoredChallenge(before as never)).toEqual({
    challengeProgress: { c: { today: {} } },
    challengeEvents: [{ id: 'new' }, { id: 'a' }, { id: 'b' }],
    challengeInstances: [{ id: 'c', startDate: '2026-03-01', completedAt: null }],
  });
});

test.each([
  ['first', ['2026-03-01', '2026-03-05']],
  ['last', ['2026-03-05', '2026-03-01']],
])('of several restarts the first may be taken back %s', (_, startDates) => {
  void Store.save('challengeInstances', [{ id: 'c', startDate: '2026-03-10' }] as never);
  // Each result is stored before the next restart is taken back. Starting from 03-10, one order
  // goes straight to 03-01 and then ignores 03-05; the other passes through 03-05 to 03-01.
  for (const startDate of startDates) {
    const restart = { instanceId: 'c', instance: { id: 'c', startDate }, progress: null, events: [] };
    void Store.save('challengeInstances', restoredChallenge(restart as never)!.challengeInstances!);
  }
  expect(Store.load('challengeInstances')).toMatchObject([{ startDate: '2026-03-01' }]);
});
