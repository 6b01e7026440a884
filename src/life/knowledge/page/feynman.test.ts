// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { beforeEach, expect, test, vi } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { findCardById } from './cards';
import { activeMessage } from './exercise';
import { onAssistantReply, startExplaining } from './feynman';

const SCORE = '{"feynmanScore": 90}';
const notice = vi.spyOn((await import('../../../shell/ui/page/motion/motion')).Motion, 'toast');
/**
 * Stores nothing, so a message reaches the history only through `say`.
 */
const sendMessage = vi.fn(async (_text: string) => {});

/** The newest messages of the chat, all the user's. */
const say = (...texts: string[]) =>
  Store.save(
    'aiChatHistory',
    texts.map((content, ts) => ({ id: `${ts}`, role: 'user', content, ts })),
  );

beforeEach(() => {
  notice.mockClear();
  sendMessage.mockClear();
  // The undefined values take away what an earlier case has assigned, as `modules` is shared by
  // all the tests.
  Object.assign(modules, {
    sendMessage,
    guidedTalk: undefined,
    ChatInternals: undefined,
  });
  void Store.save('knowledgeCards', [{ id: 'a', title: '复利', rawText: '底稿' } as KnowledgeCard]);
});

test.each([
  ['每日一省', { guidedTalk: () => ({ name: '每日一省' }) }],
  ['请先在设置页配置 AI', { ChatInternals: { sendRefusal: () => '请先在设置页配置 AI' } }],
])('%s: nothing is explained', (name, guide) => {
  // Each case sets one of the two reasons that `refusal` asks for: a guided talk under way, or the
  // chat's own refusal.
  Object.assign(modules, guide);
  startExplaining('a');
  // The refusal has to come before anything is begun, so there is neither an active message nor a
  // message sent.
  expect([activeMessage(), sendMessage.mock.calls]).toEqual(['', []]);
  expect(notice.mock.lastCall?.slice(0, 2)).toEqual(['warning', expect.stringContaining(name)]);
});

test('only an explanation brings a score, and only to a card that is there', () => {
  startExplaining('a');
  const message = activeMessage();
  expect(sendMessage).toHaveBeenCalledWith(message);
  // The user's newest message is still the beginning, so a score in the reply is taken for a
  // quotation of the instructions and ignored.
  say(message);
  onAssistantReply(SCORE);
  expect(findCardById('a')?.mastery).toBe(0);
  say(message, '利息再生利息');
  // A reply without a score leaves the exercise running. The next one brings 90 and ends it, so
  // the third finds no exercise: mastery rises from 0 to 15 once, with a single entry in the log.
  onAssistantReply('接着讲');
  onAssistantReply(SCORE);
  onAssistantReply(SCORE);
  expect(findCardById('a')).toMatchObject({ mastery: 15, feynmanLog: [{ score: 90 }] });

  startExplaining('a');
  // The card goes while its exercise is under way. The newest message is still the explanation
  // from above, so the score counts: the exercise ends with a notice, and the card isn't created
  // anew.
  void Store.save('knowledgeCards', []);
  onAssistantReply(SCORE);
  expect(notice.mock.lastCall?.slice(0, 2)).toEqual(['info', '费曼 90 分（卡片已删除，未回写）']);
  expect([activeMessage(), Store.load('knowledgeCards')]).toEqual(['', []]);
});
