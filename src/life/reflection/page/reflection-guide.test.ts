// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { heardIn } from '../shared/guide-words';
import { registerReflection } from './register';

// Whatever the guide calls on the chat is a spy without a result, except addMessage, whose id and
// ts it reads.
vi.mock('../../../chat/conversation/page/loaded-chat', () => ({
  chat: new Proxy({}, { get: (_, name) => (name === 'addMessage' ? () => ({ id: 'm', ts: 1 }) : vi.fn()) }),
  modelConfig: () => ({ apiKey: 'sk', baseUrl: 'https://a', model: 'm' }),
}));

// Leaving the page stores the answers without points while the model is still thinking. Its reply
// then saves the same entry again, with the same id, so the day keeps one record.
test('a window that wasn’t closed after all leaves no second copy of the answers', async () => {
  registerReflection();
  const { handleReflectionAnswer, startDailyReflection } = await import('./reflection-guide');
  const { promise, resolve: reply } = deferred<string>();
  modules.callAI = () => promise as never;
  startDailyReflection();
  for (const answer of ['早起了', '没发火', '早点睡']) handleReflectionAnswer(answer);
  window.dispatchEvent(new Event('beforeunload'));
  expect(Store.load('dailyReflections')).toHaveLength(1);
  reply('[]');
  // The class goes when the guide is idle, which is after the last save.
  await expect.poll(() => document.body.className).toBe('');
  expect(Store.load('dailyReflections')).toMatchObject([{ qaList: [{ answer: '早起了' }, {}, {}] }]);
});

test('what an answer asks for besides is done after the last question', async () => {
  const { handleReflectionAnswer, startDailyReflection } = await import('./reflection-guide');
  // The test before has stored today's reflection, and with one there the guide wouldn't start.
  await Store.save('dailyReflections', []);
  const asked = '帮我记一下晚饭买菜花了42';
  modules.callAI = async () => '[]' as never;
  modules.backgroundModel = () => ({}) as never;
  modules.askBackgroundModel = async ({ messages }) =>
    JSON.stringify({
      isAnswer: true,
      aside: String(messages[0]!.content).includes(`用户说：先下单吧。对了${asked}`) ? asked : '',
    });
  // The aside is found in the first answer but sent only after the third, as a message of its own.
  const sent: string[] = [];
  modules.sendMessage = async (text) => void sent.push(text);
  startDailyReflection();
  for (const answer of [`先下单吧。对了${asked}`, '没发火', '早点睡']) handleReflectionAnswer(answer);
  await expect.poll(() => sent).toEqual([asked]);
  expect(Store.load('dailyReflections')).toMatchObject([{ qaList: [{ answer: `先下单吧。对了${asked}` }, {}, {}] }]);
});

// Against the answer 买护膝。记一笔42, an aside in its very words is kept, and a reworded one gives way
// to the whole answer. One that is the whole answer counts as none, as does one beside a false
// isAnswer. A reply that can't be read means an answer without an aside.
test.each([
  ['{"isAnswer": true, "aside": "记一笔42"}', true, '记一笔42'],
  ['{"isAnswer": true, "aside": "买菜42元入账"}', true, '买护膝。记一笔42'],
  ['{"isAnswer": true, "aside": "买护膝。记一笔42"}', true, ''],
  ['{"isAnswer": false, "aside": "记一笔42"}', false, ''],
  ['说不好', true, ''],
])('a model hears %s', (reply, isAnswer, aside) => {
  expect(heardIn(reply, '买护膝。记一笔42')).toEqual({ isAnswer, aside });
});
