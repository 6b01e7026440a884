// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { restoredChallenge } from './restore-challenge';

test('a challenge gets its past back and keeps what happened since', () => {
  void Store.save('challengeProgress', { c: { today: {} } } as never);
  void Store.save('challengeEvents', [{ id: 'new' }] as never);
  void Store.save('challengeInstances', [{ id: 'c', startDate: 'now' }] as never);
  const instance = { id: 'c', startDate: 'then' };
  const events = [{ id: 'a' }, { id: 'b' }, { id: 'new' }];
  const before = { instanceId: 'c', instance, progress: { yesterday: {} }, events };
  expect(restoredChallenge(before as never)).toEqual({
    challengeProgress: { c: { today: {} } },
    challengeEvents: [{ id: 'new' }, { id: 'a' }, { id: 'b' }],
    challengeInstances: [{ id: 'c', startDate: 'then', completedAt: null }],
  });
});
