const BLOCKS = new Set(['DIV', 'P', 'UL', 'OL', 'LI', 'BLOCKQUOTE', 'PRE']);

/**
 * The text of an editable area, one "\n" for each line break that the user sees.
 * `innerText` loses the breaks while the area is hidden.
 */
export function readPlainText(area: HTMLElement): string {
  const lines: string[] = [];
  let lineIsOpen = false;
  const openLine = (): void => {
    if (!lineIsOpen) lines.push('');
    lineIsOpen = true;
  };
  const read = (node: Node): void => {
    if (node instanceof Text) {
      if (!node.data) return;
      openLine();
      lines[lines.length - 1] += node.data.replaceAll('\u00a0', ' ');
    } else if (node.nodeName === 'BR') {
      openLine();
      lineIsOpen = false;
    } else {
      const isBlock = BLOCKS.has(node.nodeName);
      if (isBlock) lineIsOpen = false;
      node.childNodes.forEach(read);
      if (isBlock) lineIsOpen = false;
    }
  };
  area.childNodes.forEach(read);
  return lines.join('\n');
}

export function writePlainText(area: HTMLElement, text: string): void {
  area.replaceChildren();
  if (text) for (const line of text.split('\n')) area.append(line, document.createElement('br'));
}
