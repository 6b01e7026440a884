import { join } from 'node:path';
import { Secrets } from '../../src/shell/store/main/secrets';
import { createStorageCipher } from '../../src/shell/store/main/storage-cipher';
import { StoreFiles } from '../../src/shell/store/main/store-files';

const silent = { info: () => {}, warn: () => {}, error: () => {} };
const noSystemCipher = { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => '' };

/** The data files of a user folder as the application keeps them, without the application. */
export function openStore(userData: string): StoreFiles {
  const codec = new Secrets(createStorageCipher(noSystemCipher, join(userData, 'storage.key'), silent), silent);
  return new StoreFiles({ dir: join(userData, 'data'), log: silent, codec });
}
