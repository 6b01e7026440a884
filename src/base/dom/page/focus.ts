/** Up and Down walk through the buttons of a menu, round and round. */
export function moveFocusByArrows(menu: HTMLElement): void {
  menu.addEventListener('keydown', (event) => {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
    if (!step) return;
    const buttons = [...menu.querySelectorAll<HTMLButtonElement>('button:not(:disabled, [hidden])')];
    const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const next = current < 0 && step < 0 ? buttons.length - 1 : (current + step + buttons.length) % buttons.length;
    event.preventDefault();
    buttons[next]?.focus();
  });
}
