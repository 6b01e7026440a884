import { createHash } from 'node:crypto';
import { setImmediate as pause } from 'node:timers/promises';
import { stableStringify } from '../shared/canonical-text';

const SLICE_MS = 4;

/** Hashes of values that never change, remembered as long as these live. Long work leaves the process free in between. */
export class ValueHashes {
  private readonly known = new WeakMap<object, string>();
  private sliceEnd = 0;

  readonly hashValue = async (value: unknown): Promise<string> => {
    const holder = typeof value === 'object' ? value : null;
    const known = holder && this.known.get(holder);
    if (known) return known;
    const hash = createHash('sha256');
    if (Array.isArray(value)) {
      hash.update('[');
      for (const [place, element] of value.entries()) {
        await this.rest();
        hash.update((place > 0 ? ',' : '') + stableStringify(element));
      }
      hash.update(']');
    } else {
      await this.rest();
      hash.update(stableStringify(value));
    }
    const text = hash.digest('hex');
    if (holder) this.known.set(holder, text);
    return text;
  };

  /** Stands for a value of which only the hash is known. */
  standIn(hash: string): object {
    const value = {};
    this.known.set(value, hash);
    return value;
  }

  private async rest(): Promise<void> {
    if (performance.now() < this.sliceEnd) return;
    await pause();
    this.sliceEnd = performance.now() + SLICE_MS;
  }
}
