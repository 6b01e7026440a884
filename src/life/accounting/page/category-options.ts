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

  choose(type: TransactionType): void {
    for (const button of this.buttons) setPressed(button, button.dataset.type === type);
    this.refill();
  }

  /** Offers the categories of the type, the first one selected. */
  refill(): void {
    const options = getCategories()[this.type].map((name) => new Option(name));
    byId(this.list)?.replaceChildren(...options);
  }

  /** A record keeps its category when the user has deleted that since. */
  select(category: string): void {
    const list = byId(this.list, HTMLSelectElement);
    if (!list) return;
    list.value = category;
    if (list.selectedIndex === -1) list.add(new Option(category, category, false, true));
  }
}
