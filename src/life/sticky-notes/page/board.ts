import { html, nothing, render, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { withoutBlankLines } from '../../../base/data/shared/text';
import { pause } from '../../../base/data/shared/timers';
import { byId } from '../../../base/dom/page/elements';
import { PagedList } from '../../../base/dom/page/paged-list';
import { keeping } from '../../../shell/store/page/keep';
import type { StickyNote } from '../../../shell/store/shared/records';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { formatTime, truncateText } from '../shared/texts';
import { getFolderName } from './folder-records';
import { paperStyle } from './note-controls';
import { removeNote } from './note-records';

const SHOWN_LENGTH = 80;
/** Longer than a card takes to fly off. */
const FLIGHT_MS = 450;
const PAGE_SIZE = 40;

const board = (): HTMLElement => byId('sticky-board')!;
const cards = (): HTMLElement[] => [...board().querySelectorAll<HTMLElement>('.sticky-note-card')];

let shown: readonly StickyNote[] = [];
let pages: PagedList | undefined;
/** Cards that are on their way: the board stands still until the last one is gone. */
let flying = 0;

function drawCards(count: number): void {
  const key = ({ id }: StickyNote): string => id;
  render(html`${repeat(shown.slice(0, count), key, card)}`, board());
}

/**
 * Cards that were not on the board before fade in, unless `silent`; the others stand still. From one that leaves it the
 * keyboard goes on to the next.
 */
export function drawBoard(notes: readonly StickyNote[], silent = false): void {
  shown = notes;
  if (flying > 0) return;
  const before = cards();
  const focused = before.indexOf(document.activeElement as HTMLElement);
  pages ??= new PagedList({ end: byId('sticky-end')!, pageSize: PAGE_SIZE, draw: drawCards });
  pages.show(notes.length, true);
  board().hidden = notes.length === 0;
  byId('sticky-empty')!.hidden = notes.length > 0;
  const fresh = cards().filter((item) => !before.includes(item));
  // A movement would take the place of the cards' turn.
  if (!silent) Motion.staggerIn(board(), fresh, { y: false });
  const isThere = ({ isConnected }: HTMLElement): boolean => isConnected;
  if (focused >= 0 && !isThere(before[focused]!))
    (before.slice(focused).find(isThere) ?? before.slice(0, focused).findLast(isThere))?.focus();
}

function card({ id, title, content, color, folderId, archived, createdAt, updatedAt }: StickyNote): TemplateResult {
  return html`<button
    class="sticky-note-card sticky-paper sticky-taped ${archived ? 'archived' : ''}"
    type="button"
    draggable="true"
    data-id=${id}
    data-tape=${createdAt % 3}
    title=${title}
    style=${paperStyle(color)}
  >
    <span class="sticky-title">${title || '无标题'}</span>
    ${content ? html`<span class="sticky-text">${truncateText(withoutBlankLines(content), SHOWN_LENGTH)}</span>` : nothing}
    <span class="sticky-foot">
      <span class="sticky-folder-tag">${getFolderName(folderId)}</span>
      ${archived ? html`<span class="sticky-archived-tag">已归档</span>` : nothing}
      <time>${formatTime(updatedAt)}</time>
    </span>
  </button>`;
}

/** Into the recycle bin at once, where Ctrl+Z finds it; only then its card flies off. True once it is there on the disk. */
export function deleteStickyNote(id: string): Promise<boolean> {
  const card = cards().find((item) => item.dataset.id === id);
  if (card?.checkVisibility()) void flyOff(card);
  return keeping(() => removeNote(id)).kept;
}

async function flyOff(card: HTMLElement): Promise<void> {
  flying += 1;
  card.classList.add('deleting');
  await pause(Motion.reduce ? 0 : FLIGHT_MS);
  flying -= 1;
  if (flying > 0) return;
  // Some may be back.
  for (const item of cards()) item.classList.remove('deleting');
  drawBoard(shown, true);
}
