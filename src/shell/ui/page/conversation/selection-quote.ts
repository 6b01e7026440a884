import { clamp } from '../../../../base/data/shared/numbers';
import { el } from '../../../../base/dom/page/elements';
import type { Quotes } from './quotes';

const MIN_LENGTH = 2;
const GAP = 6;
const EDGE = 8;

/** The text selected in the list, when it can be quoted. */
function selectionIn(list: HTMLElement): { text: string; box: DOMRect } | null {
  const selection = getSelection();
  const range = selection && selection.rangeCount > 0 ? selection.getRangeAt(0).cloneRange() : null;
  if (!range || !list.contains(range.startContainer)) return null;
  // A triple click on the last line ends behind the list.
  const isInside = list.contains(range.endContainer);
  if (!isInside) range.setEnd(list, list.childNodes.length);
  const text = (isInside ? selection : range)!.toString().trim();
  return text.length < MIN_LENGTH ? null : { text, box: range.getBoundingClientRect() };
}

/** Whoever selects a part of the conversation is offered to quote it, unless `isOff` says no. */
export function offerToQuote(list: HTMLElement, quotes: Quotes, isOff = (): boolean => false): void {
  const button = el('button', { class: 'btn btn-sm ai-quote-button', type: 'button', hidden: true }, '引用');
  button.title = '把选中的内容作为引用附加到下一条消息';
  document.body.append(button);
  let quoted = '';
  const hide = (): void => {
    button.hidden = true;
  };
  const offer = (): void => {
    const selected = isOff() ? null : selectionIn(list);
    button.hidden = !selected;
    if (!selected) return;
    const { box } = selected;
    quoted = selected.text;
    const above = box.top - button.offsetHeight - GAP;
    const left = box.left + box.width / 2 - button.offsetWidth / 2;
    button.style.top = `${above < EDGE ? box.bottom + GAP : above}px`;
    button.style.left = `${clamp(left, EDGE, innerWidth - button.offsetWidth - EDGE)}px`;
  };

  // The selection settles after the event.
  list.addEventListener('mouseup', ({ button: pressed }) => pressed === 0 && setTimeout(offer));
  list.addEventListener('keyup', ({ shiftKey }) => shiftKey && offer());
  document.addEventListener('mousedown', ({ target }) => target !== button && hide());
  list.addEventListener('scroll', hide, { passive: true });
  window.addEventListener('hashchange', hide);
  button.addEventListener('click', () => {
    hide();
    if (quotes.quote(quoted)) getSelection()?.removeAllRanges();
  });
}
