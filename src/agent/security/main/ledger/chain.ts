import { createHash } from 'node:crypto';
import { isRecord } from '../../../../base/data/shared/objects';
import type { AuditEntry } from '../../../../shell/bridge/shared/types';

export const SCHEMA_VERSION = 1;
/** Stands before the first entry of a chain. */
export const GENESIS_HASH = '0'.repeat(64);

/** The end of a chain, or of a part of it. */
export interface ChainEnd {
  sequence: number;
  lastHash: string;
}

export const GENESIS: ChainEnd = { sequence: 0, lastHash: GENESIS_HASH };

export function sha256hex(data: string | Uint8Array): string {
  return createHash('sha256').update(data).digest('hex');
}

/** JSON with sorted members and no blanks. Stored chains are verified with it: it can never change. */
export function canonicalJSON(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => canonicalJSON(item ?? null)).join(',')}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  const members = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${canonicalJSON(value[key])}`);
  return `{${members.join(',')}}`;
}

export function hashEntry({ hash: _, ...entry }: Omit<AuditEntry, 'hash'> & { hash?: string }): string {
  return sha256hex(canonicalJSON(entry));
}

export const endOf = ({ sequence, hash }: AuditEntry): ChainEnd => ({ sequence, lastHash: hash });

export const isSameEnd = (one: ChainEnd, other: ChainEnd): boolean =>
  one.sequence === other.sequence && one.lastHash === other.lastHash;

export function continues(entry: AuditEntry | null | undefined, end: ChainEnd): entry is AuditEntry {
  return entry?.sequence === end.sequence + 1 && entry.prevHash === end.lastHash && hashEntry(entry) === entry.hash;
}

/** The first entry of a chain is taken as it is: those before it may be pruned. */
function isAnchor(entry: AuditEntry | null | undefined, end: ChainEnd): entry is AuditEntry {
  return isSameEnd(end, GENESIS) && typeof entry?.sequence === 'number' && hashEntry(entry) === entry.hash;
}

/** Follows a chain through entries, up to the first that doesn't continue it. */
export function walkEntries(
  entries: readonly (AuditEntry | null)[],
  start: ChainEnd,
): { accepted: number; end: ChainEnd } {
  let end = start;
  for (const [accepted, entry] of entries.entries()) {
    if (!continues(entry, end) && !isAnchor(entry, end)) return { accepted, end };
    end = endOf(entry);
  }
  return { accepted: entries.length, end };
}
