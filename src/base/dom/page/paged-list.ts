interface PagedListOptions {
  /** An element behind the list: the next page is drawn when it comes near the visible area. */
  end: HTMLElement;
  pageSize: number;
  /** No more than this many items are ever shown. */
  limit?: number;
  /** Draws the first `count` items; those from `from` on are new. */
  draw: (count: number, from: number) => void;
}

/** Draws a long list a page at a time. */
export class PagedList {
  private shown = 0;
  private total = 0;
  private observer: IntersectionObserver | null = null;

  constructor(private readonly options: PagedListOptions) {}

  /** Starts over on a list of `total` items. With `keep`, as many stay visible as were before. */
  show(total: number, keep = false): void {
    this.total = Math.min(total, this.options.limit ?? total);
    const from = keep ? this.shown : 0;
    this.draw(Math.max(from, this.options.pageSize), from);
  }

  /** Draws on until the item at this place is there. */
  reach(place: number): void {
    if (place >= this.shown) this.draw(place + 1, this.shown);
  }

  stop(): void {
    this.observer?.disconnect();
    this.observer = null;
  }

  private draw(wanted: number, from: number): void {
    this.stop();
    this.shown = Math.min(wanted, this.total);
    this.options.draw(this.shown, from);
    if (this.shown < this.total) this.watchEnd();
  }

  /** A new observer reports at once, so a page that leaves the end in view is followed by the next. */
  private watchEnd(): void {
    const near = { rootMargin: '200px', scrollMargin: '200px' };
    this.observer = new IntersectionObserver(([entry]) => {
      if (entry?.isIntersecting) this.draw(this.shown + this.options.pageSize, this.shown);
    }, near);
    this.observer.observe(this.options.end);
  }
}
