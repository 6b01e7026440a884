import { parseJson, recordOf } from '../../../base/data/shared/objects';
import { firstLine, linesFromEnd } from '../../../base/files/main/text-file';
import type { ModelMessage, SessionArchiveMeta } from '../../../shell/bridge/shared/types';

interface ArchiveTurn {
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
  const first = recordOf(parseJson(firstLine(path)));
  const meta = first.type === 'meta' ? (first as unknown as SessionArchiveMeta) : null;
  for (const line of linesFromEnd(path)) {
    const { type, ...rest } = recordOf(parseJson(line));
    if (type === 'done') return { meta, lastTurn: null, done: true };
    if (type === 'turn') return { meta, lastTurn: rest as unknown as ArchiveTurn, done: false };
  }
  return { meta, lastTurn: null, done: false };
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
