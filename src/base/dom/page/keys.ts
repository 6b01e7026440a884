/** True while an input method composes: its Enter picks a candidate and belongs to it alone. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229;
}

/** Enter or Escape in a field of one line, but not those that an input method keeps for itself. */
export const endsTyping = (event: KeyboardEvent): boolean =>
  !isComposing(event) && (event.key === 'Enter' || event.key === 'Escape');

/** True while a field has the focus and takes the keys. */
export function isTyping(): boolean {
  const focused = document.activeElement;
  return (
    focused instanceof HTMLElement &&
    (focused.matches('input:not([type=checkbox]), textarea') || focused.isContentEditable)
  );
}

/** Runs `act` on Enter on a row of a list, not on a button inside the row. */
export function onRowEnter(list: HTMLElement, rows: string, act: (row: HTMLElement) => void): void {
  list.addEventListener('keydown', (event) => {
    const row = event.target as HTMLElement;
    if (event.key !== 'Enter' || !row.matches(rows)) return;
    // It would go on and press the first button of what opens.
    event.preventDefault();
    act(row);
  });
}

/** Presses this close together mean one thing, and nobody has read yet what has stood there no longer. */
export const PRESS_MS = 500;
let enteredAt = Number.NEGATIVE_INFINITY;

/**
 * Runs `act` on Enter in a field, but never on the Enter that ends a composition. Shift+Enter stays with the field. As with
 * clicks, two quick presses count as one, except in a field with the attribute `data-quick`.
 */
export function onEnter(field: HTMLElement, act: (event: KeyboardEvent) => void): void {
  field.addEventListener('input', () => {
    enteredAt = Number.NEGATIVE_INFINITY;
  });
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return;
    event.preventDefault();
    const isSecond = event.repeat || event.timeStamp - enteredAt < PRESS_MS;
    enteredAt = event.timeStamp;
    if (!isSecond || field.matches('[data-quick]')) act(event);
  });
}
