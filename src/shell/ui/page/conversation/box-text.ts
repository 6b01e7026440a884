/** Replaces the text of a box as if it had been typed: whoever listens to the box hears of it. */
export function setBoxText(box: HTMLTextAreaElement, text: string): void {
  box.value = text;
  box.dispatchEvent(new Event('input', { bubbles: true }));
}

/** Puts text that didn't go out behind what stands in the box. */
export function giveBack(box: HTMLTextAreaElement, text: string): void {
  const typed = box.value.trim();
  setBoxText(box, typed ? `${typed}\n${text}` : text);
}

/** Replaces the whole text in a way that the user can undo; on a hidden page, once it is shown. */
export function suggestText(box: HTMLTextAreaElement, text: string): void {
  if (box.offsetParent === null) {
    const shown = new ResizeObserver(() => {
      if (box.offsetParent === null) return;
      shown.disconnect();
      suggestText(box, text);
    });
    shown.observe(box);
    return;
  }
  box.focus();
  box.select();
  document.execCommand('insertText', false, text);
}
