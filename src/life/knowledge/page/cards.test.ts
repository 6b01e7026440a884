/*
 * Tests how cards are written, deleted and restored, and how long an explain-back stays active.
 * The card tests look both at the raw records on the test disk and at what `loadCards` returns,
 * because loading fills in fields that the records may lack. The explain-back tests set up the
 * chat history and the clock, since `activeMessage` judges by both. Asking it also updates or ends
 * the stored exercise, so the order of the steps within a test matters.
 */
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '../../../base/data/shared/dates';
import { restoreFromTrash } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { deleteCard, findCardById, loadCards, upsertCard } from './cards';
import { activeMessage, beginExercise, endExercise } from './exercise';

/**
 * Bypasses `normalizeCard`, so a field that was never written shows up as missing.
 */
const stored = () => disk.stored.get('knowledgeCards') as Partial<KnowledgeCard>[];
const put = (...cards: object[]) => Store.save('knowledgeCards', cards as KnowledgeCard[]);

beforeEach(() => put());

test('a change touches its own card, and gives those without an id one', async () => {
  await put(
    { id: 'a', title: '甲', later: '手机上的字段' },
    { title: '没有 id' },
    { id: 'b', title: '乙', mastery: 5 },
  );
  expect(upsertCard({ id: 'gone', title: '丙' })).toBeNull();
  // Waits for the callback that follows the write, so that `stored` below reads the finished
  // state.
  await new Promise<void>((kept) => upsertCard({ id: 'b', mastery: 8, createdAt: 3 }, kept));
  // An exact match: the untouched card gains no default fields and keeps one that the code doesn't
  // know.
  expect(stored()[0]).toEqual({ id: 'a', title: '甲', later: '手机上的字段' });
  expect(stored()[1]).toMatchObject({ id: expect.stringMatching(/^kcard_/), title: '没有 id' });
  expect(stored()[2]).toMatchObject({ title: '乙', mastery: 8, status: 'active' });
  // `upsertCard` drops a `createdAt` that is passed in, so an update can't set it.
  expect(stored()[2]?.createdAt).not.toBe(3);
});

test('a new card stands first, a deleted one lies whole in the recycle bin', async () => {
  await put({ id: 'a', title: '甲' });
  // An empty id counts as none and makes a new card, unlike the unknown id 'gone' above, which is
  // refused.
  const card = upsertCard({ title: '乙', id: '' })!;
  expect(loadCards().map(({ title }) => title)).toEqual(['乙', '甲']);
  expect(card.createdAt).toBe(card.updatedAt);
  expect([deleteCard('x'), deleteCard('a')?.title]).toEqual([null, '甲']);
  expect(findCardById('a')).toBeNull();
  const entry = Store.load('trash')?.[0];
  expect(entry).toMatchObject({ type: 'knowledgeCard', label: '甲', item: { id: 'a', points: [] } });
  upsertCard({ title: '丙' });
  restoreFromTrash(entry!.id);
  expect(loadCards().map(({ title }) => title)).toEqual(['丙', '乙', '甲']);
});

test('an explanation lasts while its beginning is among the newest twenty messages, and ends with its day', () => {
  const say = (...texts: string[]) =>
    Store.save(
      'aiChatHistory',
      texts.map((content, ts) => ({ id: `${ts}`, role: 'user', content, ts })),
    );
  say('早');
  beginExercise('a', '[费曼模式]');
  // The message isn't in the history yet, but the exercise isn't marked as sent either, so it
  // counts as active.
  expect(activeMessage()).toBe('[费曼模式]');
  // Exactly twenty messages, with the beginning second. It is found although a quotation precedes
  // it, and the exercise is now marked as sent.
  say('早', '引用\n\n[费曼模式]', ...Array(18).fill('嗯'));
  expect(activeMessage()).toBe('[费曼模式]');
  // Twenty-two messages: the newest twenty start right after the beginning, so a sent exercise has
  // lost its message and ends.
  say('早', '[费曼模式]', ...Array(20).fill('嗯'));
  expect(activeMessage()).toBe('');
  // The text coming back doesn't revive an exercise that has ended.
  say('[费曼模式]');
  expect(activeMessage()).toBe('');
  beginExercise('a', '[费曼模式]');
  // The message is still in the history, so only the changed day can end the exercise here.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + DAY_MS });
  expect(activeMessage()).toBe('');
  vi.useRealTimers();
  endExercise();
});

test('an explanation that was begun in the evening goes on until four', () => {
  // Times without a zone are local, as the limit at four o'clock is. At 03:59 the evening of the
  // 5th still counts; a minute later it doesn't.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-05T23:50') });
  void Store.save('aiChatHistory', [{ id: '1', role: 'user', content: '[费曼模式]', ts: 1 }]);
  beginExercise('a', '[费曼模式]');
  vi.setSystemTime(new Date('2026-03-06T03:59'));
  expect(activeMessage()).toBe('[费曼模式]');
  vi.setSystemTime(new Date('2026-03-06T04:00'));
  expect(activeMessage()).toBe('');
  vi.useRealTimers();
});
