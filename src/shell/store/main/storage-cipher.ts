import { createCipheriv, createDecipheriv, createSecretKey, type KeyObject, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { errorMessage } from '../../../base/data/shared/objects';
import { moveFileSync, replaceFileSync } from '../../../base/files/main/atomic';
import { readBusyFile } from '../../../base/files/main/busy';
import type { StringCipher } from '../../host/main/host';
import type { Log } from '../../log/main/log';

/** Begins what the key file has encrypted; no system's protected storage begins its bytes so. */
const MARK = Buffer.from('LWK1');
export const KEY_LENGTH = 32;
const IV_LENGTH = 12;
const TAG_LENGTH = 16;
const HEAD_LENGTH = MARK.length + IV_LENGTH + TAG_LENGTH;

/** The key cannot be read in this run: what it encrypted is not lost, and must not be written over. */
export class KeyFileError extends Error {}

const missingKey = (): never => {
  throw new Error('密钥文件不见了');
};

/** A random AES-256 key in a file that only the user can read; made when it is first needed. */
class KeyFile {
  private key: KeyObject | null = null;

  constructor(
    private readonly path: string,
    private readonly log: Log,
  ) {}

  /** `otherwise` makes one where there is none, or none any more. */
  private load(otherwise: () => Buffer): KeyObject {
    this.key ??= createSecretKey(this.read() ?? otherwise());
    return this.key;
  }

  private read(): Buffer | null {
    if (!existsSync(this.path)) return null;
    try {
      const key = readBusyFile(this.path);
      if (key.length === KEY_LENGTH) return key;
      moveFileSync(this.path, `${this.path}.corrupt-${Date.now()}`);
      return null;
    } catch (error) {
      throw new KeyFileError(`密钥文件读取失败: ${errorMessage(error)}`);
    }
  }

  private create(): Buffer {
    const key = randomBytes(KEY_LENGTH);
    // On Windows the mode has no effect: there the folder belongs to the user alone.
    replaceFileSync(this.path, key, 0o600);
    this.log.warn('[Store] 系统加密不可用，敏感字段改用本机密钥文件加密:', this.path);
    return key;
  }

  encrypt(text: string): Uint8Array {
    const iv = randomBytes(IV_LENGTH);
    const cipher = createCipheriv(
      'aes-256-gcm',
      this.load(() => this.create()),
      iv,
    );
    const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([MARK, iv, cipher.getAuthTag(), sealed]);
  }

  decrypt(bytes: Uint8Array): string {
    const iv = bytes.subarray(MARK.length, MARK.length + IV_LENGTH);
    const decipher = createDecipheriv('aes-256-gcm', this.load(missingKey), iv, { authTagLength: TAG_LENGTH });
    decipher.setAuthTag(bytes.subarray(MARK.length + IV_LENGTH, HEAD_LENGTH));
    const text = decipher.update(bytes.subarray(HEAD_LENGTH));
    decipher.final(); // Throws for a changed byte, and has nothing to add.
    return text.toString();
  }
}

/** The system's protected storage; a key file stands in where the system has none, or it fails. */
export function createStorageCipher(system: StringCipher, keyPath: string, log: Log): StringCipher {
  const keyFile = new KeyFile(keyPath, log);
  return {
    available: () => true,
    encrypt(text) {
      if (!isAvailable(system)) return keyFile.encrypt(text);
      try {
        return system.encrypt(text);
      } catch (error) {
        log.error('[Store] 系统加密失败，本次改用本机密钥文件:', errorMessage(error));
        return keyFile.encrypt(text);
      }
    },
    decrypt(bytes) {
      return MARK.every((byte, place) => bytes[place] === byte) ? keyFile.decrypt(bytes) : system.decrypt(bytes);
    },
  };
}

export function isAvailable(cipher: StringCipher): boolean {
  try {
    return cipher.available();
  } catch {
    return false;
  }
}
