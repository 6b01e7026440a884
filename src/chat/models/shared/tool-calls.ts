import { type Random, randomText } from '../../../base/data/shared/ids';
import { isRecord, type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import { asText } from '../../../base/data/shared/text';
import { modelJson } from './json-reply';

/** A call of a tool, as the model asked for it. */
export interface ModelToolCall {
  /** Unlike those of its neighbours; made up where the service sent none. */
  id: string;
  name: string;
  /** null: not readable. A call without arguments has an empty record. */
  args: JsonRecord | null;
  /** Other fields that the service put there. Some refuse the call later without them. */
  rest: JsonRecord;
}

/** A call as it goes back to the service. Its arguments are always the text of a record. */
export function wireToolCall({ id, name, args, rest }: ModelToolCall): JsonRecord {
  const called = { ...recordOf(rest.function), name, arguments: JSON.stringify(args ?? {}) };
  return { ...rest, id, type: 'function', function: called };
}

interface OpenCall {
  id: string;
  index: unknown;
  name: string;
  text: string;
  /** Whether the newest piece may have been the last: reading the whole text after each would take long. */
  mayBeWhole: boolean;
  rest: JsonRecord;
}

/** Some services send the arguments as they are instead of their text. */
const argumentText = (value: unknown): string => (isRecord(value) ? JSON.stringify(value) : asText(value));
const isWhole = ({ text, mayBeWhole }: OpenCall): boolean => mayBeWhole && isRecord(parseJson(text));

/** Joins the pieces in which calls arrive. */
export class ToolCallJoiner {
  private readonly calls: OpenCall[] = [];

  constructor(private readonly random?: Random) {}

  take(pieces: unknown): void {
    if (Array.isArray(pieces)) for (const piece of pieces) if (isRecord(piece)) this.takePiece(piece);
  }

  private takePiece(piece: JsonRecord): void {
    const { id, index, type: _, function: called, ...rest } = piece;
    const { name, arguments: args, ...more } = recordOf(called);
    const [newName, text] = [asText(name), argumentText(args)];
    const call = this.callFor(asText(id), index, newName, text);
    // A call without arguments may be announced with an empty record before its arguments come.
    if (text.trim() && call.text.trim() === '{}') call.text = '';
    call.text += text;
    if (text.trim()) call.mayBeWhole = text.trimEnd().endsWith('}');
    if (newName !== call.name) call.name += newName;
    Object.assign(call.rest, rest);
    if (Object.keys(more).length > 0) call.rest.function = { ...recordOf(call.rest.function), ...more };
  }

  /** By its id, else by its index, else the last one; nothing follows whole arguments but the next call. */
  private callFor(id: string, index: unknown, name: string, text: string): OpenCall {
    const known = id
      ? this.calls.findLast((call) => call.id === id)
      : this.calls.findLast((call) => call.index === index);
    const last = id || (name && index !== undefined) ? undefined : this.calls.at(-1);
    const open = known ?? last;
    if (open && !(isWhole(open) && startsAnew(open, name, text))) return open;
    const fresh = { id, index, name: name || (open?.name ?? ''), text: '', mayBeWhole: false, rest: {} };
    this.calls.push(fresh);
    return fresh;
  }

  result(): ModelToolCall[] {
    const ids = new Set<string>();
    return this.calls.filter(isFirst).map(({ id, name, text, rest }) => {
      let own = id;
      while (!own || ids.has(own)) own = `call_${randomText(12, this.random)}`;
      ids.add(own);
      return { id: own, name, args: argsOf(text), rest };
    });
  }
}

/** Some services encode the arguments twice, or write null for none. */
function argsOf(text: string): JsonRecord | null {
  if (/^\s*(?:null\s*)?$/.test(text)) return {};
  const read = modelJson(text);
  const args = typeof read === 'string' ? modelJson(read) : read;
  return isRecord(args) ? args : null;
}

/** Some services send a whole call once more behind its pieces. Whoever means it twice gives it another id. */
const isFirst = ({ id, name, text }: OpenCall, place: number, all: readonly OpenCall[]): boolean =>
  !all.slice(0, place).some((call) => call.name === name && call.text === text && (!id || call.id === id));

/** Whether a piece behind whole arguments begins another call. Some services repeat the name in each piece. */
function startsAnew(open: OpenCall, name: string, text: string): boolean {
  if (name && name !== open.name) return true;
  return text.trim() !== '' && (open.text.trim() !== '{}' || name !== '');
}
