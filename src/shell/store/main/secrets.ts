import { errorMessage } from '../../../base/data/shared/objects';
import type { StringCipher } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import { isJsonForm, mapSecretParts } from '../shared/secret-parts';
import { isAvailable, KeyFileError } from './storage-cipher';
import type { StoreCodec } from './store-files';

/** Begins every encrypted text; Base64 of the cipher's bytes follows. */
export const SECRET_PREFIX = 'lwenc:v1:';

const isSealed = (value: unknown): value is string => typeof value === 'string' && value.startsWith(SECRET_PREFIX);

/**
 * Encrypts texts, and the sensitive parts of stored values, on their way to the disk and back.
 * What cannot be decrypted, for instance on another machine: an API key reads as "" and is typed in again;
 * private records keep their encrypted text, so that nothing is lost.
 */
export class Secrets implements StoreCodec {
  private warned = false;

  constructor(
    private readonly cipher: StringCipher,
    private readonly log: Log,
  ) {}

  /** Texts that are empty or encrypted already stay as they are. */
  encrypt(text: string): string {
    if (!text || isSealed(text)) return text;
    if (!isAvailable(this.cipher)) {
      if (!this.warned) this.log.warn('[Store] 系统加密不可用，敏感字段降级明文存储');
      this.warned = true;
      return text;
    }
    try {
      return SECRET_PREFIX + Buffer.from(this.cipher.encrypt(text)).toString('base64');
    } catch (error) {
      if (error instanceof KeyFileError) throw error;
      this.log.error('[Store] 加密失败，本次明文存储:', errorMessage(error));
      return text;
    }
  }

  /** Plain texts pass through. `otherwise`: what a text that cannot be decrypted becomes. */
  decrypt(text: string, otherwise: 'empty' | 'sealed' = 'empty'): string {
    if (!isSealed(text)) return text;
    try {
      return this.cipher.decrypt(Buffer.from(text.slice(SECRET_PREFIX.length), 'base64'));
    } catch (error) {
      if (error instanceof KeyFileError) throw error;
      const keep = otherwise === 'sealed';
      this.log.error(`[Store] 解密失败，${keep ? '保留密文原样' : '该字段按空值处理'}:`, errorMessage(error));
      return keep ? text : '';
    }
  }

  encode(key: string, value: unknown): unknown {
    return mapSecretParts(key, value, (part, form) => {
      if (!isJsonForm(form)) return typeof part === 'string' ? this.encrypt(part) : part;
      if (isSealed(part)) return part;
      const sealed = this.encrypt(JSON.stringify(part));
      return isSealed(sealed) ? sealed : part;
    });
  }

  decode(key: string, value: unknown): unknown {
    return mapSecretParts(key, value, (part, form) => {
      if (!isSealed(part)) return part;
      if (!isJsonForm(form)) return this.decrypt(part, form.startsWith('arrayField:') ? 'sealed' : 'empty');
      try {
        return JSON.parse(this.decrypt(part, 'sealed'));
      } catch (error) {
        if (error instanceof KeyFileError) throw error;
        return part;
      }
    });
  }

  /** Whether a part that belongs encrypted still lies open. */
  needsEncoding(key: string, value: unknown): boolean {
    let open = false;
    mapSecretParts(key, value, (part, form) => {
      open ||= !isSealed(part) && (isJsonForm(form) || (typeof part === 'string' && part !== ''));
      return part;
    });
    return open && isAvailable(this.cipher);
  }
}
