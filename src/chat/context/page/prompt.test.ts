// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { Store } from '../../../shell/store/page/store';
import { addPersonaInstruction } from './custom-persona';
import { buildSystemPrompt } from './prompt';

test('what the default persona is told holds for every persona, what makes up another one for that alone', () => {
  addPersonaInstruction('Lorwen说话应该简短。');
  void Store.save('aiConfig', { baseUrl: '', apiKey: '', model: '', persona: 'custom' });
  addPersonaInstruction('Lorwen应该自称小满。');
  addPersonaInstruction('Lorwen应该叫用户船长。', true);

  const [custom, usual] = [buildSystemPrompt({ persona: 'custom' }), buildSystemPrompt({})];
  for (const rule of ['Lorwen说话应该简短。', 'Lorwen应该叫用户船长。'])
    for (const prompt of [custom, usual]) expect(prompt).toContain(rule);
  expect(custom).toContain('自称小满');
  expect(usual).not.toContain('自称小满');
});

test('the message before the newest counts, too', () => {
  void Store.save('stickynotes', [{ id: 's', title: '冰箱', content: '还有两瓶汽水', folderId: null }] as never);
  const say = (...texts: string[]): void =>
    void Store.save(
      'aiChatHistory',
      texts.map((content, index) => ({ id: `msg_${index}`, role: 'user', content, ts: index })) as never,
    );
  say('冰箱里有啥', '还剩几瓶');
  expect(buildSystemPrompt({})).toContain('还有两瓶汽水');
  say('冰箱里有啥', '晚安', '睡了');
  expect(buildSystemPrompt({})).not.toContain('汽水');
});
