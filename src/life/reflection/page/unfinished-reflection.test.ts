// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { disk } from '../../../shell/store/page/test-disk';
import type { ReflectionAnswer, ReflectionRecord } from '../../../shell/store/shared/records';
import { registerReflection } from './register';

// Any property of `chat` can be called. Except for `addMessage`, each access makes a new mock, so
// calls can't be checked afterwards.
vi.mock('../../../chat/conversation/page/loaded-chat', () => ({
  chat: new Proxy({}, { get: (_, name) => (name === 'addMessage' ? () => ({ id: 'm', ts: 1 }) : vi.fn()) }),
  modelConfig: () => ({}),
}));

/**
 * Months count from 0, so this is 5 March, 23:30 local time.
 */
const EVENING = new Date(2026, 2, 5, 23, 30).getTime();
const answer = (text: string): ReflectionAnswer => ({ questionId: '', category: 'growth', question: '', answer: text });
/**
 * Each call stores the same `at`, the value by which `becomePage` recognises the answers it may
 * forget.
 */
const leave = (...texts: string[]) =>
  Store.save('unfinishedReflection', {
    date: '2026-03-05',
    answers: texts.map(answer),
    at: EVENING,
    isPaused: true,
  });
/**
 * Reads the test disk and not the store, so a page counts only once it is written.
 */
const written = (): string[] =>
  ((disk.stored.get('dailyReflections') ?? []) as ReflectionRecord[]).map(({ qaList }) =>
    qaList.map((said) => said.answer).join(),
  );

beforeEach(() => {
  // Only `Date` is faked: polling needs real timers. On 6 March the answers above belong to a past
  // day.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 6, 21) });
  registerReflection();
});
afterEach(async () => {
  vi.useRealTimers();
  disk.refused.clear();
  await Store.invalidate('dailyReflections');
});

test('what was answered before midnight is a page of that day, also when today’s questions are asked at once', async () => {
  const { startDailyReflection } = await import('./reflection-guide');
  await leave('早睡');
  startDailyReflection();
  await expect.poll(() => written()).toEqual(['早睡']);
  // The old answers are forgotten only while their `at` is still the stored one, so the new day's
  // entry survives.
  expect(Store.load('unfinishedReflection')).toMatchObject({ date: '2026-03-06', answers: [] });
});

// The first round adds a page beside the phone's, as the answers differ. The second finds its date
// and texts already there and adds none.
test('a page that the phone has written about the same day takes no answer away; the same answers are one page', async () => {
  const { closeOldReflection } = await import('./unfinished-reflection');
  const phone = { id: 'phone', date: '2026-03-05', qaList: [answer('手机上写的')], reflectionList: [] };
  await Store.save('dailyReflections', [phone as never]);
  for (const _ of [1, 2]) {
    await leave('早睡');
    closeOldReflection();
    await expect.poll(() => Store.load('unfinishedReflection')).toBeUndefined();
    // Sorting goes by code unit: 手 (624B) comes before 早 (65E9).
    expect(written().sort()).toEqual(['手机上写的', '早睡']);
  }
});

// The second call comes before the refusal is known. Once the refused page has left the store, a
// later call can write it again.
test('answers are kept until the disk takes their page', async () => {
  const { closeOldReflection } = await import('./unfinished-reflection');
  await leave('早睡');
  disk.refused.add('dailyReflections');
  closeOldReflection();
  closeOldReflection();
  await expect.poll(() => Store.load('dailyReflections')).toBeUndefined();
  expect(disk.stored.get('unfinishedReflection')).toMatchObject({ answers: [{ answer: '早睡' }] });
  disk.refused.clear();
  closeOldReflection();
  await expect.poll(() => disk.stored.has('unfinishedReflection')).toBe(false);
  // Three calls have led to one page.
  expect(written()).toEqual(['早睡']);
});
