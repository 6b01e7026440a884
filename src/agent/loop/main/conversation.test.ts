/*
 * Runs a conversation against a window of 10,000 tokens and checks what remains of a list that has
 * grown too long. With no tools and few words of the user the limit is about 8000 tokens, and old
 * results are cleared from about 6000 on. Sizes are chosen around these figures, so that a test
 * reaches the step it is about: clearing, a summary or cutting texts. The events sent show which
 * step was taken.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../../shared/messages';
import { MICROCOMPACT_PLACEHOLDER } from './cache-compact';
import { Conversation, withoutOrphans } from './conversation';

const say = (role: ChatMessage['role'], content: string, more = {}): ChatMessage => ({ role, content, ...more });

/** A call with a result of so many tokens. */
let calls = 0;
/**
 * Each group gets an id of its own, since answers are matched to their calls by id.
 */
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
    // The number of messages given goes into the summary, so a test can see how much was taken as
    // old.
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
  // Eight results make about 5600 tokens, too few for clearing to start. Ten make 7000: five are
  // cleared, and no summary is due.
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
    // 990 tokens are 3960 characters, just under the 4000 from which a result goes only into a
    // summary. Keeping five would send 4950 tokens anew with about 3000 free, so fewer are kept.
    conversation.add(...group(990));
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
  // These answers can't be cleared, and 12 times 700 exceeds the limit, so a summary is due. It
  // takes the 26 messages at index 3 to 28; both tasks among them are put back behind it.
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

test('without a new summary the former one, what was said and the names of written files stay', async () => {
  const { conversation, texts } = setUp(null);
  await conversation.begin([
    say('user', '先看目录'),
    say('assistant', '看了'),
    say('system', '[上下文已压缩]\n第一章写完了'),
  ]);
  // Arguments count as well: two of 9000 characters are about 4500 tokens, which with the result
  // of 5000 exceed the limit.
  const write = (id: string, file_path: string) => ({
    id,
    type: 'function' as const,
    function: { name: 'file_write', arguments: JSON.stringify({ file_path, content: 'x'.repeat(9000) }) },
  });
  conversation.add(
    say('user', '再写两章', { isTask: true }),
    say('assistant', '', { tool_calls: [write('a', '二.md'), write('b', '三.md')] }),
    say('tool', '{"success":true}', { tool_call_id: 'a' }),
    say('tool', '{"success":false}', { tool_call_id: 'b' }),
    say('assistant', '写好了'),
    ...group(5000),
    ...group(100),
    ...group(100),
  );
  await conversation.fit([]);
  expect(texts().slice(0, 6)).toEqual([
    'rules',
    '先看目录',
    '看了',
    '[上下文已压缩]\n第一章写完了',
    '再写两章',
    '写好了',
  ]);
  // The full stop right behind the first name shows that the second file, whose write failed,
  // isn't listed.
  expect(conversation.messages[6]!.content).toMatch(/写过的文件：二\.md。/);
  expect(conversation.usage.contextPct).toBeLessThan(80);
});

test('what was read at length goes only into a summary', async () => {
  const { conversation, events } = setUp();
  await conversation.begin([]);
  conversation.add(say('user', '读完这本书', { isTask: true }));
  for (let part = 0; part < 6; part++) conversation.add(...group(1500, 'file_read'));
  await conversation.fit([]);
  expect(events).toEqual(['compress_start', 'auto_compress']);
  expect(conversation.messages.some(({ content }) => content === MICROCOMPACT_PLACEHOLDER)).toBe(false);
});

test('results that are too long together are cut, and say how to read on', async () => {
  const { conversation, texts } = setUp();
  await conversation.begin([]);
  // Nothing but the task could be summed up, and tasks stay, so the result itself is cut to about
  // half of its 36,000 characters.
  conversation.add(say('user', '任务', { isTask: true }), ...group(9000));
  await conversation.fit([]);
  expect(texts().slice(0, 2)).toEqual(['rules', '任务']);
  expect(String(conversation.messages.at(-1)!.content)).toMatch(/x（|x……（.*一次只读一样/);
  expect(conversation.usage.contextPct).toBeLessThan(80);
});

const LOG = `日志开头${'x'.repeat(90_000)}日志结尾`;
test.each([
  ['asked for now', [], LOG],
  ['said before', [say('user', LOG), say('assistant', '好')], '谢谢'],
])('what the user has %s goes out whole, whatever the name of the model tells', async (_, earlier, asked) => {
  const { conversation, events } = setUp();
  await conversation.begin(earlier);
  conversation.add({ role: 'user', content: [{ type: 'text', text: asked }], isTask: true });
  for (let turn = 0; turn < 3; turn++) {
    conversation.add(...group(500));
    await conversation.fit([]);
  }
  // Until the service refuses a list, the limit is at least twice the user's own words, here about
  // 45,000 tokens, so no step is due.
  expect([JSON.stringify(conversation.messages).includes(LOG), events]).toEqual([true, []]);
  // Once the service has refused it, a summary can stand for what is old, and nothing for the task.
  while (await conversation.fitRefused(() => [])) if (earlier.length > 0) break;
  // As a task the log is still whole when no less can be sent. As an earlier message it fills more
  // than half of the new limit, so no beginning is kept and the summary takes its place.
  expect(JSON.stringify(conversation.messages).includes(LOG)).toBe(earlier.length === 0);
});

test('what has changed around the run comes into message 0 with the next compaction', async () => {
  const { conversation, state, texts } = setUp();
  await conversation.begin([say('user', 'a'), say('assistant', 'b')]);
  // The prompt isn't stale yet and nothing in three messages is old, so the next call returns
  // without a change.
  state.prompt = 'new rules';
  await conversation.compact('刷新');
  expect(texts()).toEqual(['rules', 'a', 'b']);
  state.stale = true;
  const refresh = conversation.compact('刷新');
  // Waits for the refresh without holding its promise, as a caller that didn't begin it would.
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
