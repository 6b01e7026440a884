/*
 * Derives AES-GCM keys and seals JSON messages with them through Web Crypto. For the long-term
 * key, each end combines its own private key with the other's exported public key and both nonces,
 * and arrives at the same 32 bytes. The handshake key comes from a code and a salt instead. Either
 * key can then seal and open messages. Keys, nonces and ciphertexts enter and leave as Base64
 * text, by the codec that the constructor receives.
 */
import { isRecord, type JsonRecord } from '../../../base/data/shared/objects';

/** What every sealed body carries. Base64 throughout. */
export interface Sealed {
  /** 12 bytes, another for each message. */
  n: string;
  /** The ciphertext with its tag of 16 bytes. */
  c: string;
}

/**
 * Both functions must work without `this`, since deriveLongSecretB64 takes them off the object
 * before calling them.
 */
export interface Base64 {
  b64encode(bytes: Uint8Array): string;
  b64decode(text: string): Uint8Array<ArrayBuffer>;
}

const CURVE = { name: 'ECDH', namedCurve: 'P-256' };
/**
 * Part of the derivation of the long-term key: with another text here, the same key pairs and
 * nonces give another key.
 */
const INFO = 'lorwen-sync-v1';
/**
 * Both ends need the same count, or one code and salt give two different keys.
 */
const CODE_ROUNDS = 120_000;
const utf8 = new TextEncoder();

export const randBytes = (count: number): Uint8Array<ArrayBuffer> => crypto.getRandomValues(new Uint8Array(count));

export const webBase64: Base64 = {
  b64encode(bytes) {
    let text = '';
    // More arguments than this overflow the stack of some browsers.
    for (let start = 0; start < bytes.length; start += 8192)
      text += String.fromCharCode(...bytes.subarray(start, start + 8192));
    // Encoded in one go: 8192 is no multiple of 3, so chunks encoded apart would leave padding in
    // the middle.
    return btoa(text);
  },
  b64decode: (text) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0)),
};

/** Key agreement and sealing, as both ends do them. */
export class Sealing {
  constructor(private readonly base64: Base64) {}

  genEcdhKeyPair(): Promise<CryptoKeyPair> {
    // `false` keeps the private key from being exported; the public key can be exported all the
    // same.
    return crypto.subtle.generateKey(CURVE, false, ['deriveBits']) as Promise<CryptoKeyPair>;
  }

  async exportPubRaw({ publicKey }: CryptoKeyPair): Promise<string> {
    return this.base64.b64encode(new Uint8Array(await crypto.subtle.exportKey('raw', publicKey)));
  }

  /** The long-term key of 32 bytes, which both ends derive and none sends. */
  async deriveLongSecretB64(own: CryptoKey, peerPub: string, nonceC: string, nonceS: string): Promise<string> {
    const { b64decode, b64encode } = this.base64;
    const peer = await crypto.subtle.importKey('raw', b64decode(peerPub), CURVE, false, []);
    const shared = await crypto.subtle.deriveBits({ name: 'ECDH', public: peer }, own, 256);
    const material = await crypto.subtle.importKey('raw', shared, 'HKDF', false, ['deriveBits']);
    // The order counts: an end that put nonceS first would get another salt and so another key.
    const salt = Uint8Array.from([...b64decode(nonceC), ...b64decode(nonceS)]);
    const derivation = { name: 'HKDF', hash: 'SHA-256', salt, info: utf8.encode(INFO) };
    return b64encode(new Uint8Array(await crypto.subtle.deriveBits(derivation, material, 256)));
  }

  importLongKey(secret: string): Promise<CryptoKey> {
    return crypto.subtle.importKey('raw', this.base64.b64decode(secret), 'AES-GCM', false, ['encrypt', 'decrypt']);
  }

  async deriveLongKey(own: CryptoKey, peerPub: string, nonceC: string, nonceS: string): Promise<CryptoKey> {
    return this.importLongKey(await this.deriveLongSecretB64(own, peerPub, nonceC, nonceS));
  }

  async deriveHandshakeKey(code: string, salt: string): Promise<CryptoKey> {
    const material = await crypto.subtle.importKey('raw', utf8.encode(code), 'PBKDF2', false, ['deriveKey']);
    const derivation = {
      name: 'PBKDF2',
      hash: 'SHA-256',
      salt: this.base64.b64decode(salt),
      iterations: CODE_ROUNDS,
    };
    const form = { name: 'AES-GCM', length: 256 };
    return crypto.subtle.deriveKey(derivation, material, form, false, ['encrypt', 'decrypt']);
  }

  async sealPayload(key: CryptoKey, message: JsonRecord): Promise<Sealed> {
    // AES-GCM must not see one iv twice under the same key, so each message draws its own and
    // carries it in `n`.
    const iv = randBytes(12);
    const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, utf8.encode(JSON.stringify(message)));
    return { n: this.base64.b64encode(iv), c: this.base64.b64encode(new Uint8Array(sealed)) };
  }

  async openPayload(key: CryptoKey, sealed: unknown): Promise<JsonRecord> {
    const { n, c } = isRecord(sealed) ? sealed : {};
    if (typeof c !== 'string') throw new Error('密文载荷格式不对');
    const [iv, bytes] = [this.base64.b64decode(String(n)), this.base64.b64decode(c)];
    // Rejects when the tag does not fit, as with another key or a changed byte, so nothing of such
    // a message gets parsed.
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes);
    return JSON.parse(new TextDecoder().decode(text)) as JsonRecord;
  }
}
