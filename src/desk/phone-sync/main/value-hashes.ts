/*
 * Gives the SHA-256 of a value's stable text and remembers it by object, so an object changed
 * after hashing would still get its old hash.
 */
import { createHash } from 'node:crypto';
import { rest } from '../../../base/process/main/rest';
import { stableStringify } from '../shared/canonical-text';
import type { HashValue } from '../shared/merge';

/** Hashes of values that never change, remembered as long as these live. */
export class ValueHashes {
  private readonly known = new WeakMap<object, string>();

  readonly hashValue: HashValue = Object.assign((value: unknown) => this.hashOf(value), { rest });

  private async hashOf(value: unknown): Promise<string> {
    await rest();
    const holder = typeof value === 'object' ? value : null;
    const known = holder && this.known.get(holder);
    if (known) return known;
    const hash = createHash('sha256');
    if (Array.isArray(value)) {
      // Element by element, with rests between, yet the same text as a whole: [1,2] goes in as
      // `[`, `1`, `,2`, `]`.
      hash.update('[');
      for (const [place, element] of value.entries()) {
        await rest();
        hash.update((place > 0 ? ',' : '') + stableStringify(element));
      }
      hash.update(']');
    } else hash.update(stableStringify(value));
    const text = hash.digest('hex');
    if (holder) this.known.set(holder, text);
    return text;
  }

  /** Stands for a value of which only the hash is known. */
  standIn(hash: string): object {
    // New for each call, and known at once, so its empty content is never hashed.
    const value = {};
    this.known.set(value, hash);
    return value;
  }
}
