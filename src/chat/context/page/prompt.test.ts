// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { addPersonaInstruction } from './custom-persona';
import { buildSystemPrompt } from './prompt';

test('what the default persona is told holds for every persona, what makes up another one for that alone', () => {
  // Taught before a config is stored, that is, under the default persona, so it is expected in
  // both prompts.
  addPersonaInstruction('Lorwen说话应该简短。');
  void Store.save('aiConfig', { baseUrl: '', apiKey: '', model: '', persona: 'custom' });
  addPersonaInstruction('Lorwen应该自称小满。');
  // The `true` makes this rule hold everywhere although the custom persona is chosen; the one
  // before it lacks that and stays with the custom persona.
  addPersonaInstruction('Lorwen应该叫用户船长。', true);

  const [custom, usual] = [buildSystemPrompt({ persona: 'custom' }), buildSystemPrompt({})];
  for (const rule of ['Lorwen说话应该简短。', 'Lorwen应该叫用户船长。'])
    for (const prompt of [custom, usual]) expect(prompt).toContain(rule);
  expect(custom).toContain('自称小满');
  expect(usual).not.toContain('自称小满');
});

test('little things wait while somebody is sad, ill, or just back after days', () => {
  void Store.save(
    'tasks',
    Array.from({ length: 4 }, (_, id) => ({ id, text: '交表', dueDate: '2020-01-01' })) as never,
  );
  const now = Date.now();
  // Each pair is a text of the user and its age in hours, oldest first, so the last one is being
  // answered.
  const talk = (...said: [text: string, hoursAgo: number][]): string => {
    const history = said.map(([content, ago], id) => ({
      id: `${id}`,
      role: 'user',
      content,
      ts: now - ago * 3_600_000,
    }));
    void Store.save('aiChatHistory', history as never);
    return buildSystemPrompt({});
  };
  expect(talk(['早呀', 0])).toContain('今天还没签到');
  // A gap of 30 hours is a pause but less than the two days that count as being away, so the
  // reminder still comes.
  expect(talk(['早呀', 30], ['在吗', 0])).toContain('逾期的任务');
  // In turn: a breakup in the newest message, a stomach ache five hours ago that still counts
  // though the newest message is harmless, and a return after 60 hours.
  for (const said of [
    [['跟周岩分了', 0]],
    [
      ['胃好疼', 5],
      ['帮我记午饭 12', 0],
    ],
    [
      ['晚安', 60],
      ['我回来了', 0],
    ],
  ] as [string, number][][])
    expect(talk(...said)).not.toMatch(/还没签到，|逾期的任务有/);
});

test('the message before the newest counts, too', () => {
  void Store.save('stickynotes', [{ id: 's', title: '冰箱', content: '还有两瓶汽水', folderId: null }] as never);
  const say = (...texts: string[]): void =>
    void Store.save(
      'aiChatHistory',
      texts.map((content, index) => ({ id: `msg_${index}`, role: 'user', content, ts: index })) as never,
    );
  // Only the earlier message names the note's title; the newest alone wouldn't lead to it.
  say('冰箱里有啥', '还剩几瓶');
  expect(buildSystemPrompt({})).toContain('还有两瓶汽水');
  // Two messages later the question is no longer among the last two, and the note drops out.
  say('冰箱里有啥', '晚安', '睡了');
  expect(buildSystemPrompt({})).not.toContain('汽水');
});
