import { expect, test } from 'vitest';
import type { ChatMessage } from '../shared/messages';
import { MICROCOMPACT_PLACEHOLDER } from './cache-compact';
import { Conversation, withoutOrphans } from './conversation';

const say = (role: ChatMessage['role'], content: string, more = {}): ChatMessage => ({ role, content, ...more });

/** A call with a result of so many tokens. */
let calls = 0;
function group(tokens: number, name = 'grep'): ChatMessage[] {
  const id = `c${calls++}`;
  const call = { id, type: 'function' as const, function: { name, arguments: '{}' } };
  return [say('assistant', '', { tool_calls: [call] }), say('tool', 'x'.repeat(tokens * 4), { tool_call_id: id })];
}

function setUp(summary: string | null = '备忘') {
  const state = { prompt: 'rules', stale: false };
  const events: string[] = [];
  const conversation = new Conversation({
    window: 10_000,
    prompt: {
      async build() {
        state.stale = false;
        return state.prompt;
      },
      isStale: () => state.stale,
    },
    summarize: async (old) => summary && `${summary} ${old.length}`,
    send: (event) => events.push(event.type),
  });
  const texts = () => conversation.messages.map(({ content }) => String(content).slice(0, 20));
  return { conversation, state, events, texts };
}

test('old results go first, and only when there are many', async () => {
  const { conversation, events, texts } = setUp();
  await conversation.begin([]);
  conversation.add(say('user', '任务'));
  for (let i = 0; i < 8; i++) conversation.add(...group(700));
  await conversation.fit([]);
  expect([events, texts().length]).toEqual([[], 18]);
  conversation.add(...group(700), ...group(700));
  await conversation.fit([]);
  const cleared = conversation.messages.filter(({ content }) => content === MICROCOMPACT_PLACEHOLDER);
  expect([events, cleared.length]).toEqual([['auto_compress'], 5]);
});

test('long results change the list as seldom, since fewer of them stay', async () => {
  const { conversation, events } = setUp();
  await conversation.begin([]);
  conversation.add(say('user', '任务'));
  for (let turn = 0; turn < 20; turn++) {
    conversation.add(...group(1300));
    await conversation.fit([]);
  }
  expect(events.length).toBeLessThan(8);
  const whole = conversation.messages.filter(({ content }) => String(content).length > 1000);
  expect(whole.length).toBeGreaterThan(1);
});

test('then a summary stands for what is old; what the user asked for stays word for word', async () => {
  const { conversation, events, texts } = setUp();
  await conversation.begin([say('user', '之前'), say('assistant', '好')]);
  conversation.add(say('user', '任务', { isTask: true }));
  for (let i = 0; i < 12; i++) conversation.add(...group(700, 'ask_user'));
  conversation.add(say('user', '再加一条', { isTask: true }), ...group(10), ...group(10));
  await conversation.fit([]);
  expect(events).toEqual(['compress_start', 'auto_compress']);
  expect(texts()).toEqual([
    'rules',
    '之前',
    '好',
    '[上下文已压缩]\n备忘 26',
    '任务',
    '再加一条',
    '',
    'x'.repeat(20),
    '',
    'x'.repeat(20),
  ]);
});

test('without a summary the old messages are left out; what is still too long is cut', async () => {
  const { conversation, texts } = setUp(null);
  await conversation.begin([]);
  conversation.add(say('user', '任务'), say('assistant', '好'), ...group(5000), ...group(9000), ...group(100));
  await conversation.fit([]);
  expect(texts()[3]).toMatch(/^\[上下文已压缩\]/);
  expect(conversation.usage.contextPct).toBeLessThan(80);
  expect(await conversation.fitRefused([])).toBe(true);
  expect(conversation.usage.contextPct).toBeLessThan(80);
});

test.each([
  ['asked for now is cut in its middle, and the user is told', [], `日志开头${'x'.repeat(90_000)}日志结尾`, true],
  ['said before is cut without a word', [say('user', `日志开头${'x'.repeat(90_000)}日志结尾`)], '谢谢', false],
  [
    'is long only together',
    [say('user', `日志开头${'x'.repeat(14_000)}`), say('assistant', 'z'.repeat(14_000))],
    `${'y'.repeat(15_000)}日志结尾`,
    true,
  ],
])('a text that no model could read and that was %s', async (_, earlier, asked, told) => {
  const { conversation, events } = setUp();
  await conversation.begin(earlier);
  conversation.add({ role: 'user', content: [{ type: 'text', text: asked }], isTask: true });
  await conversation.fit([]);
  expect(conversation.usage.contextPct).toBeLessThan(80);
  expect(JSON.stringify(conversation.messages)).toMatch(/日志开头.*中间省略了 \d+ 字.*日志结尾/);
  expect(conversation.takeLoss().includes('太长')).toBe(told);
  await conversation.fit([]);
  expect([conversation.takeLoss(), events]).toEqual(['', []]);
});

test('what has changed around the run comes into message 0 with the next compaction', async () => {
  const { conversation, state, texts } = setUp();
  await conversation.begin([say('user', 'a'), say('assistant', 'b')]);
  state.prompt = 'new rules';
  await conversation.compact('刷新');
  expect(texts()).toEqual(['rules', 'a', 'b']);
  state.stale = true;
  const refresh = conversation.compact('刷新');
  await conversation.settled();
  expect(texts()).toEqual(['new rules', 'a', 'b']);
  await refresh;
});

test('calls without their answers, and answers without their call, are dropped', () => {
  const [call, answer] = group(1);
  const [lonely] = group(1);
  const [, orphan] = group(1);
  const user = say('user', 'a');
  expect(withoutOrphans([user, orphan!, call!, answer!, lonely!, user])).toEqual([user, call, answer, user]);
});
