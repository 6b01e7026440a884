import { randomUUID, type webcrypto } from 'node:crypto';
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';
import type { SyncEngine } from '../shared/sync-engine';
import { readLongJson, writeLongJson } from './long-json';
import type { SyncState } from './sync-state';

/** Both clocks may differ by this much. */
const WINDOW_MS = 120_000;
/** What follows the ciphertext in an envelope. */
const END = '"}}';
/** Bytes of a ciphertext that become text at once: whole groups of three. */
const PIECE = 3 * 256 * 1024;

/** Seals what goes out, and opens what comes in once and in time. */
export class Envelopes {
  constructor(
    private readonly engine: SyncEngine,
    private readonly state: SyncState,
    private readonly now: () => number,
  ) {}

  /** The JSON text of the envelope, in pieces. */
  async seal(key: webcrypto.CryptoKey, message: object): Promise<Buffer[]> {
    const text = await writeLongJson({ ts: this.now(), jti: randomUUID(), ...message });
    await rest();
    const { n, c } = await this.engine.sealBytes(key, text);
    const envelope = JSON.stringify({ ts: this.now(), jti: randomUUID(), s: { n, c: '' } });
    const pieces = [Buffer.from(envelope.slice(0, -END.length))];
    for (let start = 0; start < c.length; start += PIECE) {
      await rest();
      pieces.push(Buffer.from(this.engine.b64encode(c.subarray(start, start + PIECE)), 'latin1'));
    }
    return [...pieces, Buffer.from(END)];
  }

  /** Throws for what is late, came before, or was sealed with another key. */
  async open(key: webcrypto.CryptoKey, envelope: unknown): Promise<JsonRecord> {
    await rest();
    const outer = this.check(envelope);
    try {
      const text = await this.engine.openBytes(key, isRecord(envelope) ? envelope.s : undefined);
      const message = await readLongJson(Buffer.from(text));
      // An answer of this computer is sealed alike: it comes back only from somebody who overheard it.
      if ('key' in message || 'keys' in message || 'ok' in message) throw new Error('重放载荷');
      this.check(message);
      return message;
    } catch (error) {
      // Else whoever knows the id could use it up before the phone does.
      this.state.forget(outer);
      throw error;
    }
  }

  private check(envelope: unknown): string {
    const { ts, jti } = isRecord(envelope) ? envelope : {};
    if (typeof ts !== 'number' || !(Math.abs(this.now() - ts) <= WINDOW_MS)) throw new Error('载荷时间戳超窗');
    if (!this.state.isFresh(jti)) throw new Error('重放载荷');
    return jti;
  }
}
