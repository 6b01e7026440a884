import { byId, setPressed } from '../../../base/dom/page/elements';
import type { TransactionType } from '../shared/categories';
import { getCategories } from './transactions';

/** Two buttons of which one is marked, and the list of categories that follows it. */
export class TypeChoice {
  private readonly buttons: HTMLElement[];
  /** What was chosen of the other type, for who comes back to it. */
  private left = '';
  /** That of the record in the form. */
  private own = '';

  constructor(
    group: string,
    private readonly list: string,
    private readonly ofRecord = false,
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

  /** Offers the categories of the type; the chosen one stays while it is among them. */
  refill(chosen = this.select.value): void {
    const names = getCategories()[this.type];
    // A record keeps its category when the user has deleted that since.
    const isOld = chosen !== '' && chosen === this.own && !names.includes(chosen);
    const options = [...names, ...(isOld ? [chosen] : [])].map(
      (name) => new Option(name, name, false, name === chosen),
    );
    this.select.replaceChildren(...options);
  }

  /** The category that a form begins with. */
  begin(category: string): void {
    this.left = '';
    this.own = this.ofRecord ? category : '';
    this.refill(category);
  }
}
