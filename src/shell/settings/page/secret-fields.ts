/** `<span class="secret-field"><input type="password"><button>显示</button></span>`, also in what is drawn later. */
export function initSecretFields(page: HTMLElement): void {
  page.addEventListener('click', ({ target }) => {
    // A click may land on something inside the button, hence `closest`.
    const button = target instanceof Element ? target.closest('.secret-field > button') : null;
    const input = button?.parentElement?.querySelector('input');
    if (!button || !input) return;
    // The state to come: text that is readable now gets hidden, and the button then names the
    // opposite action.
    const hidden = input.type === 'text';
    input.type = hidden ? 'password' : 'text';
    button.textContent = hidden ? '显示' : '隐藏';
  });
}
