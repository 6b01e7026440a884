import { byId, el } from '../../../base/dom/page/elements';
import { TEMPLATES } from '../shared/templates';

export function caretToEnd(area: HTMLElement): void {
  const selection = getSelection();
  selection?.selectAllChildren(area);
  selection?.collapseToEnd();
}

/** Gives the area the focus back, with the caret where it was or at the end. */
function returnTo(area: HTMLElement): void {
  const selection = getSelection();
  const caret = selection?.rangeCount && area.contains(selection.anchorNode) ? selection.getRangeAt(0) : null;
  area.focus();
  if (caret) {
    selection?.removeAllRanges();
    selection?.addRange(caret);
  } else caretToEnd(area);
}

/** The browser's editing commands are the only way that keeps the area's undo history. */
function run(command: string, value?: string): void {
  document.execCommand(command, false, value);
}

/** Whether the caret stands at the beginning of a line that the user made. */
function isAtLineStart(): boolean {
  const selection = getSelection()!;
  const caret = selection.getRangeAt(0);
  selection.modify('extend', 'backward', 'paragraphboundary');
  const before = selection.toString();
  selection.removeAllRanges();
  selection.addRange(caret);
  return before === '';
}

function insertTemplate(area: HTMLElement, select: HTMLSelectElement): void {
  const lines = TEMPLATES.get(select.value);
  select.value = '';
  if (!lines) return;
  returnTo(area);
  run('insertText', `${isAtLineStart() ? '' : '\n'}${lines.join('\n')}\n`);
}

/** "insertText" makes each line break one by one: a thousand lines took seconds, eight thousand minutes. */
function pasteLines(pasted: string): void {
  // A line break that ends the text gets lost as markup.
  const [text = '', end] = pasted.replaceAll('\r\n', '\n').split(/(\n+)$/);
  const lines = text.split('\n').flatMap((line, index) => (index > 0 ? [el('br'), line] : [line]));
  if (text) run('insertHTML', el('div', {}, ...lines).innerHTML);
  if (end) run('insertText', end);
}

/** Formatting is a help while writing; what is stored is the plain text. */
export function initToolbar(area: HTMLElement): void {
  const toolbar = byId('diary-toolbar')!;
  // A pressed button must not take the selection that it works on.
  toolbar.addEventListener('mousedown', (event) => {
    if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
  });
  toolbar.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
    if (button?.dataset.command) {
      returnTo(area);
      run(button.dataset.command);
    } else if (button?.dataset.align) area.style.textAlign = button.dataset.align;
  });
  const templates = byId<HTMLSelectElement>('diary-template')!;
  templates.addEventListener('change', () => insertTemplate(area, templates));
  area.addEventListener('drop', (event) => event.preventDefault());
  area.addEventListener('paste', (event) => {
    event.preventDefault();
    // A picture has none: the selected text stays.
    const text = event.clipboardData?.getData('text/plain');
    if (text) pasteLines(text);
  });
}
