import { html, type TemplateResult } from 'lit-html';
import { clamp } from '../../../base/data/shared/numbers';

/** Between a bubble and the edge of what cuts it off, and between its arrow and its own ends, in px. */
const MARGIN = 10;

/** A bubble for a `.pet-tip-host`, shown while that is pointed at or has the keyboard. */
export const tip = (lines: readonly string[]): TemplateResult =>
  html`<span class="pet-tip" aria-hidden="true">${lines.map((line) => html`<span>${line}</span>`)}</span>`;

/** Moves a bubble that would be cut off; its arrow still points at the host. */
function keepInside(host: HTMLElement): void {
  const bubble = host.querySelector<HTMLElement>('.pet-tip');
  const frame = host.closest('.pet-page, .modal-content')?.getBoundingClientRect();
  if (!bubble || !frame) return;
  bubble.style.marginLeft = '0px';
  const { left, right, width } = bubble.getBoundingClientRect();
  const shift = Math.max(frame.left + MARGIN - left, Math.min(0, frame.right - MARGIN - right));
  const box = host.getBoundingClientRect();
  const arrow = clamp(box.left + box.width / 2 - left - shift, MARGIN, width - MARGIN);
  bubble.style.marginLeft = `${shift}px`;
  bubble.style.setProperty('--tip-arrow-x', `${arrow}px`);
}

/** Escape closes a bubble, and none opens by the focus that a closed dialog gives back. */
function closeByEscape(): void {
  const { dataset } = document.documentElement;
  const show = (): void => {
    delete dataset.tipsClosed;
  };
  document.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') dataset.tipsClosed = '';
    else if (key === 'Tab') show();
  });
  document.addEventListener('pointermove', show, { passive: true });
}

export function keepTipsInside(): void {
  closeByEscape();
  const onEnter = ({ target }: Event): void => {
    const host = target instanceof Element && target.closest<HTMLElement>('.pet-tip-host');
    if (host) keepInside(host);
  };
  document.addEventListener('pointerover', onEnter, { passive: true });
  document.addEventListener('focusin', onEnter);
}
