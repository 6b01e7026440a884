import { isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';

/** What a reply without any text reads as. */
export const EMPTY_REPLY = '（无回复）';

export interface ChatUsage {
  prompt: number;
  completion: number;
  total: number;
}

export interface ReadReply {
  /** The reply's text, or `EMPTY_REPLY`. Thinking is never part of it. */
  text: string;
  usage: ChatUsage | null;
  /** Why a streamed reply ended, "" when it didn't say. */
  stopReason: string;
  /** Characters received of each kind in a stream. */
  thinkingLength: number;
  textLength: number;
}

export interface ReplyListeners {
  onText(piece: string, textSoFar: string): void;
  onThinking?(piece: string): void;
  /** Any sign of life, also one without text. */
  onActivity(): void;
}

/** An answer that holds the provider's own error. */
export class ReplyError extends Error {}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
const firstChoice = (frame: JsonRecord): JsonRecord =>
  recordOf(Array.isArray(frame.choices) ? frame.choices[0] : undefined);

export function normalizeChatUsage(raw: unknown): ChatUsage | null {
  const usage = recordOf(raw);
  const count = (...names: string[]): number => names.map((name) => Number(usage[name])).find((n) => n > 0) ?? 0;
  const prompt = count('prompt_tokens', 'input_tokens');
  const completion = count('completion_tokens', 'output_tokens');
  if (!prompt && !completion) return null;
  return { prompt, completion, total: count('total_tokens') || prompt + completion };
}

/**
 * The message of an error object, as providers put it into bodies and streams; "" without an error, and `wordless` for
 * one that says nothing.
 */
export function providerErrorMessage(body: unknown, wordless = '模型服务返回了错误'): string {
  const { error, message, type } = recordOf(body);
  if (!error && type !== 'error') return '';
  const { message: reason, msg } = recordOf(error);
  return textOf(error) || textOf(reason) || textOf(msg) || textOf(message) || wordless;
}

/** Reads a successful response of any of the supported protocols, streamed or not. */
export async function readReply(response: Response, listeners: ReplyListeners): Promise<ReadReply> {
  listeners.onActivity();
  const type = response.headers.get('content-type') ?? '';
  if (!/text\/event-stream|application\/x-ndjson/.test(type)) return readPlainReply(response, listeners);

  const reply = new StreamedReply(listeners);
  const decoder = new TextDecoder();
  const reader = response.body!.getReader();
  let unfinished = '';
  for (let block = await reader.read(); !block.done; block = await reader.read()) {
    listeners.onActivity();
    const lines = (unfinished + decoder.decode(block.value, { stream: true })).split('\n');
    unfinished = lines.pop()!;
    for (const line of lines) reply.takeLine(line);
  }
  return reply.result();
}

async function readPlainReply(response: Response, listeners: ReplyListeners): Promise<ReadReply> {
  const body = recordOf(await response.json().catch(() => null));
  const failure = providerErrorMessage(body);
  if (failure) throw new ReplyError(failure);
  const blocks = Array.isArray(body.content) ? body.content.map(recordOf) : [];
  const text =
    textOf(recordOf(firstChoice(body).message).content) ||
    blocks
      .filter((block) => block.type !== 'thinking')
      .map((block) => textOf(block.text))
      .join('');
  if (text) tell(listeners.onText, text, text);
  const usage = normalizeChatUsage(body.usage);
  return { text: text || EMPTY_REPLY, usage, stopReason: '', thinkingLength: 0, textLength: 0 };
}

/** A listener's failure is its own; the reply goes on. */
function tell<Args extends string[]>(listener: (...args: Args) => void, ...args: Args): void {
  try {
    listener(...args);
  } catch (error) {
    console.warn('[chat] 回复处理失败:', error);
  }
}

class StreamedReply {
  private text = '';
  private thinkingLength = 0;
  private stopReason = '';
  private usage: ChatUsage | null = null;

  constructor(private readonly listeners: ReplyListeners) {}

  takeLine(line: string): void {
    if (!line.startsWith('data:')) return;
    const payload = line.slice('data:'.length).trim();
    if (payload === '[DONE]') return;
    let frame: unknown;
    try {
      frame = JSON.parse(payload);
    } catch {
      console.debug('[chat] 跳过无法解析的数据帧');
      return;
    }
    if (isRecord(frame)) this.takeFrame(frame);
  }

  private takeFrame(frame: JsonRecord): void {
    const failure = providerErrorMessage(frame);
    if (failure) throw new ReplyError(failure);

    const choice = firstChoice(frame);
    const delta = recordOf(frame.delta);
    this.usage = normalizeChatUsage(frame.usage) ?? this.usage;
    this.stopReason = textOf(choice.finish_reason) || this.stopReason;
    if (frame.type === 'message_delta') this.stopReason = textOf(delta.stop_reason) || this.stopReason;

    const { onThinking, onText } = this.listeners;
    for (const piece of thinkingPieces(frame, recordOf(choice.delta), delta)) {
      this.thinkingLength += piece.length;
      if (onThinking) tell(onThinking, piece);
    }
    const piece = textPiece(frame, recordOf(choice.delta), delta);
    if (!piece) return;
    this.text += piece;
    tell(onText, piece, this.text);
  }

  result(): ReadReply {
    return {
      text: this.text || EMPTY_REPLY,
      usage: this.usage,
      stopReason: this.stopReason,
      thinkingLength: this.thinkingLength,
      textLength: this.text.length,
    };
  }
}

function thinkingPieces(frame: JsonRecord, choiceDelta: JsonRecord, delta: JsonRecord): string[] {
  const isThinking = frame.type === 'content_block_delta' && delta.type === 'thinking_delta';
  // Relays and local services name it "reasoning".
  const reasoning = textOf(choiceDelta.reasoning_content) || textOf(choiceDelta.reasoning);
  return [reasoning, isThinking ? textOf(delta.thinking) || textOf(delta.text) : ''].filter(Boolean);
}

/** Chat Completions, Anthropic Messages (relays make up types of their own), then Ollama. */
function textPiece(frame: JsonRecord, choiceDelta: JsonRecord, delta: JsonRecord): string {
  const hidden = delta.type === 'thinking_delta' || delta.type === 'signature_delta';
  const blockText = textOf(delta.text) || textOf(delta.content);
  return (
    textOf(choiceDelta.content) ||
    (frame.type === 'content_block_delta' && !hidden ? blockText || textOf(frame.text) : '') ||
    (frame.type === 'message_delta' ? blockText : '') ||
    textOf(recordOf(frame.message).content)
  );
}
