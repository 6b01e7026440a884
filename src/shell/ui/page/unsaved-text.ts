/** What the fields of each dialog held before the user typed into them. */
const before = new WeakMap<HTMLElement, Map<HTMLElement, string>>();

const textOf = (field: HTMLElement): string => ('value' in field ? String(field.value) : (field.textContent ?? ''));

/** From now on nothing counts as typed. */
export const forgetTyping = (dialog: HTMLElement): boolean => before.delete(dialog);

/** What has been put away with its field, or drawn anew without it, is no longer there to be lost. */
const isShown = (field: HTMLElement): boolean => field.isConnected && !field.closest('[hidden]');

export const holdsUnsavedText = (dialog: HTMLElement): boolean =>
  [...(before.get(dialog) ?? [])].some(
    ([field, text]) => isShown(field) && textOf(field).trim() && textOf(field) !== text,
  );

/** Texts of searches are no loss. */
export function watchTyping(): void {
  document.addEventListener('beforeinput', ({ target }) => {
    const field = target as HTMLElement;
    const dialog = field.closest<HTMLElement>('.modal');
    if (!dialog || field.matches('[type="search"]')) return;
    const texts = before.get(dialog) ?? new Map<HTMLElement, string>();
    if (!texts.has(field)) texts.set(field, textOf(field));
    before.set(dialog, texts);
  });
}
