/*
 * Checks how a model's answer is stripped down to the profile, or refused with a reason.
 */
import { expect, test } from 'vitest';
import { readProfile } from './daily-profile';

/**
 * Eight characters five times make 40, exactly the minimum; one less is refused.
 */
const GOOD = '温和而坚定的人。'.repeat(5);
test.each([
  [GOOD, { profile: GOOD }],
  [`<THINK>想</THINK>\`\`\`md\n${GOOD}\n\`\`\`\n@@ACTION_START[]@@ACTION_END`, { profile: GOOD }],
  [`\`\`\`${GOOD}\`\`\``, { profile: GOOD }],
  [`以下是根据记录整理的用户画像：\n\n**性格**：\n${GOOD}`, { profile: `**性格**：\n${GOOD}` }],
  [GOOD.slice(1), { refused: '只有 39 字' }],
  [`${GOOD}【签到和心情】`, { refused: '含有「【签到和心情】」，共 47 字' }],
])('reads an answer', (answer, result) => {
  expect(readProfile(answer)).toEqual(result);
});
