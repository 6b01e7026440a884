// @vitest-environment jsdom
import './test-disk';

import { expect, test, vi } from 'vitest';
import { keep, keeping } from './keep';
import { Store } from './store';
import { disk } from './test-disk';

test('a change shows at once; what follows from it waits for the disk, and its caller learns whether it is there', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const reward = vi.fn();
  const addTask = (id: string): string => {
    void keep({ tasks: [{ id }] as never }, reward);
    void keep({ stickyFolders: [{ id }] as never });
    return id;
  };
  // The inner call hands its two promises to the outer one when it ends, so both `kept` wait for
  // the same saves, however deep the change is nested.
  const outer = keeping(() => keeping(() => addTask('a')));
  expect(outer.answer.answer).toBe('a');
  expect(Store.load('tasks')).toEqual([{ id: 'a' }]);
  expect(reward).not.toHaveBeenCalled();
  expect(await Promise.all([outer.kept, outer.answer.kept])).toEqual([true, true]);
  expect(reward).toHaveBeenCalledOnce();

  // One refused save makes `kept` false, though task b itself is written and earns its reward. The
  // save of task c is refused too, so the count stays at 2 and the list goes back to b.
  disk.refused.add('stickyFolders');
  expect(await keeping(() => addTask('b')).kept).toBe(false);
  disk.refused.add('tasks');
  expect(await keeping(() => addTask('c')).kept).toBe(false);
  expect(reward).toHaveBeenCalledTimes(2);
  expect(Store.load('tasks')).toEqual([{ id: 'b' }]);
  // Nothing was to be kept: nothing failed.
  expect(await keeping(() => {}).kept).toBe(true);
});
