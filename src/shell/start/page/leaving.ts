/** Fields save what was typed when they are left; a page that closes or reloads leaves its field, too. */
export function leaveFieldWithPage(): void {
  window.addEventListener('beforeunload', () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  });
}
