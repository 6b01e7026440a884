import { html, nothing, render, type TemplateResult } from 'lit-html';

interface PendingOptions<T> {
  /** The box whose text they go out with. */
  box: HTMLElement;
  /** What the button of each does, such as "移除这条引用". */
  removal: string;
  draw: (item: T, index: number) => string | TemplateResult;
  /** All of it, where it is drawn shortened. */
  title?: (item: T) => string;
  onChange?: () => void;
  /** When the user has taken one away. */
  onRemove?: (item: T) => void;
}

/** What waits to go out: quotes, remarks, pictures, tasks. A bar above the box shows each, with a button that removes it. */
export class PendingList<T> {
  private list: readonly T[] = [];

  constructor(
    private readonly bar: HTMLElement,
    protected readonly options: PendingOptions<T>,
  ) {}

  get items(): readonly T[] {
    return this.list;
  }

  set items(items: readonly T[]) {
    this.list = items;
    this.bar.hidden = items.length === 0;
    render(items.map(this.chip), this.bar);
    this.options.onChange?.();
  }

  add(...items: readonly T[]): void {
    this.items = [...this.list, ...items];
  }

  /** Hands them over: they wait no longer. */
  take(): readonly T[] {
    const taken = this.list;
    if (taken.length > 0) this.items = [];
    return taken;
  }

  private readonly chip = (item: T, index: number): TemplateResult => {
    const { box, removal, draw, title, onRemove } = this.options;
    return html`<span class="chip ai-pending-chip" title=${title?.(item) ?? nothing}>
      <span class="grow">${draw(item, index)}</span>
      <button type="button" title=${removal} aria-label=${removal} @click=${() => {
        this.items = this.list.filter((_other, at) => at !== index);
        onRemove?.(item);
        box.focus();
      }}>✕</button>
    </span>`;
  };
}
