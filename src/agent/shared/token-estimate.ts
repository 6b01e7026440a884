import { isRecord } from '../../base/data/shared/objects';

/** What the estimate reads of a message in chat-completions form. */
interface EstimatedMessage {
  content?: unknown;
  tool_calls?: unknown;
}

const isText = (block: unknown): block is { text: string } =>
  isRecord(block) && block.type === 'text' && typeof block.text === 'string';
const isImage = (block: unknown): boolean => isRecord(block) && block.type === 'image_url';

/** The plain text of a message's content; pictures are only counted. */
export function extractContentText(content: unknown): string {
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  const text = content
    .filter(isText)
    .map((block) => block.text)
    .join('\n');
  const images = content.filter(isImage).length;
  return [text, images > 0 ? `[${images} 张图片]` : ''].filter(Boolean).join('\n');
}

/** A guess without a tokenizer: Chinese and other wide characters count a half, ASCII ones a quarter. */
function textTokens(text: string): number {
  let wide = 0;
  let narrow = 0;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    if (unit <= 0x7f) narrow++;
    // The second half of a pair belongs to the character that its first half has counted.
    else if (unit < 0xdc00 || unit > 0xdfff || !isHighHalf(text.charCodeAt(i - 1))) wide++;
  }
  return Math.ceil(wide / 2) + Math.ceil(narrow / 4);
}

const isHighHalf = (unit: number): boolean => unit >= 0xd800 && unit <= 0xdbff;

function messageTokens({ content, tool_calls }: EstimatedMessage): number {
  const text = typeof content === 'string' ? content : JSON.stringify(content ?? '');
  return textTokens(text) + (tool_calls ? 20 : 0) + 4;
}

/** Tokens of a message list. Agent, memory and the page's context ring measure with the same rule. */
export function estimateTokens(messages: readonly EstimatedMessage[] = []): number {
  return messages.reduce((sum, message) => sum + messageTokens(message), 0);
}

/** The same with pictures as a short mark, so that their data do not swell the measure. */
export function estimateTokensTextOnly(messages: readonly EstimatedMessage[] = []): number {
  return estimateTokens(
    messages.map((message) =>
      Array.isArray(message.content) && message.content.some(isImage)
        ? { ...message, content: extractContentText(message.content) }
        : message,
    ),
  );
}
