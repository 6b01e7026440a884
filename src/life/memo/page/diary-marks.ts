import { el } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { readPlainText } from '../../../base/dom/page/plain-text';

const BOLD = '**';
const BULLET = '- ';

/** The browser's editing commands are the only way that keeps the area's undo history. */
export function run(command: string, value?: string): void {
  document.execCommand(command, false, value);
}

/** "insertText" makes each line break one by one: a thousand lines took seconds, eight thousand minutes. */
export function insertLines(written: string): void {
  // A line break that ends the text gets lost as markup.
  const [text = '', end] = written.replaceAll('\r\n', '\n').split(/(\n+)$/);
  const lines = text.split('\n').flatMap((line, index) => (index > 0 ? [el('br'), line] : [line]));
  if (text) run('insertHTML', el('div', {}, ...lines).innerHTML);
  if (end) run('insertText', end);
}

/** Whoever has typed the bold words goes on behind their signs. */
function leaveBold(): boolean {
  const selection = getSelection()!;
  const { anchorNode, anchorOffset } = selection;
  const isBeforeSigns =
    selection.isCollapsed && anchorNode instanceof Text && anchorNode.data.startsWith(BOLD, anchorOffset);
  if (isBeforeSigns) selection.collapse(anchorNode, anchorOffset + BOLD.length);
  return isBeforeSigns;
}

const selected = (): string => readPlainText(el('div', {}, getSelection()!.getRangeAt(0).cloneContents()));

/** Selects again what was just inserted, but for its signs: typed words take its place, a second press its signs. */
function selectBefore(length: number, skipped: number): void {
  const selection = getSelection()!;
  for (let step = 0; step < skipped; step++) selection.modify('move', 'backward', 'character');
  for (let step = 0; step < length; step++) selection.modify('extend', 'backward', 'character');
}

/** Takes the signs into the selection when they stand right around it. */
function takeSigns(): void {
  const { startContainer: start, startOffset: from, endContainer: end, endOffset: to } = getSelection()!.getRangeAt(0);
  if (!(start instanceof Text && end instanceof Text)) return;
  if (start.data.slice(0, from).endsWith(BOLD) && end.data.startsWith(BOLD, to))
    getSelection()!.setBaseAndExtent(start, from - BOLD.length, end, to + BOLD.length);
}

/** Blanks at the edges stay outside: with them inside the signs, the words wouldn't be bold. */
const boldLine = (line: string): string => line.replace(/^(\s*(?:- )?)(.*?)(\s*)$/, `$1${BOLD}$2${BOLD}$3`);

/** Puts the signs of bold words around what is selected, or takes them away. */
export function toggleBold(): void {
  if (leaveBold()) return;
  takeSigns();
  const text = selected();
  const bare = text.replaceAll(BOLD, '');
  if (bare !== text) insertLines(bare);
  else if (text.includes('\n')) insertLines(text.replace(/^.*\S.*$/gm, boldLine));
  else {
    const bold = text.trim() ? boldLine(text) : `${BOLD}${BOLD}`;
    run('insertText', bold);
    const end = bold.length - bold.lastIndexOf(BOLD);
    selectBefore(text.trim() ? bold.lastIndexOf(BOLD) - bold.indexOf(BOLD) - BOLD.length : 0, end);
    return;
  }
  if (!bare.includes('\n')) selectBefore(bare.length, 0);
}

/** Makes the selection reach from the beginning of its first line to the end of its last one. */
function selectLines(): void {
  const selection = getSelection()!;
  const { endContainer, endOffset } = selection.getRangeAt(0);
  selection.collapseToStart();
  selection.modify('move', 'backward', 'paragraphboundary');
  const { startContainer, startOffset } = selection.getRangeAt(0);
  selection.collapse(endContainer, endOffset);
  selection.modify('move', 'forward', 'paragraphboundary');
  const end = selection.getRangeAt(0);
  selection.setBaseAndExtent(startContainer, startOffset, end.startContainer, end.startOffset);
}

/** Makes list entries of the lines that the selection touches, or lines of entries. */
export function toggleList(): void {
  selectLines();
  const lines = selected().split('\n');
  const areEntries =
    lines.every((line) => line.startsWith(BULLET) || !line.trim()) && lines.some((line) => line.trim());
  const isOne = lines.length === 1;
  const changed = lines.map((line) => {
    if (areEntries) return line.replace(BULLET, '');
    return line.startsWith(BULLET) || !(isOne || line.trim()) ? line : BULLET + line;
  });
  if (changed.join('')) insertLines(changed.join('\n'));
  else run('delete');
}

/** Enter goes on with the list, and ends it in an entry that is empty. */
export function continueList(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.ctrlKey || event.metaKey || event.shiftKey || isComposing(event)) return;
  const selection = getSelection()!;
  if (!selection.isCollapsed) return;
  const { startContainer, startOffset } = selection.getRangeAt(0);
  selection.modify('extend', 'backward', 'paragraphboundary');
  const before = selected();
  const isEntry = before.startsWith(BULLET);
  if (isEntry) event.preventDefault();
  if (isEntry && before.trim() === BULLET.trim()) run('delete');
  else selection.collapse(startContainer, startOffset);
  if (isEntry && before.trim() !== BULLET.trim()) run('insertText', `\n${BULLET}`);
}
