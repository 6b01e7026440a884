import { DAY_MS, HOUR_MS, MINUTE_MS, tsToLocalDate } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';

export function formatTime(time: number, now: number = Date.now()): string {
  const age = now - time;
  if (age < MINUTE_MS) return '刚刚';
  if (age < HOUR_MS) return `${Math.floor(age / MINUTE_MS)}分钟前`;
  if (age < DAY_MS) return `${Math.floor(age / HOUR_MS)}小时前`;
  if (age < 7 * DAY_MS) return `${Math.floor(age / DAY_MS)}天前`;
  return tsToLocalDate(time);
}

export function truncateText(text: string | undefined, length: number): string {
  return cutText(text ?? '', length, '...');
}

/** Null when the model did not keep to the form that it was asked for. */
const afterMarker = (reply: string, marker: RegExp): string | null => marker.exec(reply)?.[1]?.trim() ?? null;
const contentOf = (reply: string): string => afterMarker(reply, /【内容】(.*)/s) ?? reply.trim();

export function draftPrompt(keywords: string): string {
  return `你是便利贴助手。回复格式：\n【标题】简短标题（10字内）\n【内容】正文（50-150字）\n\n用户输入：${keywords}`;
}

export function readDraft(reply: string, keywords: string): { title: string; content: string } {
  return { title: afterMarker(reply, /【标题】\s*(.*?)(?:【内容】|$)/m) || keywords, content: contentOf(reply) };
}

export function expandPrompt(title: string, content: string): string {
  return `扩展便利贴内容。回复格式：\n【内容】扩展后正文\n\n标题：${title}\n内容：${content || '空'}`;
}

export const readExpansion = contentOf;

export const TITLE_PROMPT =
  '你是一个标题生成助手。用户会给你一段文字，你需要根据内容生成一个简短标题。要求：1. 标题字数控制在10字以内；2. 只输出标题，不要任何其他内容；3. 不要使用引号包裹标题。';

/** Models like to put quotes around a title, and reasons below it. */
export function readTitle(reply: string): string {
  const [firstLine = ''] = reply.trim().split('\n');
  return firstLine
    .trim()
    .replace(/^["「」]|["「」]$/g, '')
    .trim();
}
