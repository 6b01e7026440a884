// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { cardsWith, newCard, storedCards } from '../../actions/page/cards';
import type { ChatAction } from '../../actions/shared/actions';
import { callOff, corrected, openLines, withCards } from './open-cards';

/**
 * The category follows from the note, so two bills for "打车" agree in it whatever their amounts.
 */
const bill = (note: string, amount: number): ChatAction => ({
  type: 'add_transaction',
  category: note === '打车' ? '交通' : '餐饮',
  amount,
  note,
});
const task = (text: string): ChatAction => ({ type: 'add_task', text });
/**
 * Shared by all cards, which keeps them well within the day that `corrected` looks back.
 */
const NOW = new Date();

/** One card for each list. */
function offer(...cards: ChatAction[][]): void {
  // Empties the store first, so no state leaks from the test before; the cards then get the ids
  // m0, m1 and so on.
  void Store.save('chatCards', []);
  for (const [place, actions] of cards.entries())
    void Store.save('chatCards', cardsWith(`m${place}`, newCard(actions, NOW)));
}
const states = (): string =>
  storedCards()
    .map(({ entries }) => entries.map(({ state }) => state[0]).join(''))
    .join(' ');

// Gives "oo o" in `states()`: two open bills on the older card, one open task on the newest.
beforeEach(() => offer([bill('午饭', 35), bill('打车', 20)], [task('买菜')]));

test.each([
  ['别记了', 'oo c'],
  ['算了都别记了', 'cc c'],
  ['打车不用记了，谢谢', 'oc o'],
  ['取消吧', 'oo c'],
  ['算了', 'oo o'],
  ['帮我取消明天的会', 'oo o'],
  ['别忘了提醒我', 'oo o'],
  ['我不记得了', 'oo o'],
])('%s calls off %s', (text, left) => {
  // "别记了" names nothing and ends the newest card, "打车不用记了" ends just that bill, and "都" ends all
  // three entries.
  callOff(text);
  expect(states()).toBe(left);
});

test.each<[string, ChatAction, string, number | undefined]>([
  ['打车应该是25', bill('打车', 25), 'or o', 25],
  ['不对，是45', bill('午饭', 45), 'ro o', 45],
  ['改成25', { type: 'update_transaction', note_keyword: '打车', new_amount: 25 }, 'or o', 25],
  ['不对，是晚饭50', bill('晚饭', 50), 'ro o', 50],
  ['把开会改成周六', task('开会'), 'oo o', undefined],
  ['又打车25', bill('打车', 25), 'oo o', 25],
  [
    '昨天打车的改成25',
    { type: 'update_transaction', note_keyword: '打车', date: '昨天', new_amount: 25 },
    'oo o',
    undefined,
  ],
  ['昨天的奶茶改成12', { type: 'update_transaction', note_keyword: '奶茶', new_amount: 12 }, 'oo o', undefined],
])('%s', (text, offered, left, amount) => {
  // No stored card has the id "new", so none is passed over as the reply's own.
  const [news] = corrected(text, [offered], 'new');
  expect(states()).toBe(left);
  // The `&&` lets a missing amount stay undefined, where `Number` alone would give NaN.
  expect(news?.amount && Number(news.amount)).toBe(amount);
});

test('the model hears what became of what it offered', () => {
  expect(openLines()).toEqual(['买菜（日清单）']);
  // Cancels only the task on m1; the two bills on m0 stay open.
  callOff('别记了');
  const said = (id: string, role: 'user' | 'assistant', content: string) => ({ id, role, content, ts: 1 });
  // The note about m1 is held back past the second reply and lands before the user's next words.
  const [first, , second] = withCards([
    said('m1', 'assistant', '好，买菜。'),
    said('m2', 'assistant', '还有呢？'),
    said('m3', 'user', '没了'),
  ]);
  expect(first?.content).toContain('@@ACTION_START\n[{"type":"add_task","text":"买菜"}]');
  expect(second?.content).toMatch(/^\[系统记录：买菜（日清单）（用户取消了，没有写入）\]\n没了$/);
  // Empty although m0 still has open bills, since only the newest card counts.
  expect(openLines()).toEqual([]);
});
