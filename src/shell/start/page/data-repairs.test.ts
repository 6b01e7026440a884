// @vitest-environment jsdom
import '../../store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { Store } from '../../store/page/store';
import { disk } from '../../store/page/test-disk';
import { dropRetiredExercise, moveNameOutOfProfile } from './data-repairs';

// Columns are the profile, the name before, the name after and what is left of the profile. An
// existing name wins, and the old one is dropped all the same. Two empty names count as none, so
// the last profile stays untouched.
test.each([
  [{ name: ' 小满 ', city: '杭州' }, '', '小满', { city: '杭州' }],
  [{ nickname: '满满' }, '', '满满', {}],
  [{ name: '旧名' }, '小满', '小满', {}],
  [{ name: '', nickname: '' }, '', '', { name: '', nickname: '' }],
])('a profile %j with the name %j', (profile, before, name, left) => {
  void Store.save('userName', before);
  void Store.save('userData', profile as never);
  moveNameOutOfProfile();
  // The repair runs at every start, so a second run must change nothing.
  moveNameOutOfProfile();
  expect([Store.load('userName'), Store.load('userData')]).toEqual([name, left]);
});

test('a name that finds no place of its own stays in the profile', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await Store.save({ userName: '', userData: { name: '小满' } as never });
  // Name and profile go into one `save`, so when the name is refused, the profile on the disk must
  // keep its copy.
  disk.refused.add('userName');
  moveNameOutOfProfile();
  // The repair doesn't wait for its save, hence the polling until the cached name is back to
  // empty.
  await expect.poll(() => Store.load('userName')).toBe('');
  expect(disk.stored.get('userData')).toEqual({ name: '小满' });
  disk.refused.clear();
});

test('records of the retired exercise page go, also out of the recycle bin', async () => {
  // Even an empty list has to go: the repair asks for `undefined`, not for content.
  void Store.save('exerciseRecords', []);
  void Store.save('trash', [
    { id: 1, type: 'exerciseRecord' },
    { id: 2, type: 'diary' },
  ] as never);
  await dropRetiredExercise();
  expect(Store.load('exerciseRecords')).toBeUndefined();
  expect(Store.load('trash')).toEqual([{ id: 2, type: 'diary' }]);
});
