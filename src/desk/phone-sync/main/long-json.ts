import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';

/** Bytes or characters that take no noticeable time. */
const PIECE = 128 * 1024;

/** The JSON text of a record, in UTF-8 and in pieces. Its fields, and the lists among them, may be long. */
export async function* writeLongJson(record: JsonRecord): AsyncGenerator<Buffer> {
  let text = '{';
  let before = '';
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined) continue;
    text += `${before}${JSON.stringify(name)}:`;
    before = ',';
    const elements = Array.isArray(value) ? value : null;
    text += elements ? '[' : JSON.stringify(value);
    for (let place = 0; place < (elements?.length ?? 1); place++) {
      await rest();
      if (elements) text += (place > 0 ? ',' : '') + JSON.stringify(elements[place]);
      if (text.length < PIECE) continue;
      yield Buffer.from(text);
      text = '';
    }
    if (elements) text += ']';
  }
  yield Buffer.from(`${text}}`);
}

/** Reads such a text, and whatever in it is long part by part. Throws as `JSON.parse` does. */
export async function readLongJson(text: Buffer): Promise<JsonRecord> {
  const message = await readValue(text);
  if (!isRecord(message)) throw new SyntaxError('No message');
  return message;
}

const [QUOTE, BACKSLASH, COMMA, COLON, BRACKET, BRACE] = Buffer.from('"\\,:[{') as unknown as number[];
const OPENING = new Set(Buffer.from('[{'));
const CLOSING = new Set(Buffer.from(']}'));

async function readValue(text: Buffer): Promise<unknown> {
  await rest();
  const start = text.length > PIECE ? text.findIndex((byte) => byte > 0x20) : -1;
  if (text[start] === BRACKET) return readList(text.subarray(start));
  return text[start] === BRACE ? readRecord(text.subarray(start)) : JSON.parse(text.toString());
}

async function readList(text: Buffer): Promise<unknown[]> {
  const list: unknown[] = [];
  for await (const { part, isLong } of partsOf(text, ']')) {
    if (isLong) list.push(await readValue(part));
    else for (const element of JSON.parse(`[${part}]`) as unknown[]) list.push(element);
  }
  return list;
}

async function readRecord(text: Buffer): Promise<JsonRecord> {
  // Without a prototype, "__proto__" is a name like any other.
  const record: JsonRecord = Object.create(null);
  for await (const { part, isLong } of partsOf(text, '}')) {
    if (isLong) {
      const colon = part.indexOf(COLON!, endOfString(part, part.indexOf(QUOTE!)));
      record[JSON.parse(part.toString('utf8', 0, colon))] = await readValue(part.subarray(colon + 1));
    } else Object.assign(record, JSON.parse(`{${part}}`));
  }
  return Object.setPrototypeOf(record, Object.prototype);
}

interface Part {
  /** Elements or fields with the commas between them. */
  part: Buffer;
  /** There is only one, which is too long to be read at once. */
  isLong: boolean;
}

/** Takes a list or record apart, which ends with `closing`. */
async function* partsOf(text: Buffer, closing: string): AsyncGenerator<Part> {
  let depth = 0;
  /** Where the part begins, and its last element. */
  let [from, last] = [1, 1];
  let pause = 0;
  for (let at = 0; at < text.length; at++) {
    if (at >= pause) {
      await rest();
      pause = at + PIECE;
    }
    const byte = text[at]!;
    if (byte === QUOTE) at = endOfString(text, at);
    else if (OPENING.has(byte)) depth++;
    else if (CLOSING.has(byte)) depth--;
    const isEnd = depth === 0;
    if (!isEnd && (byte !== COMMA || depth > 1)) continue;
    const isLong = at - last > PIECE;
    if (isLong && last > from) yield { part: text.subarray(from, last - 1), isLong: false };
    if (isLong || isEnd || at - from > PIECE) {
      const part = text.subarray(isLong ? last : from, at);
      if (isEnd && from > 1 && part.toString().trim() === '') throw new SyntaxError('Nothing follows a comma');
      yield { part, isLong };
      from = at + 1;
    }
    last = at + 1;
    if (!isEnd) continue;
    if (text.toString('utf8', at).trim() !== closing) throw new SyntaxError('Something follows the end');
    return;
  }
  throw new SyntaxError('A list or record has no end');
}

function endOfString(text: Buffer, start: number): number {
  let end = start;
  for (;;) {
    end = text.indexOf(QUOTE!, end + 1);
    if (start < 0 || end < 0) throw new SyntaxError('A text has no end');
    let escapes = 0;
    while (text[end - 1 - escapes] === BACKSLASH) escapes++;
    if (escapes % 2 === 0) return end;
  }
}
