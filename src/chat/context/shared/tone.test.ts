import { expect, test } from 'vitest';
import { momentLines, toneInstructions } from './tone';

test.each([
  ['05:59', '这么晚还在呀'],
  ['06:00', '早呀'],
  ['12:00', '下午好'],
  ['18:00', '晚上好'],
])('at %s she says %s', (time, greeting) => {
  const moment = momentLines(new Date(`2026-03-07T${time}:00`));
  expect(moment).toMatch(new RegExp(`^- 当前时间：${greeting}.*（本地时间 ${time}）\n- 周末愉快`));
});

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
