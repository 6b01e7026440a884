import { byId } from '../../../base/dom/page/elements';
import { readSelected } from '../../../base/dom/page/plain-text';
import { showToast } from '../../../shell/ui/page/toast';
import { TEMPLATES } from '../shared/templates';
import { toggledBold, toggledList } from '../shared/text-marks';
import { changeText, continueList, insertLines, run } from './diary-marks';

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

function insertTemplate(area: HTMLElement, select: HTMLSelectElement): void {
  const lines = TEMPLATES.get(select.value);
  select.value = '';
  if (!lines) return;
  returnTo(area);
  const { text, from } = readSelected(area);
  const isAtLineStart = from === 0 || text[from - 1] === '\n';
  insertLines(area, `${isAtLineStart ? '' : '\n'}${lines.join('\n')}\n`);
}

const MARKS = new Map([
  ['bold', toggledBold],
  ['list', toggledList],
]);

/** Bold words and lists are signs in the text, and stay; all else is a help while writing, since the plain text is stored. */
export function initToolbar(area: HTMLElement): void {
  const toolbar = byId('diary-toolbar')!;
  // A pressed button must not take the selection that it works on.
  toolbar.addEventListener('mousedown', (event) => {
    if (event.target instanceof Element && event.target.closest('button')) event.preventDefault();
  });
  toolbar.addEventListener('click', ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLElement>('button') : null;
    const mark = MARKS.get(button?.dataset.mark ?? '');
    if (mark) {
      returnTo(area);
      changeText(area, mark);
    } else if (button?.dataset.command) {
      returnTo(area);
      run(button.dataset.command);
    } else if (button?.dataset.align) area.style.textAlign = button.dataset.align;
  });
  area.addEventListener('keydown', (event) => continueList(area, event));
  // Ctrl+B, and the menus of a system.
  area.addEventListener('beforeinput', (event) => {
    if (event.inputType !== 'formatBold') return;
    event.preventDefault();
    changeText(area, toggledBold);
  });
  const templates = byId<HTMLSelectElement>('diary-template')!;
  templates.addEventListener('change', () => insertTemplate(area, templates));
  area.addEventListener('drop', (event) => event.preventDefault());
  area.addEventListener('paste', (event) => {
    event.preventDefault();
    // A picture has none: the selected text stays.
    const text = event.clipboardData?.getData('text/plain');
    if (text) insertLines(area, text);
    else if (event.clipboardData?.files.length) showToast('日记里只能放文字。图片可以放到「思维链」的画布上', 'info');
  });
}
