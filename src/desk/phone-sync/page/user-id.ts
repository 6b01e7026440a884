import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { toHex } from '../shared/hex';

async function generate(): Promise<string> {
  const text = new TextEncoder().encode(crypto.randomUUID());
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', text));
  return toHex(digest.subarray(0, 4)).toUpperCase();
}

/** The short id on the profile card, made once. */
export const UserID = {
  /** "" before the first start has made it. */
  getId: (): string => Store.load('userId') || '',

  /** Gives the id, and makes it when there is none. */
  async init(): Promise<string> {
    const known = UserID.getId();
    if (known) return known;
    try {
      const userId = await generate();
      void keep({ userId });
      return userId;
    } catch (error) {
      console.error('[UserID] 生成失败:', error);
      return '';
    }
  },
};
