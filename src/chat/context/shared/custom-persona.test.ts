/*
 * Checks how a newly taught rule changes the earlier ones, and that the joined instructions always
 * follow the history. The cases cover repeated, contained and containing rules, the mark for rules
 * that hold everywhere, and deletion.
 */
import { expect, test } from 'vitest';
import type { AiCustomPersona } from '../../../shell/store/shared/records';
import { habits, withInstruction, withoutInstruction } from './custom-persona';

const NOW = new Date('2026-03-07T12:00:00Z');
const persona = (...rules: string[]): AiCustomPersona => ({
  instructions: '',
  history: rules.map((instruction) => ({ ts: '', instruction })),
});
const rulesOf = ({ history }: AiCustomPersona): string[] => history.map(({ instruction }) => instruction);

/**
 * 27 characters, and 26 without the full stop: both above the 20 from which one rule may stand in
 * for another that contains it. 「要幽默」 has three, so it stays beside the longer rule.
 */
const LONG = 'Lorwen回复时应该先给结论，再用一两句话说明理由。';
test.each([
  ['the first rule', undefined, '要幽默', ['要幽默']],
  ['the same rule, which counts anew', persona('叫我船长', '叫我老师'), '叫我船长', ['叫我老师', '叫我船长']],
  ['a rule within a longer one', persona(LONG), LONG.slice(0, -1), [LONG]],
  [
    'a longer rule, in place of the one it contains',
    persona(LONG, '叫小满'),
    `${LONG}周末可以闲聊。`,
    ['叫小满', `${LONG}周末可以闲聊。`],
  ],
  ['a rule that contains a short one', persona('要幽默'), '要幽默，但别讽刺人', ['要幽默', '要幽默，但别讽刺人']],
])('teaches %s', (_name, before, rule, after) => {
  const taught = withInstruction(before, { instruction: rule, everywhere: false }, NOW);
  expect(rulesOf(taught)).toEqual(after);
  expect(taught.instructions).toBe(after.join('\n\n'));
});

test('what is said for every persona stays so, also when it is taught anew or in more words', () => {
  const teach = (before: AiCustomPersona | undefined, instruction: string, everywhere: boolean): AiCustomPersona =>
    withInstruction(before, { instruction, everywhere }, NOW);
  const taught = teach(teach(undefined, '自称小满', false), LONG, true);
  expect(habits(taught)).toEqual([LONG]);
  // Taught with `false`, but it replaces a rule that held everywhere and takes that over.
  expect(habits(teach(taught, `${LONG}周末可以闲聊。`, false))).toEqual([`${LONG}周末可以闲聊。`]);
  // The other way round, teaching the same words with `true` raises a rule that belonged to the
  // custom persona alone, and moves it to the end.
  expect(habits(teach(taught, '自称小满', true))).toEqual([LONG, '自称小满']);
});

test('a deleted rule is gone from the instructions, too', () => {
  // Places count from 0, so 1 removes the middle rule, and the instructions are joined anew from
  // the rest.
  expect(withoutInstruction(persona('甲', '乙', '丙'), 1)).toMatchObject({ instructions: '甲\n\n丙' });
  expect(withoutInstruction(persona('甲'), 0)).toEqual({ instructions: '', history: [] });
});
