// @vitest-environment jsdom
import '../../store/page/test-disk';

import { expect, test } from 'vitest';
import { Store } from '../../store/page/store';
import { restoreLatestFromTrash, tellDeleted } from './restore-latest';
import { discard } from './trash';

const notices = (): string[] => Array.from(document.querySelectorAll('.toast'), ({ textContent }) => textContent!);

test('the notice of a deletion goes once that is taken back by the keys: its button would find nothing', async () => {
  const task = { id: 'task_1', text: '浇花' } as never;
  // The bin must hold the entry before `tellDeleted` runs, since the notice is tied to the first
  // entry there. Restoring that same id is what closes it.
  await discard([{ type: 'task', item: task, label: '浇花' }], { tasks: [] });
  tellDeleted('任务已移入回收站');
  // The text of the notice and the label of its button, read as one string.
  expect(notices()).toEqual(['任务已移入回收站撤销']);
  await restoreLatestFromTrash();
  expect(notices()).toEqual(['已恢复任务']);
  expect(Store.load('tasks')).toEqual([task]);
});
