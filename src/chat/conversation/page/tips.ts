/*
 * Opens and closes a panel of example sentences whose state is the body's `hidden`. closeTips only
 * clicks the toggle, so it relies on the listener that bindTips adds.
 */
import { byId } from '../../../base/dom/page/elements';
import { suggestText } from '../../../shell/ui/page/conversation/box-text';
import { composer } from './input-box';

/** Whether they were open. */
export function closeTips(): boolean {
  const isOpen = byId('ai-tips-body')?.checkVisibility() ?? false;
  if (isOpen) byId('ai-tips-toggle')?.click();
  return isOpen;
}

/** Sentences to try: a click puts one into the box and sends nothing. */
export function bindTips(): void {
  const bar = byId('ai-tips-bar');
  const body = byId('ai-tips-body');
  const toggle = byId('ai-tips-toggle');
  if (!bar || !body || !toggle) return;
  const open = (on: boolean): void => {
    // Hiding the body would lose the focus inside it, so the toggle takes it first.
    if (!on && body.contains(document.activeElement)) toggle.focus();
    body.hidden = !on;
    byId('ai-tips-arrow')?.classList.toggle('open', on);
    toggle.setAttribute('aria-expanded', String(on));
  };
  toggle.addEventListener('click', () => open(body.hidden === true));
  document.addEventListener('click', (event) => !event.composedPath().includes(bar) && open(false));
  body.addEventListener('click', ({ target }) => {
    const example = (target as Element).closest('button');
    if (!example) return;
    // `data-request` wins over the visible words, so a button can show less than it puts into the
    // box.
    suggestText(composer.box, example.dataset.request ?? example.textContent.trim());
    open(false);
  });
}
