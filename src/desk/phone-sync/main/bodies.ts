import type { IncomingMessage } from 'node:http';
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';
import type { Limits } from './limits';

/** An envelope has a few. Texts with millions would hold up the whole process while they are parsed. */
const MARKS_LIMIT = 100;
/** Characters; whole groups of four, as Base64 has them. */
const LONG = 256 * 1024;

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
    } finally {
      this.unfinished.delete(body);
    }
    return parse(Buffer.concat(body.chunks));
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

/** Rests in between, since each step takes some time with the longest bodies. */
async function parse(body: Buffer): Promise<unknown> {
  if (body.length === 0) return {};
  let marks = 0;
  for (const mark of ',[]{}"') {
    await rest();
    for (let at = body.indexOf(mark); at >= 0 && marks <= MARKS_LIMIT; at = body.indexOf(mark, at + 1)) marks++;
  }
  try {
    if (marks > MARKS_LIMIT) throw new SyntaxError();
    const [start, end] = longText(body);
    const envelope: unknown = JSON.parse(body.toString('utf8', 0, start) + body.toString('utf8', end));
    const sealed = isRecord(envelope) ? recordOf(envelope.s) : {};
    if (end > start && sealed.c === '') sealed.c = await decode(body.subarray(start, end));
    return envelope;
  } catch {
    throw new Error('请求体不是合法 JSON');
  }
}

/** Where the ciphertext stands if it is long. */
function longText(body: Buffer): [start: number, end: number] {
  for (let start = body.indexOf('"'); start >= 0; ) {
    const end = body.indexOf('"', start + 1);
    if (end - start > LONG && !body.subarray(start, end).includes('\\')) return [start + 1, end];
    start = end;
  }
  return [0, 0];
}

async function decode(text: Buffer): Promise<Buffer> {
  const bytes = Buffer.alloc(Math.ceil((text.length * 3) / 4));
  let length = 0;
  for (let start = 0; start < text.length; start += LONG) {
    await rest();
    length += bytes.write(text.toString('latin1', start, start + LONG), length, 'base64');
  }
  return bytes.subarray(0, length);
}
