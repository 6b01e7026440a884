// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { disk } from '../../../shell/store/page/test-disk';
import { carryOut } from './dispatcher';

test('an action is done once the disk has it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  disk.refused.add('diaries');
  const actions = [
    { type: 'add_diary', content: '下雪了' },
    { type: 'set_nickname', nickname: '小满' },
    { type: 'fly' },
  ];
  expect(await carryOut(actions, new Date())).toEqual(['没能存下来', null, '还不会做这件事']);
  expect(disk.stored.get('userName')).toBe('小满');
});
