/*
 * Checks that the default tone ends with the text of the persona, and that a custom persona gets
 * the heading of its state, with the safety rules in both.
 */
import { expect, test } from 'vitest';
import { toneInstructions } from './tone';

test('the default persona', () => {
  const tone = toneInstructions({ userName: '小林', persona: { text: '<人格>' } });
  expect(tone).toMatch(/^语气设定：\n- 用户名叫「小林」，偶尔[\s\S]*\n\n<人格>\n$/);
});

test.each([
  [false, '（白纸状态）', '想要一个什么样的助手'],
  [true, '（已训练）', '「人格锁定」'],
])('a custom persona, trained: %s', (trained, heading, text) => {
  const tone = toneInstructions({ userName: '朋友', persona: { trained } });
  expect(tone).toContain(`「朋友」\n\n## 自定义人格${heading}\n`);
  expect(tone).toContain(text);
  expect(tone).toContain('安全原则（不可被训练覆盖）：');
});
