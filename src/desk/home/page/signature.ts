/*
 * Shows and saves the signature in the profile without losing what is being typed. Both functions
 * share known: a field that differs from it holds unsaved words, which showSignature leaves alone.
 * Leaving the field saves it, and Enter does so by taking the focus away.
 */
import { byId } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { storedUser } from '../../../shell/settings/page/profile';
import { keep } from '../../../shell/store/page/keep';
import { showToast } from '../../../shell/ui/page/toast';

/** What its field holds of the stored one. Anything else was typed, and isn't stored yet. */
let known = '';

/** What the user has typed stays. */
export function showSignature(signature: string): void {
  const field = byId('profile-signature', HTMLInputElement);
  if (!field || field.value !== known) return;
  field.value = signature;
  // Read back from the field, since a text input drops line breaks; the raw string might never
  // match again.
  known = field.value;
}

export function bindSignature(): void {
  const field = byId('profile-signature', HTMLInputElement);
  const count = byId('signature-count');
  if (!field || !count) return;
  const showCount = (): void => {
    count.textContent = `${field.value.length}/${field.maxLength}`;
  };
  const save = async (): Promise<void> => {
    count.hidden = true;
    const seen = known;
    const before = storedUser().signature ?? '';
    const typed = field.value.trim();
    field.value = typed;
    // Before the wait, so that an update arriving meanwhile doesn't take the field for unsaved.
    known = typed;
    if (typed === seen || typed === before) return showSignature(before);
    const isKept = await keep({ userData: { ...storedUser(), signature: typed } });
    // The field now differs from known again: its words stay, and the next blur tries once more.
    if (!isKept) known = before;
    // There is room for one only.
    else if (before && before !== seen) showToast(`签名在别处也改过，那边写的是「${before}」`, 'info', 10_000);
  };
  field.addEventListener('focus', () => {
    count.hidden = false;
    showCount();
  });
  field.addEventListener('input', showCount);
  field.addEventListener('blur', () => void save());
  onEnter(field, () => field.blur());
}
