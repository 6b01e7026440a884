import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { parseJson, recordOf } from '../../../base/data/shared/objects';
import type { ModelMessage, SessionArchiveMeta } from '../../../shell/bridge/shared/types';

const CHUNK = 256 * 1024; // bytes
const LF = 0x0a;

export interface ArchiveTurn {
  turn: number;
  ts: number; // ms
  messages: ModelMessage[];
}

export interface ParsedArchive {
  meta: SessionArchiveMeta | null;
  /** The last whole one. */
  lastTurn: ArchiveTurn | null;
  /** The task has finished. */
  done: boolean;
}

/**
 * Reads an archive's first line and its last whole ones: those between, each with the conversation so far, may be many
 * megabytes.
 */
export function parseArchiveFile(path: string): ParsedArchive {
  const file = openSync(path, 'r');
  try {
    const first = recordOf(parseJson(firstLine(file)));
    const meta = first.type === 'meta' ? (first as unknown as SessionArchiveMeta) : null;
    for (const line of linesFromEnd(file)) {
      const { type, ...rest } = recordOf(parseJson(line));
      if (type === 'done') return { meta, lastTurn: null, done: true };
      if (type === 'turn') return { meta, lastTurn: rest as unknown as ArchiveTurn, done: false };
    }
    return { meta, lastTurn: null, done: false };
  } finally {
    closeSync(file);
  }
}

function readAt(file: number, position: number, length: number): Buffer {
  const chunk = Buffer.alloc(length);
  return chunk.subarray(0, readSync(file, chunk, 0, length, position));
}

function firstLine(file: number): string {
  const parts: Buffer[] = [];
  for (let position = 0; ; position += CHUNK) {
    const chunk = readAt(file, position, CHUNK);
    const end = chunk.indexOf(LF);
    parts.push(end < 0 ? chunk : chunk.subarray(0, end));
    if (end >= 0 || chunk.length < CHUNK) return Buffer.concat(parts).toString();
  }
}

function* linesFromEnd(file: number): Generator<string> {
  /** The pieces of a line whose beginning is still to be read. */
  let line: Buffer[] = [];
  for (let end = fstatSync(file).size; end > 0; end -= CHUNK) {
    const start = Math.max(0, end - CHUNK);
    let chunk = readAt(file, start, end - start);
    for (let at = chunk.lastIndexOf(LF); at >= 0; at = chunk.lastIndexOf(LF)) {
      yield Buffer.concat([chunk.subarray(at + 1), ...line]).toString();
      line = [];
      chunk = chunk.subarray(0, at);
    }
    line.unshift(chunk);
  }
  yield Buffer.concat(line).toString();
}

export interface ArchiveHead extends Omit<ParsedArchive, 'lastTurn'> {
  path: string;
  lastTurn: Omit<ArchiveTurn, 'messages'> | null;
}

/** What the list of interrupted tasks shows; archives that can't be read are left out. */
export const readArchiveHeads = (paths: string[]): ArchiveHead[] =>
  paths.flatMap((path) => {
    try {
      const { meta, lastTurn, done } = parseArchiveFile(path);
      return [{ path, meta, lastTurn: lastTurn && { turn: lastTurn.turn, ts: lastTurn.ts }, done }];
    } catch {
      return [];
    }
  });
