import { isComposing } from '../../../../base/dom/page/keys';
import { bubbleOf } from './message';

/** Part of the visible conversation that a page key moves by. */
const PAGE = 0.9;

/**
 * From the box, the page keys scroll the conversation. Up leads from the empty box into it, where Enter opens a
 * message's menu, and down or Escape back.
 */
export function walkMessagesByKeys(list: HTMLElement, box: HTMLTextAreaElement): void {
  const messages = (): HTMLElement[] => [...list.querySelectorAll<HTMLElement>('.ai-message[data-id]')];
  box.addEventListener('keydown', (event) => {
    const pages = { PageUp: -1, PageDown: 1 }[event.key];
    if (pages) list.scrollBy(0, pages * PAGE * list.clientHeight);
    if (event.key !== 'ArrowUp' || box.value || isComposing(event)) return;
    event.preventDefault();
    messages().at(-1)?.focus();
  });
  list.addEventListener('keydown', (event) => {
    const message = event.target as HTMLElement;
    const index = messages().indexOf(message);
    if (index < 0) return;
    if (event.key === 'ArrowUp') messages()[index - 1]?.focus();
    else if (event.key === 'ArrowDown') (messages()[index + 1] ?? box).focus();
    else if (event.key === 'Escape') {
      box.focus();
      // There it would mean something else.
      event.stopPropagation();
    } else if (event.key === 'Enter') openMenu(message);
    else return;
    event.preventDefault();
  });
}

function openMenu(message: HTMLElement): void {
  const { left, top } = bubbleOf(message).getBoundingClientRect();
  const place = { clientX: left, clientY: Math.max(top, 0) };
  message.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...place }));
}
