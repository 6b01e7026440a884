import { render } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';

const GAP = 8;

let row: HTMLElement | undefined;

/** A longer text of a hit, over its row, or under it where there is no room. */
export function showPreview(hit: HTMLElement, text: unknown): void {
  row = hit;
  const card = byId('search-preview')!;
  render(text, card);
  card.hidden = false;
  placePreview();
}

export function placePreview(): void {
  if (!row) return;
  const card = byId('search-preview')!;
  const { top, bottom } = row.getBoundingClientRect();
  const above = top - card.offsetHeight - GAP;
  card.style.top = `${Math.round(above < GAP ? bottom + GAP : above)}px`;
}

export function hidePreview(): void {
  row = undefined;
  byId('search-preview')!.hidden = true;
}
