// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import { addMessage, findMessage, removeMessages } from './transcript';

test('a message that goes to the archive while the page shows it can still be read there and deleted', async () => {
  // Exactly the 200 that the history holds, so the one message added next pushes m0 alone into the
  // archive.
  const aiChatHistory = Array.from({ length: 200 }, (_, n) => ({ id: `m${n}`, role: 'user', content: `${n}`, ts: n }));
  await Store.save('aiChatHistory', aiChatHistory as never);
  addMessage('user', '又一句');
  expect(findMessage('m0')?.content).toBe('0');
  // By now m0 is in the archive and m1 still in the history, so both lists are covered.
  removeMessages(new Set(['m0', 'm1']));
  expect([findMessage('m0'), findMessage('m1')]).toEqual([undefined, undefined]);
  // removeMessages doesn't wait for the disk, hence the poll.
  await expect.poll(() => disk.stored.get('aiChatHistoryArchive')).toEqual([]);
});
