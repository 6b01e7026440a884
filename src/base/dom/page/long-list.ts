import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { el } from './elements';
import { PagedList } from './paged-list';
import { leadTo } from './scroll';

interface LongListOptions<T> {
  pageSize?: number;
  key: (item: T) => unknown;
  /** The template of an item. */
  draw: (item: T) => unknown;
  /** The template that stands where there are no items. */
  empty?: unknown;
  /** After each drawing; the elements from `from` on are new. */
  onDrawn?: (from: number) => void;
}

/**
 * Fills an element with one child for each item, a page at a time: the next one when its end comes near. What scrolls is
 * an element around it.
 */
export class LongList<T> {
  private items: readonly T[] = [];
  private readonly pages: PagedList;

  constructor(
    private readonly list: HTMLElement,
    private readonly options: LongListOptions<T>,
  ) {
    const end = el('div');
    list.after(end);
    const { pageSize = 50, onDrawn } = options;
    this.pages = new PagedList({
      end,
      pageSize,
      draw: (count, from) => {
        this.draw(count);
        onDrawn?.(from);
      },
    });
  }

  /** With `keep`, as many stay visible as were before. */
  show(items: readonly T[], keep = false): void {
    this.items = items;
    this.pages.show(items.length, keep);
  }

  /** Leads to an item, wherever in the list it stands. */
  reveal(item: (item: T) => boolean): void {
    const place = this.items.findIndex(item);
    if (place < 0) return;
    this.pages.reach(place);
    leadTo(this.list.children[place] as HTMLElement);
  }

  private draw(count: number): void {
    const { key, draw, empty } = this.options;
    const rows = repeat(this.items.slice(0, count), key, draw);
    render(this.items.length > 0 ? html`${rows}` : html`${empty}`, this.list);
  }
}
