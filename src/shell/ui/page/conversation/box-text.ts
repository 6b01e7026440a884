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

/** The last suggestion of each box: as long as nobody has changed it, the next one takes its place. */
const suggested = new WeakMap<HTMLTextAreaElement, string>();

/**
 * Suggests what to ask, in a way that the user can undo; on a hidden page, once it is shown. What they have typed stays:
 * a whole sentence comes behind it, "用「周报」技能完成：" before it, "/model " above it, and `part`, where there is one, at
 * the caret instead.
 */
export function suggestText(box: HTMLTextAreaElement, text: string, part?: string): void {
  if (box.offsetParent === null) {
    const shown = new ResizeObserver(() => {
      if (box.offsetParent === null) return;
      shown.disconnect();
      suggestText(box, text, part);
    });
    shown.observe(box);
    return;
  }
  const { value, selectionEnd } = box;
  const insert = (words: string, from: number, to = from): void => {
    box.setSelectionRange(from, to);
    document.execCommand('insertText', false, words);
  };
  // "/review " is completed by a file.
  const isReplaced = value === suggested.get(box) && !(part && /[\s：]$/.test(value));
  box.focus();
  if (!value.trim() || isReplaced) {
    insert(text, 0, value.length);
    suggested.set(box, text);
  } else if (part) insert(part, selectionEnd);
  else if (text.endsWith('：')) {
    insert(text, 0);
    box.setSelectionRange(box.value.length, box.value.length);
  } else if (text.endsWith(' ')) {
    insert(`${text}\n`, 0);
    box.setSelectionRange(text.length, text.length);
  } else insert(`${value.endsWith('\n') ? '' : '\n'}${text}`, value.length);
}
