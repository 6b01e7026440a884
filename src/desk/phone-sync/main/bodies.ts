import type { IncomingMessage } from 'node:http';
import { isRecord, recordOf } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';
import type { Limits } from './limits';

/** An envelope has a few. Texts with millions would hold up the whole process while they are parsed. */
const MARKS_LIMIT = 100;
/**
 * Characters; whole groups of four, as Base64 has them. The system gives much longer texts memory of their own, one by one:
 * that takes as long as to decode them.
 */
const LONG = 32 * 1024;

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
    return parse(await joined(body.chunks));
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

async function joined(chunks: readonly Buffer[]): Promise<Buffer> {
  const body = Buffer.allocUnsafeSlow(chunks.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const chunk of chunks) {
    await rest();
    end += chunk.copy(body, end);
  }
  return body;
}

async function parse(body: Buffer): Promise<unknown> {
  if (body.length === 0) return {};
  const quotes = await placesOf('"', body);
  let marks = quotes.length;
  for (const mark of ',[]{}') marks += (await placesOf(mark, body)).length;
  try {
    if (marks > MARKS_LIMIT) throw new SyntaxError();
    const [start, end] = await longText(body, quotes);
    const envelope: unknown = JSON.parse(body.toString('utf8', 0, start) + body.toString('utf8', end));
    const sealed = isRecord(envelope) ? recordOf(envelope.s) : {};
    if (end > start && sealed.c === '') sealed.c = await decode(body.subarray(start, end));
    return envelope;
  } catch {
    throw new Error('请求体不是合法 JSON');
  }
}

/** Where a mark stands; of too many only the first ones. */
async function placesOf(mark: string, body: Buffer): Promise<number[]> {
  const places: number[] = [];
  for (let start = 0; start < body.length && places.length <= MARKS_LIMIT; start += LONG) {
    await rest();
    const piece = body.subarray(start, start + LONG);
    for (let at = piece.indexOf(mark); at >= 0 && places.length <= MARKS_LIMIT; at = piece.indexOf(mark, at + 1))
      places.push(start + at);
  }
  return places;
}

/** Where the ciphertext stands if it is long. */
async function longText(body: Buffer, quotes: readonly number[]): Promise<[start: number, end: number]> {
  for (const [place, quote] of quotes.entries()) {
    const [start, end] = [quote + 1, quotes[place + 1] ?? 0];
    if (end - start > LONG && (await placesOf('\\', body.subarray(start, end))).length === 0) return [start, end];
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
