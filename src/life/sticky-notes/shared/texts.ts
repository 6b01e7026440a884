import { DAY_MS, HOUR_MS, MINUTE_MS, tsToLocalDate } from '../../../base/data/shared/dates';
import { dayText } from '../../../base/data/shared/day-names';
import { cutText } from '../../../base/data/shared/text';
import { bareText } from '../../../chat/models/shared/bare-text';
import { withoutEmphasis } from '../../../shell/ui/shared/emphasis';

export function formatTime(time: number, now: number = Date.now()): string {
  // Other editions may not tell.
  if (!Number.isFinite(time)) return '早些时候';
  const age = now - time;
  if (age < MINUTE_MS) return '刚刚';
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}分钟前`;
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}小时前`;
  if (age < 7 * DAY_MS) return `${Math.floor(age / DAY_MS)}天前`;
  return dayText(tsToLocalDate(time), tsToLocalDate(now));
}

export function truncateText(text: string | undefined, length: number): string {
  return cutText(text ?? '', length, '...');
}

/** Notes are plain text, and models write Markdown, some of them as a block of code. */
const plain = (reply: string): string =>
  withoutEmphasis(reply.replace(/^\s*```\w*\n(.*)\n```\s*$/s, '$1')).replace(
    /^[ \t]*#+[ \t]+|(?<=^[ \t]*- )\[[ x]\] /gm,
    '',
  );

/** What models put in front of what they were asked for. */
const LEAD_IN = String.raw`^(?:.*[!！:：]\s*\n\s*)?`;
const TITLE_LINE = new RegExp(String.raw`${LEAD_IN}(?:【标题】|标题(?=[:：]))[:：]?\s*(?!内容[:：]).*`);
const LABEL = new RegExp(`${LEAD_IN}内容[:：]`);

/** Without its marker only the beginning tells: further down a note may have a line "内容：" of its own. */
function contentOf(reply: string): string {
  const text = bareText(plain(reply));
  const marked = /【内容】[:：]?(.*)/s.exec(text)?.[1];
  return (marked ?? text.replace(TITLE_LINE, '').trim().replace(LABEL, '')).trim() || text;
}

/** Without the quotes that models like to put around it. */
const titleIn = (reply: string): string =>
  (/(?:【标题】|^\s*标题(?=[:：]))[:：]?\s*(?!内容[:：])(.*?)(?:【内容】|$)/m.exec(plain(reply))?.[1] ?? '')
    .trim()
    .replace(/^(["'“‘「『【])([^"'”’」』】]*)["'”’」』】]$/, '$2');

const NOTE_RULES =
  '他说的每一点都要留下，再补上一个下一步。他没说的时间、数字、名字和地点不要自己添，几句话说得完就别写长，不用 Markdown。';

export function draftPrompt(keywords: string, details = ''): string {
  const typed = [keywords, details].filter(Boolean).join('\n');
  return `请把用户随手写的几个字写成一张便利贴。${NOTE_RULES}\n\n回复格式：\n【标题】10字以内\n【内容】正文，不超过150字\n\n用户写的：${typed}`;
}

export function readDraft(reply: string, keywords: string): { title: string; content: string } {
  return { title: titleIn(reply) || keywords, content: contentOf(reply) };
}

export function expandPrompt(title: string, content: string): string {
  return `请把用户的这张便利贴写得更清楚、更好用。${NOTE_RULES}\n\n回复格式：\n【内容】正文\n\n标题：${title || '无'}\n内容：${content || '空'}`;
}

export const readExpansion = contentOf;

const NUMBER = /\d+(?:[.:：]\d+)*%?/g;
const LIST_NUMBER = /^[ \t]*\d+[.、)）]/gm;

/** What to tell of the numbers that a model has put into a note: nobody knows where they come from. "" for none. */
export function strangeNumbers(text: string, own: string): string {
  const known = new Set(own.match(NUMBER));
  const strange = new Set(
    text
      .replace(LIST_NUMBER, '')
      .match(NUMBER)
      ?.filter((number) => !known.has(number)),
  );
  return strange.size > 0 ? `${[...strange].slice(0, 3).join('、')} 是 AI 自己写的，核对一下再保存` : '';
}

export const TITLE_PROMPT =
  '你是一个标题生成助手。用户会给你一段文字，你需要根据内容生成一个简短标题。要求：1. 标题字数控制在10字以内；2. 只输出标题，不要任何其他内容；3. 不要使用引号包裹标题。';

/** Some models say first that it comes, repeat what they were asked for, or give reasons below it. */
export function readTitle(reply: string): string {
  const lines = plain(reply)
    .split('\n')
    .filter((line) => line.trim());
  const title = lines.find((line) => !/[:：]\s*$/.test(line)) ?? lines[0] ?? '';
  return titleIn(reply) || titleIn(`【标题】${title}`);
}
