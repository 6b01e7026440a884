import { byId, setPressed } from '../../../base/dom/page/elements';
import type { TransactionType } from '../shared/categories';
import { getCategories } from './transactions';

/** Two buttons of which one is marked, and the list of categories that follows it. */
export class TypeChoice {
  private readonly buttons: HTMLElement[];
  /** What was chosen of the other type, for who comes back to it. */
  private left = '';

  constructor(
    group: string,
    private readonly list: string,
  ) {
    this.buttons = [...(byId(group)?.querySelectorAll<HTMLElement>('.type-btn') ?? [])];
    for (const button of this.buttons)
      button.addEventListener('click', () => this.choose(button.dataset.type as TransactionType));
  }

  get type(): TransactionType {
    return this.buttons.find((button) => button.classList.contains('active'))?.dataset.type === 'income'
      ? 'income'
      : 'expense';
  }

  private get select(): HTMLSelectElement {
    return byId(this.list, HTMLSelectElement)!;
  }

  /** Another type begins with its first category. */
  choose(type: TransactionType): void {
    const chosen = this.select.value;
    const isOther = type !== this.type;
    for (const button of this.buttons) setPressed(button, button.dataset.type === type);
    this.refill(isOther ? this.left : chosen);
    if (isOther) this.left = chosen;
  }

  /** Offers the categories of the type; the chosen one stays. */
  refill(chosen = this.select.value): void {
    this.select.replaceChildren(...getCategories()[this.type].map((name) => new Option(name)));
    if (chosen) this.mark(chosen);
  }

  /** The category that a form begins with. */
  begin(category: string): void {
    this.left = '';
    this.mark(category);
  }

  /** A record keeps its category when the user has deleted that since. */
  private mark(category: string): void {
    this.select.value = category;
    if (this.select.selectedIndex === -1) this.select.add(new Option(category, category, false, true));
  }
}
