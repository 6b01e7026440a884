/** Runs a button's action, one at a time. The button keeps the focus, which it would lose if it were disabled. */
export async function whileBusy(button: HTMLElement, act: () => Promise<void>): Promise<void> {
  if (button.classList.contains('busy')) return;
  button.classList.add('busy');
  button.setAttribute('aria-disabled', 'true');
  try {
    await act();
  } finally {
    button.classList.remove('busy');
    button.removeAttribute('aria-disabled');
  }
}
