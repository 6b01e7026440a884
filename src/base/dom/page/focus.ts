/** Up and Down walk through the buttons of a menu, round and round. A list inside it is a menu of its own. */
export function moveFocusByArrows(menu: HTMLElement): void {
  const listOf = (element: Element | null): Element => element?.closest('[role="menu"]') ?? menu;
  menu.addEventListener('keydown', (event) => {
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
    if (!step) return;
    const list = listOf(document.activeElement);
    const buttons = [...list.querySelectorAll<HTMLButtonElement>('button:not(:disabled, [hidden])')].filter(
      (button) => listOf(button) === list,
    );
    const current = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const next = current < 0 && step < 0 ? buttons.length - 1 : (current + step + buttons.length) % buttons.length;
    event.preventDefault();
    buttons[next]?.focus();
  });
}
