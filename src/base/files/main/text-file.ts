import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import { readBusyFile } from './busy';

const CHUNK = 256 * 1024; // bytes
const LF = 0x0a;

/**
 * What a text file holds, null when there is none. Any other failure is thrown: what can't be read just now must count
 * neither as gone nor, for those who write it anew, as empty.
 */
export function readIfThere(path: string): string | null {
  try {
    return readBusyFile(path).toString();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

/** The same, "" when there is none. */
export const readTextFile = (path: string): string => readIfThere(path) ?? '';

/** For those who only look: "" also when the file can't be read just now. */
export function safeRead(path: string): string {
  try {
    return readTextFile(path);
  } catch {
    return '';
  }
}

/** The lines of a file, the last one first, without reading more than is asked for. */
export function* linesFromEnd(path: string): Generator<string> {
  const file = openSync(path, 'r');
  try {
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
  } finally {
    closeSync(file);
  }
}

export function firstBytes(path: string, count: number): Buffer {
  const file = openSync(path, 'r');
  try {
    return readAt(file, 0, count);
  } finally {
    closeSync(file);
  }
}

export function firstLine(path: string): string {
  const file = openSync(path, 'r');
  try {
    const parts: Buffer[] = [];
    for (let position = 0; ; position += CHUNK) {
      const chunk = readAt(file, position, CHUNK);
      const end = chunk.indexOf(LF);
      parts.push(end < 0 ? chunk : chunk.subarray(0, end));
      if (end >= 0 || chunk.length < CHUNK) return Buffer.concat(parts).toString();
    }
  } finally {
    closeSync(file);
  }
}

function readAt(file: number, position: number, length: number): Buffer {
  const chunk = Buffer.alloc(length);
  return chunk.subarray(0, readSync(file, chunk, 0, length, position));
}
