import type { SelectedText } from '../../data/shared/text';

const BLOCKS = new Set(['DIV', 'P', 'UL', 'OL', 'LI', 'BLOCKQUOTE', 'PRE']);

/** A text or a line break of the page, and where in the plain text it begins. */
interface Leaf {
  node: Node;
  start: number;
}

function readLeaves(area: HTMLElement): { text: string; leaves: Leaf[] } {
  const leaves: Leaf[] = [];
  let text = '';
  let lineIsOpen = false;
  const openLine = (): void => {
    if (!lineIsOpen && leaves.length > 0) text += '\n';
    lineIsOpen = true;
  };
  const read = (node: Node): void => {
    if (node instanceof Text) {
      if (!node.data) return;
      openLine();
      leaves.push({ node, start: text.length });
      text += node.data.replaceAll('\u00a0', ' ');
    } else if (node.nodeName === 'BR') {
      openLine();
      leaves.push({ node, start: text.length });
      lineIsOpen = false;
    } else {
      const isBlock = BLOCKS.has(node.nodeName);
      if (isBlock) lineIsOpen = false;
      node.childNodes.forEach(read);
      if (isBlock) lineIsOpen = false;
    }
  };
  area.childNodes.forEach(read);
  return { text, leaves };
}

/**
 * The text of an editable area, one "\n" for each line break that the user sees.
 * `innerText` loses the breaks while the area is hidden.
 */
export const readPlainText = (area: HTMLElement): string => readLeaves(area).text;

/** What the user has selected of an area's text; the caret at its end when that is elsewhere. */
export function readSelected(area: HTMLElement): SelectedText {
  const { text, leaves } = readLeaves(area);
  const selection = getSelection();
  if (!selection?.rangeCount || !area.contains(selection.anchorNode))
    return { text, from: text.length, to: text.length };
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0);
  const placeOf = (node: Node, offset: number): number => {
    const own = leaves.find((leaf) => leaf.node === node);
    if (own) return own.start + offset;
    const point = document.createRange();
    point.setStart(node, offset);
    const next = leaves.findIndex((leaf) => point.comparePoint(leaf.node, 0) >= 0);
    const last = leaves.at(next < 0 ? -1 : next - 1);
    const isInLine = next !== 0 && !BLOCKS.has(node.childNodes[offset - 1]?.nodeName ?? 'DIV');
    if (isInLine && last?.node instanceof Text) return last.start + last.node.length;
    return leaves[next]?.start ?? text.length;
  };
  return { text, from: placeOf(startContainer, startOffset), to: placeOf(endContainer, endOffset) };
}

export function selectText(area: HTMLElement, from: number, to: number): void {
  const { leaves } = readLeaves(area);
  const pointAt = (place: number): [Node, number] => {
    const leaf = leaves.findLast(({ start }) => start <= place);
    if (!leaf) return [area, 0];
    if (leaf.node instanceof Text) return [leaf.node, Math.min(place - leaf.start, leaf.node.length)];
    return [leaf.node.parentNode!, [...leaf.node.parentNode!.childNodes].indexOf(leaf.node as ChildNode)];
  };
  getSelection()?.setBaseAndExtent(...pointAt(from), ...pointAt(to));
}

export function writePlainText(area: HTMLElement, text: string): void {
  area.replaceChildren();
  if (text) for (const line of text.split('\n')) area.append(line, document.createElement('br'));
}
