/*
 * Pins down the text steps between a day and its diary draft: which summary and which chat lines
 * count as the day, what the prompt says about it, and how the model's answer is cleaned. Each
 * step is a plain function from values to text, so the cases need no store and no model. The
 * moments are built from local date parts, because messages are assigned to days by local time.
 */
import { expect, test } from 'vitest';
import type { KnowledgeCard } from '../../../shell/store/shared/records';
import { buildFeynmanMessage } from '../../knowledge/shared/feynman';
import {
  buildDiaryPrompt,
  cleanDraftText,
  getWeekdayZh,
  hasUsableSummary,
  stripDailyHeader,
  talkOf,
} from './diary-draft';

test('only a summary with a text behind its heading can become a diary', () => {
  expect(stripDailyHeader('## 2025-03-03\n\n- 聊了论文\n')).toBe('- 聊了论文');
  // Only an ISO date makes a daily heading; another heading belongs to the summary and stays.
  expect(stripDailyHeader('## 三月三日\n聊了论文')).toBe('## 三月三日\n聊了论文');
  expect(['## 2025-03-03\n\n', '', undefined].filter(hasUsableSummary)).toEqual([]);
});

test('what was said in the chat counts for its day, once the user has said something', () => {
  const at = (day: number, hour: number): number => new Date(2025, 2, day, hour).getTime();
  // The first message is an hour before midnight and falls out; the second, at 0:00, already
  // belongs to 3 March.
  const messages = [
    { id: '1', role: 'user', content: '昨天的', ts: at(2, 23) },
    { id: '2', role: 'user', content: ' 论文改完了 ', ts: at(3, 0) },
    { id: '3', role: 'assistant', content: '太好了', ts: at(3, 23) },
    { id: '4', role: 'assistant', content: '早', ts: at(4, 8) },
  ] as const;
  // On 4 March only the assistant speaks, so that day has no talk.
  expect(['2025-03-03', '2025-03-04'].map((day) => talkOf(messages, day))).toEqual([
    '用户：论文改完了\nLorwen：太好了',
    '',
  ]);
});

test('an article that the user explains, or quotes, is nothing that they have lived through', () => {
  const say = (content: string) =>
    talkOf([{ id: '1', role: 'user', content, ts: new Date(2025, 2, 3).getTime() }], '2025-03-03');
  const article = { title: '旅行', rawText: '今天我在巴黎丢了钱包。' } as KnowledgeCard;
  // The dot matches no line break, so the pattern also proves that the article's text is gone: one
  // line remains, ending in the title.
  expect(say(buildFeynmanMessage(article))).toMatch(/^用户：我来把一张知识卡讲给你听.*旅行\]$/);
  expect(say('> 今天我在巴黎丢了钱包。\n\n这段写得真好')).toBe('用户：这段写得真好');
  // Without its quotation the message is empty and is dropped, which leaves no user words.
  expect(say('> 今天我在巴黎丢了钱包。')).toBe('');
});

test('the model is told the day, and the name where there is one', () => {
  expect(buildDiaryPrompt({ dateStr: '2025-03-03', summary: ' 聊了论文 ', userName: '小林' })[1]?.content).toBe(
    '日期：2025-03-03（周一）\n用户姓名：小林\n\n这一天：\n聊了论文',
  );
  expect(buildDiaryPrompt({ dateStr: '2025-3-3', summary: '' })[1]?.content).toMatch(/^日期：2025-3-3\n\n这一天/);
  // Well formed, but February has no 30th, so there is no weekday.
  expect(getWeekdayZh('2025-02-30')).toBe('');
});

// At most two opening lines are dropped: of "# 日记", "2025-03-03", "# 雨" the third stays. A blank
// line behind a dropped heading is no noise and ends the dropping, so a date after it is kept.
test.each([
  ['a code fence', '```\n今天下雨。\n```', '今天下雨。'],
  ['an introduction', '以下是为你生成的日记：\n今天下雨。', '今天下雨。'],
  ['a first sentence that only looks like one', '这是我的日记，记录今天的事', '这是我的日记，记录今天的事'],
  ['heading and date', '# 日记\n2025年3月3日 周一\n今天下雨。', '今天下雨。'],
  [
    'a date in bold',
    '好的，这是你的日记草稿：\n\n**2025年3月3日 周一 晴**\n\n今天下雨。\n\n需要我帮你再改改吗？',
    '今天下雨。',
  ],
  ['a date behind a blank line', '# 日记\n\n2025年3月3日\n今天下雨。', '2025年3月3日\n今天下雨。'],
  ['a third such line', '# 日记\n2025-03-03\n# 雨\n今天', '# 雨\n今天'],
  ['quote marks and bold', '> 今天**下雨**。\r\n>很大。', '今天下雨。\n很大。'],
  ['marks around the whole', '“今天下雨。”', '今天下雨。'],
  ['a quotation at each end', '“下雨了。”他说。我说：“带伞。”', '“下雨了。”他说。我说：“带伞。”'],
  ['many blank lines', '今天\n\n\n\n明天', '今天\n\n明天'],
  ['too long', '长'.repeat(2500), '长'.repeat(2000)],
  ['nothing but noise', '```\n# 日记\n```', ''],
])('a draft loses what a diary has not: %s', (_, raw, text) => {
  expect(cleanDraftText(raw)).toBe(text);
});
