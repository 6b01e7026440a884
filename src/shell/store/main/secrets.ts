import { errorMessage } from '../../../base/data/shared/objects';
import type { StringCipher } from '../../host/main/host';
import type { Log } from '../../log/main/log';
import { holdsCredentials } from '../shared/credentials';
import { isSealed, mapSecretParts, SECRET_PREFIX } from '../shared/secret-parts';
import { isAvailable, KeyFileError } from './storage-cipher';
import type { StoreCodec } from './store-files';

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
    const opened = this.open(text);
    if (opened.text !== undefined) return opened.text;
    const keep = otherwise === 'sealed';
    this.log.error(`[Store] 解密失败，${keep ? '保留密文原样' : '该字段按空值处理'}:`, opened.error);
    return keep ? text : '';
  }

  private open(text: string): { text?: string; error?: string } {
    try {
      return { text: this.cipher.decrypt(Buffer.from(text.slice(SECRET_PREFIX.length), 'base64')) };
    } catch (error) {
      if (error instanceof KeyFileError) throw error;
      return { error: errorMessage(error) };
    }
  }

  encode(key: string, value: unknown): unknown {
    return mapSecretParts(key, value, (part, isJson) => {
      if (!isJson) return typeof part === 'string' ? this.encrypt(part) : part;
      if (isSealed(part)) return part;
      const sealed = this.encrypt(JSON.stringify(part));
      return isSealed(sealed) ? sealed : part;
    });
  }

  decode(key: string, value: unknown, onSealed: () => void = () => {}): unknown {
    let sealed = 0;
    let reason: string | undefined;
    const decoded = mapSecretParts(key, value, (part, isJson) => {
      if (!isSealed(part)) return part;
      const { text, error } = this.open(part);
      const content = text !== undefined && isJson ? parsed(text) : text;
      if (content !== undefined) return content;
      sealed++;
      reason ??= error;
      onSealed();
      return holdsCredentials(key) ? '' : part;
    });
    if (sealed > 0) this.log.error('[Store] 有内容在这台电脑上无法解密:', { key, sealed, reason });
    return decoded;
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
