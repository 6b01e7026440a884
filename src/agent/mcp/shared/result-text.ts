import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';

export const MCP_DESCRIPTION_MAX = 500; // UTF-16 units, as below
export const MCP_RESULT_MAX = 30_000;

/** How a server's answer enters the conversation: both caps are the only bound on what it sends. */
export const capMcpResult = (text: string): string =>
  cutText(text, MCP_RESULT_MAX, `\n…[结果超长已截断，原始 ${text.length} 字符]`);

/** The text of an answer's blocks, or of its structured form when that is all there is. */
export function mapMcpContentToText(content: readonly unknown[], structured?: unknown): string {
  const text = content
    .filter(isRecord)
    .flatMap((block) => textOfBlock(block) ?? [])
    .join('\n');
  return text || (structured === undefined ? '' : JSON.stringify(structured)) || '[服务器返回空内容]';
}

function textOfBlock(block: JsonRecord): string | null {
  const kind = block.mimeType ? `，${block.mimeType}` : '';
  switch (block.type) {
    case 'text':
      return typeof block.text === 'string' ? block.text : null;
    case 'image':
      return `[图片内容${kind}，Lorwen暂不支持展示]`;
    case 'audio':
      return `[音频内容${kind}，Lorwen暂不支持播放]`;
    case 'resource':
      return textOfResource(recordOf(block.resource));
    case 'resource_link':
      return `[资源链接 ${block.title || block.name || '未命名'}] ${block.uri ?? ''}`.trimEnd();
    default:
      return `[未知内容类型: ${block.type || '未命名'}]`;
  }
}

function textOfResource({ uri, text, blob, mimeType }: JsonRecord): string {
  const label = uri ? `资源 ${uri}` : '资源';
  if (typeof text === 'string' && text) return `[${label}]\n${text}`;
  if (blob) return `[二进制资源 ${uri || '无 uri'}${mimeType ? `，${mimeType}` : ''}，Lorwen暂不支持解析]`;
  return `[${label}，无可读内容]`;
}
