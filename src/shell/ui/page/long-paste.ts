import { showToast } from './toast';

const SHOWN_MS = 6000;

/** What a field has no room for, the browser drops without a word: the user hears how much it is. */
export function tellCutPastes(): void {
  document.addEventListener('paste', ({ target: field, clipboardData }) => {
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) || field.maxLength < 0) return;
    const replaced = (field.selectionEnd ?? 0) - (field.selectionStart ?? 0);
    const room = field.maxLength - field.value.length + replaced;
    // Windows has two characters for each line break, the field one.
    const pasted = clipboardData?.getData('text/plain').replaceAll('\r\n', '\n').trimEnd() ?? '';
    const rest = pasted.length - room;
    if (rest > 0) showToast(`这里最多 ${field.maxLength} 字，最后 ${rest} 字没有贴进来`, 'warning', SHOWN_MS);
  });
}
