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
  /** The line that isn't over yet, in pieces: joining it anew for each would take the longer the more there is. */
  private unfinished: string[] = [];
  private endedInCr = false;
  private type = '';
  private id = '';
  private data: string[] = [];

  /** The events that this piece completes. */
  feed(chunk: string): ServerEvent[] {
    if (!chunk) return [];
    // The second half of a CR LF that was cut in two.
    const text = this.endedInCr && chunk.startsWith('\n') ? chunk.slice(1) : chunk;
    this.endedInCr = chunk.endsWith('\r');
    const lines = text.split(/\r\n|\r|\n/);
    const rest = lines.pop()!;
    if (lines.length > 0) {
      lines[0] = this.unfinished.join('') + lines[0];
      this.unfinished = [];
    }
    this.unfinished.push(rest);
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
