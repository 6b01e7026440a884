export interface ServerEvent {
  /** "message" unless the server names it. */
  type: string;
  data: string;
}

/** Reads one stream of server-sent events, whose text may be cut anywhere. */
export class EventStreamParser {
  /** Where the stream can be taken up again; "" when the server numbers nothing. */
  lastEventId = '';
  /** How long the server asks to wait before that. */
  retryMs: number | null = null;
  private pending = '';
  private type = '';
  private id = '';
  private data: string[] = [];

  /** The events that this piece completes. */
  feed(chunk: string): ServerEvent[] {
    const text = this.pending + chunk;
    // The last character may be the first half of a CR LF.
    const held = text.endsWith('\r') ? '\r' : '';
    const lines = text.slice(0, text.length - held.length).split(/\r\n|\r|\n/);
    this.pending = lines.pop()! + held;
    return lines.flatMap((line) => this.takeLine(line) ?? []);
  }

  private takeLine(line: string): ServerEvent | null {
    if (!line) return this.dispatch();
    const [, field, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line)!;
    if (field === 'event') this.type = value;
    else if (field === 'data') this.data.push(value);
    else if (field === 'id' && !value.includes('\0')) this.id = value;
    else if (field === 'retry' && /^\d+$/.test(value)) this.retryMs = Number(value);
    return null;
  }

  private dispatch(): ServerEvent | null {
    const { type, data } = this;
    this.lastEventId = this.id;
    this.type = '';
    this.data = [];
    return data.length > 0 ? { type: type || 'message', data: data.join('\n') } : null;
  }
}
