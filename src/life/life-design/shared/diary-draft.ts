import { parseDay, tsToLocalDate, weekdayOf } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import { bareText } from '../../../chat/models/shared/bare-text';
import type { ChatMessage, Day } from '../../../shell/store/shared/records';
import { withoutEmphasis } from '../../../shell/ui/shared/emphasis';
import { withoutQuotes } from '../../../shell/ui/shared/quote-block';
import { splitFeynmanMessage } from '../../knowledge/shared/feynman';

export const MAX_DRAFT_CHARS = 2000;

export const DIARY_SYSTEM_PROMPT = `你是Lorwen，替用户写日记的伙伴。下面是用户这一天和你聊的话，和当天的任务、账单、专注这些记录，有哪样给哪样。请把它们改写成一篇日记草稿，就像用户自己在写今天。

要求：
1. 用第一人称。「我」该出现就出现，不要通篇省掉主语；语气平实，像写给自己看的。
2. 只写用户当天经历、想到和打算的事，不编经历，不编对话，也不替人编心情的细节。电脑上的文件名和文件夹不用写。
3. 写成两到四个自然段，不用列表、标题和 Markdown 符号。
4. 不超过 400 字。
5. 只输出日记正文，前后都不加说明，也不署名。`;

/** Of one day's talk: the newest part, and of each message the beginning. */
const MAX_TALK = 8000;
const MAX_SAID = 500;

/** What others have written, and the user has only sent along, is no day of theirs. */
function ownWords(content: string): string {
  const exercise = splitFeynmanMessage(content);
  return exercise ? `我来把一张知识卡讲给你听：${exercise.heading}` : withoutQuotes(content).trim();
}

/** What was said in the chat on a day; "" when the user has said nothing. */
export function talkOf(messages: readonly ChatMessage[], day: Day): string {
  const said = messages
    .filter(({ ts }) => tsToLocalDate(ts) === day)
    .map(({ role, content }) => ({ role, words: role === 'user' ? ownWords(content) : content.trim() }))
    .filter(({ words }) => words);
  if (!said.some(({ role }) => role === 'user')) return '';
  return said
    .map(({ role, words }) => `${role === 'user' ? '用户' : 'Lorwen'}：${cutText(words, MAX_SAID, '……')}`)
    .join('\n')
    .slice(-MAX_TALK);
}

const textOf = (value: unknown): string => (value == null ? '' : String(value));

/** A day's summary as the memory keeps it, without the heading that names its day. */
export function stripDailyHeader(content: unknown): string {
  return textOf(content)
    .replace(/^## \d{4}-\d{2}-\d{2}[^\S\r\n]*[\r\n]\s*/, '')
    .trim();
}

export const hasUsableSummary = (content: unknown): boolean => stripDailyHeader(content) !== '';

/** "" for what is no day. */
export function getWeekdayZh(dateStr: unknown): string {
  const date = parseDay(dateStr);
  return date ? weekdayOf(date) : '';
}

export interface DiaryDay {
  dateStr: string;
  summary: string;
  userName?: string;
}

export function buildDiaryPrompt(day: DiaryDay): { role: 'system' | 'user'; content: string }[] {
  const [date, summary, name] = [day?.dateStr, day?.summary, day?.userName].map((value) => textOf(value).trim());
  const weekday = getWeekdayZh(date);
  const lines = [
    `日期：${date}${weekday && `（${weekday}）`}`,
    ...(name ? [`用户姓名：${name}`] : []),
    '',
    '这一天：',
    summary,
  ];
  return [
    { role: 'system', content: DIARY_SYSTEM_PROMPT },
    { role: 'user', content: lines.join('\n') },
  ];
}

const HEADING = /^#{1,6}\s/;
/** Some end in the weather. */
const DATE_LINE = /^[\d\s.\-/,，年月日周星期一二三四五六天]+(?:多云|晴|阴|小?雨|雪)?$/;

const isNoise = (line: string): boolean =>
  HEADING.test(line) || (line.length <= 25 && DATE_LINE.test(withoutEmphasis(line)));

/** Without what models like to put in front of a text: at most two such lines. */
function withoutOpening(lines: readonly string[]): string[] {
  const begin = lines.findIndex((line) => line.trim());
  const text = begin < 0 ? [] : lines.slice(begin);
  for (let dropped = 0; dropped < 2 && text[0] !== undefined && isNoise(text[0].trim()); dropped++) text.shift();
  return text;
}

/** Only a pair around the whole text: one that begins and one that ends with a quotation keeps its marks. */
const unquoted = (text: string): string => (/^"([^"]*)"$|^“([^“”]*)”$/.exec(text)?.slice(1).join('') ?? text).trim();

/** The text of a model's answer that a person can go on writing from; "" when there is none. */
export function cleanDraftText(raw: unknown): string {
  const lines = textOf(raw)
    .replace(/\r\n?/g, '\n')
    .split('\n')
    .filter((line) => !line.trimStart().startsWith('```'));
  const text = withoutOpening(bareText(lines.join('\n')).split('\n'))
    .map((line) => line.replace(/^\s{0,3}>\s?/, '').replace(/\*\*(.+?)\*\*/g, '$1'))
    .join('\n');
  return cutText(
    unquoted(text.trim())
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
    MAX_DRAFT_CHARS,
  );
}
