import type { StringCipher } from '../../host/main/host';

/** The protected storage of one edition or computer, for tests: it opens only what it has sealed itself. */
export const cipherOf = (name: string): StringCipher => ({
  available: () => true,
  encrypt: (text) => Buffer.from(name + text),
  decrypt(bytes) {
    const text = Buffer.from(bytes).toString();
    if (!text.startsWith(name)) throw new Error('sealed by another');
    return text.slice(name.length);
  },
});
