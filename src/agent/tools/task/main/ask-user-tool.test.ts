/*
 * Drives the ask-user tool through its real call path, with a user who picks the last option on
 * the card, and compares both the card and the result. The count of questions lives on the
 * context, so a context that is used again carries it along.
 */
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import type { ToolContext } from '../../main/context';
import { AskUserTool } from './ask-user-tool';

/** Answers with the last option, and keeps what was shown. */
function userAt(shown: unknown[][]): ToolContext {
  return toolContext({
    async askUser(...card) {
      shown.push(card);
      return card[1].at(-1)!;
    },
  });
}
const ask = (context: ToolContext, args: object) => new AskUserTool().call({ ...args }, context);

test('a question is shown as it can be read, and its answer comes back', async () => {
  const shown: unknown[][] = [];
  // Seven entries go in. The blank text and null drop out, five are left, the card takes four, and
  // 戊 turns up only in the note.
  const options = [' 甲 ', '', null, 2, { title: '丙', description: '要重做' }, '丁', '戊'];
  const answer = await ask(userAt(shown), { question: '问'.repeat(301), options, allow_text: 'true' });
  const data = { answer: '丁', note: expect.stringMatching(/没有看到：戊$/) };
  expect(answer).toMatchObject({ success: true, message: '用户选择了「丁」', data });
  // The 301 characters become 299 and the mark. The text 'true' reaches the card as a boolean.
  expect(shown).toEqual([[`${'问'.repeat(299)}…`, ['甲', '2', '丙：要重做', '丁'], true]]);
});

test('three questions a task; wrong ones do not count, and no answer is no failure', async () => {
  const shown: unknown[][] = [];
  const context = userAt(shown);
  expect((await ask(context, { question: ' ', options: ['a'] })).error).toContain('非空的 question');
  expect((await ask(context, { question: '?', options: [' '] })).error).toContain('需要 options');
  expect((await ask(context, { question: '?', options: ['a', { x: 1 }] })).error).toContain('{"x":1}');
  // The three faulty calls above ended before the count, so these use up all three questions and
  // the next one is never shown.
  for (let i = 0; i < 3; i++) await ask(context, { question: '?', options: ['a'] });
  expect(await ask(context, { question: '?', options: ['a'] })).toMatchObject({
    success: true,
    data: { limited: true },
  });
  expect(shown).toHaveLength(3);
  const away = toolContext({ askUser: async () => null });
  expect(await ask(away, { question: '?', options: ['a'] })).toMatchObject({
    success: true,
    data: { cancelled: true },
  });
});
