const MIB = 1024 * 1024;

/** What the sync server bears from whoever sends to it. */
export const LIMITS = {
  connections: 64,
  /** After so long without a byte a connection is closed. */
  silentMs: 10_000,
  /** Bytes of a pushed value with its envelope. */
  push: 48 * MIB,
  /** Bytes that somebody without a token may send while a pairing is open. */
  pairing: 16 * 1024,
  /** Bytes of all unfinished bodies together. */
  unfinished: 96 * MIB,
};

export type Limits = typeof LIMITS;
