import { Store } from '../../store/page/store';
import type { StoreKey } from '../../store/shared/keys';

/**
 * Fills the notes that pages hold for records which can't be decrypted on this computer: an element's `data-sealed` names
 * the key, `data-what` its records with their measure word.
 */
export function showSealedNotes(): void {
  for (const note of document.querySelectorAll<HTMLElement>('[data-sealed]')) {
    const count = Store.countSealed(note.dataset.sealed as StoreKey);
    note.hidden = count === 0;
    note.textContent = `有 ${count} ${note.dataset.what}是在别的电脑或账户上加密的，在这里读不出来，也改不了，但都好好留着。想看的话，请在原来的电脑上「导出数据」，再到这里导入。`;
  }
}
