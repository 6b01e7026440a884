import type { SelectedText } from '../../../base/data/shared/text';
import { el } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { readSelected, selectText } from '../../../base/dom/page/plain-text';
import { lineStart, nextEntry } from '../shared/text-marks';

/** The browser's editing commands are the only way that keeps the area's undo history. */
export function run(command: string, value?: string): void {
  document.execCommand(command, false, value);
}

/**
 * "insertText" makes each line break one by one: a thousand lines took seconds, eight thousand minutes. "insertHTML" loses
 * those at the edges, and in the place of several lines it leaves the caret in the middle of what it has inserted.
 */
export function insertLines(area: HTMLElement, written: string): void {
  const { from } = readSelected(area);
  const [, start = '', text = '', end] = /^(\n*)(.*?)(\n*)$/s.exec(written.replaceAll('\r\n', '\n'))!;
  const lines = text.split('\n').flatMap((line, index) => (index > 0 ? [el('br'), line] : [line]));
  if (start) run('insertText', start);
  if (lines.length > 1) {
    run('insertHTML', el('div', {}, ...lines).innerHTML);
    const caret = from + start.length + text.length;
    selectText(area, caret, caret);
  } else if (text || !written) run(text ? 'insertText' : 'delete', text);
  if (end) run('insertText', end);
}

/** Writes only what differs: the rest keeps its place and its looks. */
function write(area: HTMLElement, before: string, { text, from, to }: SelectedText): void {
  const shorter = Math.min(before.length, text.length);
  let start = 0;
  while (start < shorter && before[start] === text[start]) start++;
  let rest = 0;
  while (rest < shorter - start && before.at(-1 - rest) === text.at(-1 - rest)) rest++;
  if (before.slice(start, before.length - rest).includes('\n')) {
    // Whole lines: where a part ends at the beginning of one, the browser leaves the line break before it.
    start = lineStart(before, start);
    rest -= before.slice(before.length - rest).search(/\n|$/);
  }
  if (before !== text) {
    selectText(area, start, before.length - rest);
    insertLines(area, text.slice(start, text.length - rest));
  }
  selectText(area, from, to);
}

/** Changes the area's text as `change` says for what is selected. */
export function changeText(area: HTMLElement, change: (selected: SelectedText) => SelectedText | null): boolean {
  const selected = readSelected(area);
  const changed = change(selected);
  if (changed) write(area, selected.text, changed);
  return changed !== null;
}

export function continueList(area: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.ctrlKey || event.metaKey || event.shiftKey || isComposing(event)) return;
  if (changeText(area, nextEntry)) event.preventDefault();
}
