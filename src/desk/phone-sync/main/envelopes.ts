import { randomBytes, randomUUID, type webcrypto } from 'node:crypto';
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';
import { asBase64, IV_LENGTH, opened, sealed } from './long-cipher';
import { readLongJson, writeLongJson } from './long-json';
import type { SyncState } from './sync-state';

/** Both clocks may differ by this much. */
const WINDOW_MS = 120_000;
/** What follows the ciphertext in an envelope. */
const END = '"}}';
/** Seals what goes out, and opens what comes in once and in time. */
export class Envelopes {
  constructor(
    private readonly state: SyncState,
    private readonly now: () => number,
  ) {}

  /** The JSON text of the envelope, in pieces. */
  async seal(key: webcrypto.CryptoKey, message: object): Promise<Buffer[]> {
    const iv = randomBytes(IV_LENGTH);
    const s = { n: iv.toString('base64'), c: '' };
    const envelope = JSON.stringify({ ts: this.now(), jti: randomUUID(), s });
    const text = writeLongJson({ ts: this.now(), jti: randomUUID(), ...message });
    const pieces: Buffer[] = [Buffer.from(envelope.slice(0, -END.length))];
    for await (const piece of asBase64(sealed(key, iv, text))) pieces.push(piece);
    return [...pieces, Buffer.from(END)];
  }

  /** Throws for what is late, came before, or was sealed with another key. */
  async open(key: webcrypto.CryptoKey, envelope: unknown): Promise<JsonRecord> {
    await rest();
    const outer = this.check(envelope);
    try {
      const message = await readLongJson(await opened(key, isRecord(envelope) ? envelope.s : undefined));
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
