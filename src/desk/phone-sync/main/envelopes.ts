import { randomUUID, type webcrypto } from 'node:crypto';
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';
import type { SyncEngine } from '../shared/sync-engine';
import type { SyncState } from './sync-state';

/** Both clocks may differ by this much. */
const WINDOW_MS = 120_000;

/** Seals what goes out, and opens what comes in once and in time. */
export class Envelopes {
  constructor(
    private readonly engine: SyncEngine,
    private readonly state: SyncState,
    private readonly now: () => number,
  ) {}

  async seal(key: webcrypto.CryptoKey, message: object): Promise<JsonRecord> {
    const s = await this.engine.sealPayload(key, { ts: this.now(), jti: randomUUID(), ...message });
    return { ts: this.now(), jti: randomUUID(), s };
  }

  /** Throws for what is late, came before, or was sealed with another key. */
  async open(key: webcrypto.CryptoKey, envelope: unknown): Promise<JsonRecord> {
    const outer = this.check(envelope);
    try {
      const message = await this.engine.openPayload(key, isRecord(envelope) ? envelope.s : undefined);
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
