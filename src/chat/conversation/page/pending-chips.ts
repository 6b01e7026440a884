import { html, render } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { inputBox } from './input-box';

interface PendingChip {
  label: string;
  /** The whole text, which the label shortens. */
  text: string;
  remove: () => void;
}

/** Fills a bar above the box with what waits to go out. `removal` says what the button of each chip does. */
export function showPendingChips(barId: string, removal: string, chips: readonly PendingChip[]): void {
  const bar = byId(barId);
  if (!bar) return;
  bar.hidden = chips.length === 0;
  const chip = ({ label, text, remove }: PendingChip) => html`<span class="chip ai-pending-chip" title=${text}>
    <span class="grow">${label}</span>
    <button type="button" title=${removal} aria-label=${removal} @click=${() => {
      remove();
      inputBox()?.focus();
    }}>✕</button>
  </span>`;
  render(chips.map(chip), bar);
}
