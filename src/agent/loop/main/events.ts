import { mapStrings, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';

const DELTA_MS = 50;
const MAX_TEXT = 100_000; // characters

type Delta = 'thinking_delta' | 'reasoning_delta';

/** A copy in which no text is so long that it would block a page. */
export const cutTexts = <T>(value: T): T =>
  mapStrings(value, (text) => cutText(text, MAX_TEXT, `\n...（已截断，完整内容共 ${text.length} 字）`));

/** What is typed into a terminal may be a password: only the card that asks for it shows it. */
function withoutTyping(event: AgentProgressEvent): AgentProgressEvent {
  if (!('toolName' in event) || event.toolName.toLowerCase() !== 'terminal') return event;
  const shorten = (value: unknown): unknown => {
    const { input } = recordOf(value);
    return typeof input === 'string' ? { ...recordOf(value), input: `（${input.length} 个字符）` } : value;
  };
  const args = 'args' in event && { args: shorten(event.args) };
  const data = 'data' in event && { data: shorten(event.data) };
  return { ...event, ...args, ...data } as AgentProgressEvent;
}

/** What a run tells the windows, in its order. Pieces of streamed text are joined, so that they don't flood them. */
export class ProgressEvents {
  private pieces = '';
  private kind: Delta = 'thinking_delta';
  private timer: NodeJS.Timeout | undefined;
  private closed = false;

  constructor(
    private readonly forward: (event: AgentProgressEvent, logged: AgentProgressEvent) => unknown,
    /** Puts the user's own words back where the model has a token; what may still become one is held back. */
    private readonly reveal: (text: string) => { text: string; held: string },
    /** An event as it may stand in files. */
    private readonly hide: (event: AgentProgressEvent) => AgentProgressEvent,
    /** An event as the user reads it. */
    private readonly show: (event: AgentProgressEvent) => AgentProgressEvent,
  ) {}

  /** What it gives settles when whoever hears the event is ready for what follows. */
  readonly send = (event: AgentProgressEvent, logged = this.hide(event)): unknown => {
    this.flush(true);
    const shown = this.show(event.type === 'confirm_request' ? event : withoutTyping(event));
    if (!this.closed) return this.forward({ ...shown }, { ...withoutTyping(logged) });
  };

  stream(kind: Delta, piece: string): void {
    if (kind !== this.kind) this.flush(true);
    this.kind = kind;
    this.pieces += piece;
    this.timer ??= setTimeout(() => this.flush(false), DELTA_MS);
  }

  /** What was streamed since the last event turned out to be worth nothing. */
  drop(): void {
    this.pieces = '';
  }

  /** Nothing follows, whoever still speaks. */
  readonly close = (): void => {
    this.flush(true);
    this.closed = true;
  };

  private flush(isEnd: boolean): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    if (!this.pieces || this.closed) return;
    const { text, held } = this.reveal(this.pieces);
    this.pieces = isEnd ? '' : held;
    const event = { type: this.kind, content: isEnd ? text + held : text };
    if (event.content) void this.forward(event, this.hide(event));
  }
}
