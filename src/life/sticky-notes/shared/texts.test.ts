/*
 * Checks how the age of a note is worded and how titles, texts and strange numbers are read out of
 * the replies of a model. The replies vary in markers, Markdown, quotes and chatter around the
 * answer.
 */
import { expect, test } from 'vitest';
import { formatTime, readDraft, readExpansion, readTitle, strangeNumbers } from './texts';

/**
 * Months count from 0, so this is noon on 10 June, and seven days earlier is 3 June.
 */
const now = new Date(2025, 5, 10, 12).getTime();

test.each([
  [-5000, '刚刚'],
  [59_999, '刚刚'],
  [60_000, '1分钟前'],
  [3 * 3_600_000, '3小时前'],
  [7 * 86_400_000 - 1, '6天前'],
  [7 * 86_400_000, '6月3日'],
])('a note of %i ms ago is from %s', (age, text) => {
  expect(formatTime(now - age, now)).toBe(text);
});

test.each([
  ['【标题】早餐计划\n【内容】燕麦\n鸡蛋\n', { title: '早餐计划', content: '燕麦\n鸡蛋' }],
  ['好的！【标题】 早餐【内容】燕麦', { title: '早餐', content: '燕麦' }],
  ['燕麦加鸡蛋', { title: '关键词', content: '燕麦加鸡蛋' }],
  ['**【标题】** “早餐”\n**【内容】** **燕麦**\n3*4 勺', { title: '早餐', content: '燕麦\n3*4 勺' }],
  ['### 标题：早餐\n\n内容：燕麦', { title: '早餐', content: '燕麦' }],
  ['【标题】\n早餐\n【内容】\n燕麦', { title: '早餐', content: '燕麦' }],
  ['标题：\n内容：燕麦', { title: '关键词', content: '燕麦' }],
  ['```markdown\n【标题】早餐\n【内容】燕麦\n```', { title: '早餐', content: '燕麦' }],
  ['好的，写好了：\n标题：早餐\n内容：燕麦', { title: '早餐', content: '燕麦' }],
  [
    '好的！\n\n**标题：** 早餐\n**内容：** \n- [ ] 燕麦\n\n需要我帮你设置提醒吗？',
    { title: '早餐', content: '- 燕麦' },
  ],
  ['燕麦\n\n（以上是便利贴，需要修改吗？）', { title: '关键词', content: '燕麦' }],
  ['以下是要买的：\n燕麦', { title: '关键词', content: '以下是要买的：\n燕麦' }],
  ['时间：周三\n地点：二楼\n内容：排期', { title: '关键词', content: '时间：周三\n地点：二楼\n内容：排期' }],
  ['【标题】例会\n时间：周三\n内容：排期', { title: '例会', content: '时间：周三\n内容：排期' }],
])('the draft %j', (reply, draft) => {
  // The second argument is the title to fall back on when the reply names none.
  expect(readDraft(reply, '关键词')).toEqual(draft);
  expect(readExpansion(reply)).toBe(draft.content);
});

test('numbers that the user never wrote are named, those of a list are not', () => {
  // The list marks 1. and 2. are dropped and the 10 of 10kg is in the user's text, which leaves
  // 10:00 alone.
  expect(strangeNumbers('1. 周六 10:00 打疫苗\n2. 猫砂 10kg', '周六打疫苗，猫砂 10kg')).toMatch(/^10:00 是/);
  expect(strangeNumbers('留存 15%', '留存 15%')).toBe('');
});

test.each([
  ['「暖光」', '暖光'],
  ['"暖光"\n因为说的是灯', '暖光'],
  ['**【标题】** 暖光', '暖光'],
  ['# **暖光**', '暖光'],
  ['【标题】\n暖光', '暖光'],
  ['标题：《红楼梦》读后', '《红楼梦》读后'],
  ['给文章起标题', '给文章起标题'],
  ['好的，标题如下：\n\n暖光', '暖光'],
  [' 比十个字还要长一些的标题 ', '比十个字还要长一些的标题'],
])('the title %j', (reply, title) => {
  expect(readTitle(reply)).toBe(title);
});
