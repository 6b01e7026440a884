import { byId, setPressed } from '../../../base/dom/page/elements';
import type { TransactionType } from '../shared/categories';
import { getCategories } from './transactions';

/** Two buttons of which one is marked, and the list of categories that follows it. */
export class TypeChoice {
  private readonly buttons: HTMLElement[];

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

  /** Another type begins with its first category. */
  choose(type: TransactionType): void {
    const isOther = type !== this.type;
    for (const button of this.buttons) setPressed(button, button.dataset.type === type);
    this.refill(isOther);
  }

  /** Offers the categories of the type; the chosen one stays. */
  refill(startsOver = false): void {
    const list = byId(this.list, HTMLSelectElement);
    const chosen = list?.value;
    list?.replaceChildren(...getCategories()[this.type].map((name) => new Option(name)));
    if (chosen && !startsOver) this.select(chosen);
  }

  /** A record keeps its category when the user has deleted that since. */
  select(category: string): void {
    const list = byId(this.list, HTMLSelectElement);
    if (!list) return;
    list.value = category;
    if (list.selectedIndex === -1) list.add(new Option(category, category, false, true));
  }
}
