// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { ACTION_KINDS, actionTexts } from '../../../actions/page/kinds';
import { type PromptParts, systemPrompt } from './system-prompt';

const parts: PromptParts = {
  custom: false,
  instructions: '',
  tone: '<语气>',
  areaRules: '<各部分>',
  digest: '<数据>',
  localTime: '2026-03-07 21:05',
  actions: actionTexts(() => true),
  asides: '<宠物>',
};

const LOCK = '## 人格锁定（最高优先级 / HIGHEST PRIORITY）';
const TAIL = ['如果消息中没有可写入的信息', '## 表情标记（可选）'];
const DATA = ['=== 用户当前数据', '===\n<数据>\n当前本地时间：2026-03-07 21:05。', '<宠物>'];
/**
 * "- save_memory：" comes last since the memory actions stand behind areaRules, not in the list of
 * actionRules.
 */
const RULES = ['## 操作执行铁律', '## 直接回答优先原则', '<各部分>', '- save_memory：'];

test.each<[string, Partial<PromptParts>, string[], string]>([
  [
    'the default persona',
    {},
    [
      '你是Lorwen，Lorwen应用的专属智能助手，你的创造者',
      '<语气>',
      '请用中文回复，语气自然',
      '## 情感支持核心守则',
      ...RULES,
      '## 记忆银行使用规则\n',
      ...TAIL,
      ...DATA,
    ],
    LOCK,
  ],
  [
    'a trained persona',
    { custom: true, instructions: 'Lorwen应该叫小满。' },
    [
      '<语气>',
      '都由用户在对话中定义',
      '## 自定义人格训练铁律',
      '## 操作执行铁律',
      '**自定义人格模式下的操作回复**',
      '## 直接回答',
      '## 记忆银行使用规则（自定义人格模式）',
      ...TAIL,
      LOCK,
      '\nLorwen应该叫小满。\n',
      '**绝对命令',
      ...DATA,
    ],
    '你的创造者',
  ],
  ['a blank persona', { custom: true }, ['<语气>', '有了就必须照做', '## 自定义人格训练铁律', ...TAIL, ...DATA], LOCK],
  [
    'the default persona, told to speak differently',
    { instructions: 'Lorwen应该说话简短。' },
    ['## 情感支持核心守则', ...TAIL, '## 用户定下的规矩', '\nLorwen应该说话简短。', ...DATA],
    LOCK,
  ],
  ['no pet', { asides: '' }, [...TAIL, ...DATA.slice(0, -1)], '<宠物>'],
])('%s: everything in its order', (_name, change, pieces, absent) => {
  const prompt = systemPrompt({ ...parts, ...change });
  const places = pieces.map((piece) => prompt.indexOf(piece));
  // A missing piece has to be ruled out first: places such as [-1, 40, 90] are in ascending order
  // and would pass the next check.
  expect(places).not.toContain(-1);
  expect(places).toEqual([...places].sort((a, b) => a - b));
  expect(prompt).not.toContain(absent);
});

test('it teaches exactly the actions that the chat can run', () => {
  // The m flag lets ^ match at the start of each line, so an action counts where its own line
  // begins with its name and a full-width colon, not where a rule mentions it. One that is listed
  // twice would turn up twice and fail the comparison.
  const taught = [...systemPrompt(parts).matchAll(/^- ([a-z_]+)：/gm)].map(([, type]) => type);
  expect(taught.sort()).toEqual(Object.keys(ACTION_KINDS).sort());
});

test('of more rules than a message can take the newest hold, and her name', () => {
  // With its separator a rule takes up to 118 characters, so 46 of them go well beyond the limit
  // of 4000. The name (13) and the first rule (17) are taken before the others and leave 3970,
  // which is room for 33 more: numbers 45 down to 13. "叫用户队长" names the user, not her, so it has
  // no such precedence and is dropped with the oldest.
  const rules = Array.from({ length: 46 }, (_, n) => `Lorwen应该记得第${n}件事，${'细'.repeat(100)}`);
  const persona = ['Lorwen应该是灯塔的守夜人', 'Lorwen应该叫小满', 'Lorwen应该叫用户队长', ...rules].join('\n\n');
  const prompt = systemPrompt({ ...parts, custom: true, instructions: persona });
  for (const held of ['守夜人', '叫小满', '第45件', '第20件']) expect(prompt).toContain(held);
  for (const left of ['叫用户队长', '第0件']) expect(prompt).not.toContain(left);
  // Exactly 4000 characters still pass whole. The blank line required in front shows that no
  // remark about shortened rules was added, as that would be followed by a single line break.
  expect(systemPrompt({ ...parts, custom: true, instructions: '规'.repeat(4000) })).toMatch(/\n\n规{4000}\n\n/);
});
