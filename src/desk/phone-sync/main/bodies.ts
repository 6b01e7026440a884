import type { IncomingMessage } from 'node:http';
import type { Limits } from './limits';

/** An envelope has a few. Texts with millions would hold up the whole process while they are parsed. */
const MARKS_LIMIT = 100;

interface Body {
  request: IncomingMessage;
  chunks: Buffer[];
  size: number;
}

/** Reads what is sent to the sync server, within limits. */
export class Bodies {
  private readonly unfinished = new Set<Body>();

  constructor(private readonly totalLimit: Limits['unfinished']) {}

  async read(request: IncomingMessage, limit: number): Promise<unknown> {
    const body: Body = { request, chunks: [], size: 0 };
    this.unfinished.add(body);
    try {
      for await (const chunk of request as AsyncIterable<Buffer>) {
        body.chunks.push(chunk);
        body.size += chunk.length;
        if (body.size > limit) this.drop(body);
        this.makeRoom();
      }
      return parse(Buffer.concat(body.chunks));
    } finally {
      this.unfinished.delete(body);
    }
  }

  private makeRoom(): void {
    let total = 0;
    for (const { size } of this.unfinished) total += size;
    for (const body of this.unfinished) {
      if (total <= this.totalLimit) return;
      total -= body.size;
      this.drop(body);
    }
  }

  private drop(body: Body): void {
    this.unfinished.delete(body);
    body.chunks = [];
    body.request.destroy(new Error('请求体过大'));
  }
}

function parse(body: Buffer): unknown {
  if (body.length === 0) return {};
  let marks = 0;
  for (const mark of ',[]{}')
    for (let at = body.indexOf(mark); at >= 0 && marks <= MARKS_LIMIT; at = body.indexOf(mark, at + 1)) marks++;
  try {
    if (marks <= MARKS_LIMIT) return JSON.parse(body.toString());
  } catch {}
  throw new Error('请求体不是合法 JSON');
}
