import { createCipheriv, createDecipheriv, KeyObject, type webcrypto } from 'node:crypto';
import { isRecord } from '../../../base/data/shared/objects';
import { rest } from '../../../base/process/main/rest';

const FORM = 'aes-256-gcm';
export const IV_LENGTH = 12;
const TAG_LENGTH = 16;
/** Bytes that take no noticeable time. */
const PIECE = 512 * 1024;

/** What the web's AES-GCM makes of a text, the tag at its end, without holding up the process for a long one. */
export async function* sealed(
  key: webcrypto.CryptoKey,
  iv: Uint8Array,
  text: AsyncIterable<Buffer>,
): AsyncGenerator<Buffer> {
  const cipher = createCipheriv(FORM, KeyObject.from(key), iv);
  for await (const piece of text) {
    await rest();
    yield cipher.update(piece);
  }
  cipher.final();
  yield cipher.getAuthTag();
}

/** Opens a sealed body, whose ciphertext may have been decoded already. Throws when a byte of it was changed. */
export async function opened(key: webcrypto.CryptoKey, body: unknown): Promise<Buffer> {
  const { n, c } = isRecord(body) ? body : {};
  const bytes = typeof c === 'string' ? Buffer.from(c, 'base64') : c;
  if (!(bytes instanceof Uint8Array) || bytes.length < TAG_LENGTH) throw new Error('密文载荷格式不对');
  const decipher = createDecipheriv(FORM, KeyObject.from(key), Buffer.from(String(n), 'base64'));
  const end = bytes.length - TAG_LENGTH;
  decipher.setAuthTag(bytes.subarray(end));
  const text = Buffer.allocUnsafeSlow(end);
  for (let start = 0; start < end; start += PIECE) {
    await rest();
    text.set(decipher.update(bytes.subarray(start, Math.min(end, start + PIECE))), start);
  }
  decipher.final();
  return text;
}

export async function* asBase64(bytes: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let left = Buffer.alloc(0);
  for await (const piece of bytes) {
    const all = Buffer.concat([left, piece]);
    // Whole groups of three become text without padding.
    const whole = all.length - (all.length % 3);
    yield Buffer.from(all.toString('base64', 0, whole), 'latin1');
    left = all.subarray(whole);
  }
  yield Buffer.from(left.toString('base64'), 'latin1');
}
