/*
 * Pairs a phone in two requests. `begin` opens a window with a code; `pair` checks the code, binds
 * the window to the address that sent it and exchanges keys and nonces; `confirm` opens a message
 * with the key derived from them and hands the device to `welcome`. Both requests hang on the one
 * `window`, which may end or be replaced while they wait, so they compare it again afterwards.
 */
import { randomBytes, randomInt, type webcrypto } from 'node:crypto';
import { type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { Log } from '../../../shell/log/main/log';
import type { SyncEngine } from '../shared/sync-engine';
import { type Answer, refuse } from './answer';
import type { Envelopes } from './envelopes';
import { Failures } from './failures';

/**
 * Runs twice: from `begin` for the code, then anew for the ticket. A code entered after 110
 * seconds can be confirmed until about second 230.
 */
export const PAIR_MS = 120_000;

interface PairingWindow {
  code: string;
  expiresAt: number;
  /** The first address with the right code: whoever else overheard it comes too late. */
  owner?: string;
  /**
   * Set once the code was right. Another `pair` from the same address replaces it, and the earlier
   * ticket no longer counts.
   */
  agreed?: {
    ticket: string;
    ticketExpires: number;
    own: webcrypto.CryptoKey;
    peerPub: string;
    nonceC: string;
    nonceS: string;
  };
}

/** A phone that has shown that it holds the same key. */
export interface NewDevice {
  id: string;
  name: string;
  /** Base64. */
  secret: string;
}

const EXPIRED = refuse(403, '没有正在进行的配对或已过期');
export const TOO_MANY = refuse(429, '尝试过多，请稍后再试');

/** The one pairing in progress. */
export class Pairing {
  private window: PairingWindow | null = null;
  private readonly failures: Failures;

  constructor(
    private readonly engine: SyncEngine,
    private readonly envelopes: Envelopes,
    log: Log,
    private readonly now: () => number,
  ) {
    this.failures = new Failures(log, now);
  }

  begin(): string {
    // The upper bound is excluded, so this gives 100000 to 999999, always six digits.
    const code = String(randomInt(100_000, 1_000_000));
    this.window = { code, expiresAt: this.now() + PAIR_MS };
    return code;
  }

  end(): void {
    this.window = null;
  }

  get status(): { active: true; expiresAt: number } | { active: false } {
    return this.window ? { active: true, expiresAt: this.window.expiresAt } : { active: false };
  }

  get isOpen(): boolean {
    // Unlike `status`, this goes by the clock, too; the moment of `expiresAt` itself still counts.
    return this.window !== null && this.now() <= this.window.expiresAt;
  }

  /** The phone shows the code: both ends exchange what their key is made of. */
  async pair(address: string, read: () => Promise<unknown>): Promise<Answer> {
    const { window } = this;
    if (!window || !this.isOpen || !this.isOwner(window, address)) return EXPIRED;
    if (this.failures.isBarred(address)) return TOO_MANY;
    const body = recordOf(await read());
    // While the body was read, the pairing may have ended or found its owner, and the address may
    // have been barred. From here to the setting of `owner` nothing is awaited, so of two
    // addresses with the right code just one gets it.
    if (window !== this.window || !this.isOwner(window, address)) return EXPIRED;
    if (this.failures.isBarred(address)) return TOO_MANY;
    if (String(body.code) !== window.code) return this.fail(address, '配对码', '配对码不对');
    window.owner = address;
    const keys = await this.engine.genEcdhKeyPair();
    const nonceS = randomBytes(12).toString('base64');
    const ticket = randomBytes(24).toString('hex');
    const text = (name: string): string => (typeof body[name] === 'string' ? (body[name] as string) : '');
    const ticketExpires = this.now() + PAIR_MS;
    const [peerPub, nonceC] = [text('pub'), text('nonceC')];
    window.agreed = { ticket, ticketExpires, own: keys.privateKey, peerPub, nonceC, nonceS };
    return { status: 200, body: { pub: await this.engine.exportPubRaw(keys), nonceS, ticket } };
  }

  /** The phone proves that it has the same key. Once it is welcome, the window closes for good. */
  async confirm(
    address: string,
    read: () => Promise<unknown>,
    welcome: (device: NewDevice) => Promise<Answer>,
  ): Promise<Answer> {
    const { window } = this;
    if (window && !this.isOwner(window, address)) return EXPIRED;
    const late = refuse(403, '配对已过期，请重新配对');
    const agreed = window?.agreed;
    if (!agreed || this.now() > agreed.ticketExpires) return late;
    if (this.failures.isBarred(address)) return TOO_MANY;
    const body = recordOf(await read());
    if (this.failures.isBarred(address)) return TOO_MANY;
    if (body.ticket !== agreed.ticket) return this.fail(address, '配对票据', '配对票据不对');
    let message: JsonRecord;
    let secret: string;
    try {
      // Whether the key cannot be derived or does not open the message, the answer is the same.
      // The window and its ticket stay, so the phone can try again.
      secret = await this.engine.deriveLongSecretB64(agreed.own, agreed.peerPub, agreed.nonceC, agreed.nonceS);
      message = await this.envelopes.open(await this.engine.importLongKey(secret), body);
    } catch {
      return refuse(401, '密文自证失败：两端密钥没对上');
    }
    // Void if the pairing has ended or begun anew meanwhile, or if a second `pair` has agreed on
    // other keys.
    if (this.window !== window || window?.agreed !== agreed) return late;
    // Closed before `welcome` is awaited, so a second confirmation that arrives meanwhile does not
    // add the device twice. If `welcome` fails, the window is put back, unless a new one has been
    // opened.
    this.window = null;
    const { deviceId, name } = message;
    try {
      return await welcome({
        id: typeof deviceId === 'string' && deviceId ? deviceId : this.engine.deviceShortId(),
        name: typeof name === 'string' && name ? cutText(name, 40) : '手机',
        secret,
      });
    } catch (error) {
      // The code is still shown: the phone may try it again.
      this.window ??= window;
      throw error;
    }
  }

  private isOwner(window: PairingWindow, address: string): boolean {
    return !window.owner || window.owner === address;
  }

  private fail(address: string, what: string, error: string): Answer {
    // Where `add` returns true, this very attempt is already answered with 429 and not with 401.
    return this.failures.add(address, what) ? TOO_MANY : refuse(401, error);
  }
}
