import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';

/** The JSON text of a message, in UTF-8. Long lists in it are written bit by bit. */
export async function writeLongJson(message: JsonRecord): Promise<Buffer<ArrayBuffer>> {
  const pieces: Buffer[] = [];
  const add = (text: string): number => pieces.push(Buffer.from(text));
  for (const [name, value] of Object.entries(message)) {
    if (value === undefined) continue;
    add(`${pieces.length > 0 ? ',' : '{'}${JSON.stringify(name)}:`);
    if (!Array.isArray(value)) {
      add(JSON.stringify(value));
      continue;
    }
    add('[');
    for (const [place, element] of value.entries()) {
      await rest();
      add((place > 0 ? ',' : '') + JSON.stringify(element));
    }
    add(']');
  }
  add(pieces.length > 0 ? '}' : '{}');
  return Buffer.concat(pieces);
}

const [QUOTE, BACKSLASH, COMMA, BRACKET] = Buffer.from('"\\,[');
const OPENING = new Set(Buffer.from('[{'));
const CLOSING = new Set(Buffer.from(']}'));
/** Where the elements of a message's lists stand: `{"value":[here]}`. */
const DEPTH = 2;

/** Reads such a text, the lists in it element by element. Throws as `JSON.parse` does. */
export async function readLongJson(text: Buffer): Promise<JsonRecord> {
  const lists: unknown[][] = [];
  /** All but the elements of lists, in whose place their number stands. */
  const frame: string[] = [];
  let [depth, from] = [0, 0];
  let list: unknown[] | null = null;
  for (let at = 0; at < text.length; at++) {
    const byte = text[at]!;
    if (byte === QUOTE) at = endOfString(text, at);
    else if (OPENING.has(byte)) {
      if (++depth !== DEPTH || byte !== BRACKET) continue;
      list = [];
      frame.push(text.toString('utf8', from, at + 1));
      from = at + 1;
    } else if (CLOSING.has(byte)) {
      if (depth-- !== DEPTH || !list) continue;
      const last = text.toString('utf8', from, at);
      if (list.length > 0 || last.trim()) list.push(JSON.parse(last));
      frame.push(String(lists.push(list) - 1));
      from = at;
      list = null;
    } else if (byte === COMMA && depth === DEPTH && list) {
      await rest();
      list.push(JSON.parse(text.toString('utf8', from, at)));
      from = at + 1;
    }
  }
  frame.push(text.toString('utf8', from));
  const message: unknown = JSON.parse(frame.join(''));
  if (!isRecord(message)) throw new SyntaxError('No message');
  return Object.fromEntries(
    Object.entries(message).map(([name, value]) => [name, Array.isArray(value) ? lists[Number(value[0])] : value]),
  );
}

function endOfString(text: Buffer, start: number): number {
  let end = start;
  for (;;) {
    end = text.indexOf(QUOTE!, end + 1);
    if (end < 0) throw new SyntaxError('A text has no end');
    let escapes = 0;
    while (text[end - 1 - escapes] === BACKSLASH) escapes++;
    if (escapes % 2 === 0) return end;
  }
}
