/*
 * Checks which messages of a conversation go along with a request, and which of them get their day
 * written in front. The lengths are chosen around the budget of 8000 characters and the minimum of
 * four messages.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { getRecentHistory } from './history-window';

// In the third case the four newest make 2000 and the 7000 would make 9000, so it ends there: the
// single character before it is not tried, though it would fit.
test.each([
  ['all that fits', Array(10).fill(100), 10],
  ['four, however long they are', [10, 2000, 2000, 2000, 30_000], 4],
  ['nothing beyond the first that does not fit', [1, 7000, 500, 500, 500, 500], 4],
  ['nothing of nothing', [], 0],
])('a request takes along %s', (_name, lengths: number[], count) => {
  const history = lengths.map(
    (length, ts): ChatMessage => ({ id: `${ts}`, role: 'user', content: '字'.repeat(length), ts }),
  );
  expect(getRecentHistory(history)).toEqual(
    history.slice(-count || history.length).map(({ role, content }) => ({ role, content })),
  );
});

test('what was said on several days has its day, but not in her own words', () => {
  const said = (role: 'user' | 'assistant', day: string, content: string) =>
    ({ id: day, role, content, ts: new Date(`${day}T20:00`).getTime() }) as ChatMessage;
  const history = [
    said('user', '2027-01-01', '明天交房租'),
    said('assistant', '2027-01-01', '记得啦'),
    said('user', '2027-01-01', '嗯'),
    said('user', '2027-01-02', '交了'),
  ];
  const texts = ['（1月1日周五）明天交房租', '记得啦', '嗯', '（1月2日周六）交了'];
  expect(getRecentHistory(history).map(({ content }) => content)).toEqual(texts);
  expect(getRecentHistory(history.slice(0, 2))[0]!.content).toBe('明天交房租');
});

// Five texts of 1500 make 7500 and a sixth would be too much. The exercise is the second of ten
// messages, so nine are needed, whatever their length.
test('an exercise stays in the request from its beginning on', () => {
  const history = ['早', '底稿'.repeat(2000), ...Array(8).fill('讲'.repeat(1500))].map(
    (content, ts): ChatMessage => ({ id: `${ts}`, role: 'user', content, ts }),
  );
  expect(getRecentHistory(history, '底稿'.repeat(2000))).toHaveLength(9);
  expect(getRecentHistory(history, '没有说过')).toHaveLength(5);
});
