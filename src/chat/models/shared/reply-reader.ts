import { isRecord, type JsonRecord, parseJson, recordOf, recordsOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import { type Breach, breachOf, errorInFrame, isWebPage, ModelError, WEB_PAGE } from './model-error';
import { ThoughtFilter } from './thought-filter';
import { type ModelToolCall, ToolCallJoiner } from './tool-calls';
import { type ChatUsage, normalizeChatUsage } from './usage';

/** What the chat shows for a reply without any text. */
export const EMPTY_REPLY = '（无回复）';

export interface ModelReply {
  /** Without any thoughts. */
  text: string;
  thinking: string;
  /** The thoughts as the service sent them, under its own names: they go back to it beside the calls. */
  thinkingFields: JsonRecord;
  calls: ModelToolCall[];
  /** null: none was reported. */
  usage: ChatUsage | null;
  /** The service ended it for its length. */
  isCut: boolean;
  /** False: the answer broke off before its end, or was none at all. */
  whole: boolean;
  /** The service ended it before it was said, and told why. */
  breach: Breach | null;
  /** How many tools the service wasn't told of, since it refuses them. */
  toolsLeftOut: number;
}

export interface ReplyListeners {
  /** `textSoFar` gets shorter when what came before turns out to have been a thought. */
  onText?(piece: string, textSoFar: string): void;
  onThinking?(piece: string): void;
  /** The model is to end before it goes on as "User:", too: nobody wants to read a dialogue. */
  endsAtSpeaker?: boolean;
  /** Any sign of life, also one without text. */
  onActivity?(): void;
  /** A piece of the reply, also one without text. Busy services send other signs of life for minutes before the first. */
  onFrame?(): void;
}

/** Reads a successful response of any of the supported protocols, streamed or not. */
export async function readReply(response: Response, listeners: ReplyListeners = {}): Promise<ModelReply> {
  const reply = new ReplyBuilder(listeners);
  try {
    await read(response, reply, listeners);
  } catch (error) {
    // What goes wrong behind its last word takes nothing away from it.
    if (!reply.whole) throw error;
  }
  return reply.result();
}

async function read(response: Response, reply: ReplyBuilder, listeners: ReplyListeners): Promise<void> {
  const decoder = new TextDecoder();
  let streams = /text\/event-stream|application\/x-ndjson/.test(response.headers.get('content-type') ?? '');
  let text = '';
  listeners.onActivity?.();
  const reader = response.body?.getReader();
  try {
    for (let block = await reader?.read(); block && !block.done; block = await reader?.read()) {
      listeners.onActivity?.();
      text += decoder.decode(block.value, { stream: true });
      // Some services don't say that they stream.
      streams ||= /^\s*(data|event|id|retry)?:/.test(text);
      if (!streams) continue;
      const lines = text.split('\n');
      text = lines.pop()!;
      for (const line of lines) reply.takeLine(line);
      if (reply.isOver) return;
    }
  } finally {
    // Some services leave the connection open.
    reader?.cancel().catch(() => {});
  }
  if (streams) reply.takeLine(text);
  else if (isWebPage(text)) throw new ModelError(response.status, WEB_PAGE, text);
  else reply.takeWhole(text);
}

/** A listener's failure is its own; the reply goes on. */
function tell<Args extends string[]>(listener: ((...args: Args) => void) | undefined, ...args: Args): void {
  try {
    listener?.(...args);
  } catch (error) {
    console.warn('[chat] 回复处理失败:', error);
  }
}

/** What a piece of a message may hold. */
const PARTS = ['content', 'reasoning_content', 'reasoning', 'reasoning_details', 'tool_calls'];

/** Puts a reply together from its frames; one that isn't streamed is a single frame. */
class ReplyBuilder {
  private readonly calls = new ToolCallJoiner();
  private readonly thinkingFields: JsonRecord = {};
  private thinking = '';
  private usage: JsonRecord = {};
  private isCut = false;
  whole = false;
  /** Nothing more comes, no usage either. */
  isOver = false;
  private breach: Breach | null = null;
  private hasPieces = false;
  private readonly content: ThoughtFilter;

  constructor(private readonly listeners: ReplyListeners) {
    this.content = new ThoughtFilter(
      {
        onText: (piece) => tell(listeners.onText, piece, this.content.text),
        onThinking: (piece) => this.addThinking(piece),
      },
      listeners.endsAtSpeaker,
    );
  }

  takeLine(line: string): void {
    const payload = line.replace(/^\s*data:/, '').trim();
    if (payload === '[DONE]') this.whole = this.isOver = true;
    if (!payload.startsWith('{')) return;
    const frame = parseJson(payload);
    if (isRecord(frame)) this.takeFrame(frame);
    else console.debug('[chat] 跳过无法解析的数据帧');
  }

  takeWhole(text: string): void {
    const body = parseJson(text);
    this.takeFrame(recordOf(body));
    this.whole = isRecord(body);
  }

  private takeFrame(frame: JsonRecord): void {
    const failure = errorInFrame(frame);
    if (failure) {
      failure.isLate = this.thinking + this.content.text !== '';
      throw failure;
    }
    tell(this.listeners.onFrame);
    const choice = recordOf(recordsOf(frame.choices)[0]);
    const delta = recordOf(frame.delta);
    const reasons = [choice.finish_reason, delta.stop_reason, frame.stop_reason, frame.done_reason];
    const reason = reasons.map(asText).find(Boolean) ?? '';
    this.isCut ||= /^(?:length|(?:max_|model_)(?:(?:output|completion)_)?(?:tokens|length))$/i.test(reason);
    this.breach ??= breachOf(reason);
    this.isOver ||= frame.type === 'message_stop' || frame.done === true;
    this.whole ||= this.isOver || Boolean(reason);
    // A model that goes on by itself ends only where it has no room left.
    this.isOver ||= this.content.goesOn;
    // The Messages protocol tells the prompt's tokens at the beginning and the reply's at the end; Kimi beside the last piece.
    Object.assign(this.usage, choice.usage, frame.usage, recordOf(frame.message).usage);

    const piece = recordOf(choice.delta);
    this.hasPieces ||= frame.type === 'content_block_delta' || PARTS.some((part) => [piece[part]].flat().some(Boolean));
    this.takeMessage(piece);
    if (frame.type === 'content_block_delta') this.takeContent([{ ...delta, text: delta.text ?? frame.text }]);
    if (frame.type === 'message_delta') this.takeContent([delta]);
    // Some services say the whole reply once more behind its pieces.
    if (this.hasPieces) return;
    this.takeMessage(recordOf(choice.message));
    if (isRecord(frame.message)) this.takeContent(frame.message.content);
    if (Array.isArray(frame.content)) this.takeContent(frame.content);
  }

  /** A message of Chat Completions, or a piece of one. */
  private takeMessage(message: JsonRecord): void {
    for (const field of ['reasoning_content', 'reasoning']) {
      const piece = asText(message[field]);
      if (piece) this.thinkingFields[field] = asText(this.thinkingFields[field]) + piece;
    }
    if (Array.isArray(message.reasoning_details)) this.takeDetails(recordsOf(message.reasoning_details));
    // Relays send the same thought under both names.
    this.addThinking(asText(message.reasoning_content) || asText(message.reasoning));
    this.takeContent(message.content);
    this.takeCalls(message.tool_calls);
  }

  /** Behind its turn a model calls what nobody has asked for. */
  private takeCalls(pieces: unknown): void {
    if (recordsOf(pieces).length === 0) return;
    this.content.end();
    if (!this.content.isOver) this.calls.take(pieces);
  }

  /** Pieces of one detail have the same index; its signature comes with the last. */
  private takeDetails(pieces: JsonRecord[]): void {
    const details = recordsOf<JsonRecord>(this.thinkingFields.reasoning_details);
    for (const piece of pieces) {
      const open = details.find(
        ({ index, type }) => index !== undefined && index === piece.index && type === piece.type,
      );
      if (!open) details.push({ ...piece });
      else
        for (const [name, value] of Object.entries(piece))
          open[name] = ['text', 'summary', 'data'].includes(name) ? asText(open[name]) + asText(value) : value;
    }
    this.thinkingFields.reasoning_details = details;
  }

  /** A text, or a list of parts. */
  private takeContent(content: unknown): void {
    if (typeof content === 'string') this.content.take(content);
    for (const part of recordsOf<JsonRecord>(content)) {
      const type = asText(part.type);
      if (/^(thinking|reasoning)/.test(type)) this.addThinking(plainText(part.thinking) || asText(part.text));
      else if (type !== 'signature_delta') this.content.take(asText(part.text) || asText(part.content));
    }
  }

  private addThinking(piece: string): void {
    if (!piece) return;
    this.thinking += piece;
    tell(this.listeners.onThinking, piece);
  }

  result(): ModelReply {
    this.content.end();
    const { thinkingFields, breach } = this;
    const { isOver } = this.content;
    return {
      text: said(this.content.text),
      thinking: said(this.thinking),
      thinkingFields,
      calls: this.calls.result(),
      usage: normalizeChatUsage(this.usage),
      isCut: this.isCut && !isOver,
      whole: this.whole || isOver,
      breach,
      toolsLeftOut: 0,
    };
  }
}

/** Models leave line breaks where they have nothing to say. */
const said = (text: string): string => (text.trim() ? text : '');

/** A text, also when it is cut into a list of parts. */
const plainText = (value: unknown): string =>
  asText(value) ||
  recordsOf<JsonRecord>(value)
    .map(({ text }) => asText(text))
    .join('');
