// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import type { BlueprintRecord } from '../../../shell/store/shared/records';
import { createSession, withChapter } from '../shared/session';
import { addToSession, keepChapter, storedBlueprints, storedSession } from './stored-session';

/**
 * Six chapters are written, so the next one is the seventh and last of the plan.
 */
const session = [1, 2, 3, 4, 5, 6].reduce((round) => withChapter(round, '正文'), createSession());

beforeEach(() => {
  disk.refused.clear();
  // The second test moves the stored session on, so each test starts again from this one.
  void Store.save('lifeDesignSession', session);
});

test('what comes late for an earlier round is in nobody’s way', async () => {
  expect(addToSession('ld_1_earlier', { role: 'assistant', content: '迟到的话' })).toBe(false);
  expect(await keepChapter('ld_1_earlier', '迟到的一章')).toBe(false);
  expect(storedSession()).toEqual(session);
});

test('the last chapter and the archive reach the disk together, or not at all', async () => {
  // Twenty fill the archive up to its limit; the records need nothing but an id here.
  const earlier = Array.from({ length: 20 }, (_, index) => ({ id: `ldbp_${index}` }) as BlueprintRecord);
  await Store.save('lifeDesignBlueprints', earlier);
  // Only the archive is refused, yet the session must not move on to done either.
  disk.refused.add('lifeDesignBlueprints');
  expect(await keepChapter(session.id, '终章')).toBe(false);
  expect([storedSession()?.stage, storedBlueprints()[0]?.id]).toEqual(['blueprint', 'ldbp_0']);

  disk.refused.clear();
  expect(await keepChapter(session.id, '终章')).toBe(true);
  expect(storedSession()?.stage).toBe('done');
  // The new blueprint stands first with its seven chapters, and ldbp_19 has dropped off the end,
  // so place 19 holds ldbp_18.
  expect([storedBlueprints().length, storedBlueprints()[0]?.chapters.length, storedBlueprints()[19]?.id]).toEqual([
    20,
    7,
    'ldbp_18',
  ]);
});
