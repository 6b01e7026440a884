/** True while an input method composes: its Enter picks a candidate and belongs to it alone. */
export function isComposing(event: KeyboardEvent): boolean {
  return event.isComposing || event.keyCode === 229;
}

/** Runs `act` on Enter in a field, but never on the Enter that ends a composition. Shift+Enter stays with the field. */
export function onEnter(field: HTMLElement, act: (event: KeyboardEvent) => void): void {
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.shiftKey || isComposing(event)) return;
    event.preventDefault();
    act(event);
  });
}
