import { el } from '../../../../base/dom/page/elements';

interface ChoiceOptions {
  /** What can be done with the chosen messages; shown while there is a choice. */
  bar: HTMLElement;
  onCount: (count: number) => void;
  /** Every stored message, unless this says otherwise. */
  canChoose?: (message: HTMLElement) => boolean;
  /** The ids of the whole conversation, where the list shows only its end. */
  all?: () => readonly string[];
}

const idOf = (tick: HTMLElement): string => tick.parentElement!.dataset.id!;

/** Choosing several messages of a list, by a click anywhere in their rows. */
export class MessageChoice {
  /** Null while nothing is being chosen. */
  private chosen: Set<string> | null = null;

  constructor(
    private readonly list: HTMLElement,
    private readonly options: ChoiceOptions,
  ) {
    // Before the links and buttons in a message, which mean nothing of their own meanwhile.
    list.addEventListener('click', (event) => this.toggleRow(event), { capture: true });
    new MutationObserver(() => this.followList()).observe(list, { childList: true });
  }

  get isOn(): boolean {
    return this.chosen !== null;
  }

  /** In the order of the conversation. */
  get ids(): readonly string[] {
    return this.all.filter((id) => this.chosen?.has(id));
  }

  /** `id`: the first one that is chosen. */
  begin(id?: string): void {
    this.chosen = new Set();
    this.list.classList.add('ai-selecting');
    this.options.bar.hidden = false;
    this.addTicks();
    const first = this.ticks.find((tick) => idOf(tick) === id);
    if (first) this.tick(first, true);
    else this.options.onCount(0);
    first?.focus();
  }

  /** For the page's `escape`, too. false: there was no choice. */
  end(): boolean {
    if (!this.chosen) return false;
    this.chosen = null;
    this.list.classList.remove('ai-selecting');
    for (const tick of this.ticks) tick.remove();
    this.options.bar.hidden = true;
    return true;
  }

  toggleAll(): void {
    const { all, chosen } = this;
    this.chosen = new Set(all.every((id) => chosen?.has(id)) ? [] : all);
    for (const box of this.ticks) box.checked = this.chosen.has(idOf(box));
    this.options.onCount(this.chosen.size);
  }

  private get all(): readonly string[] {
    return this.options.all?.() ?? this.ticks.map(idOf);
  }

  private get ticks(): HTMLInputElement[] {
    return [...this.list.querySelectorAll<HTMLInputElement>('.ai-tick')];
  }

  private addTicks(): void {
    const { canChoose = () => true } = this.options;
    for (const message of this.list.querySelectorAll<HTMLElement>('.ai-message[data-id]:not(:has(> .ai-tick))')) {
      if (!canChoose(message)) continue;
      const checked = this.chosen?.has(message.dataset.id!);
      message.prepend(el('input', { class: 'ai-tick', type: 'checkbox', checked, 'aria-label': '选中这条消息' }));
    }
  }

  /** Another conversation ends the choice; whoever scrolls up finds older messages to tick. */
  private followList(): void {
    if (!this.chosen) return;
    if (this.ticks.length > 0) this.addTicks();
    else this.end();
  }

  private tick(box: HTMLInputElement, on: boolean): void {
    box.checked = on;
    if (on) this.chosen?.add(idOf(box));
    else this.chosen?.delete(idOf(box));
    this.options.onCount(this.chosen?.size ?? 0);
  }

  private toggleRow(event: MouseEvent): void {
    const target = event.target as Element;
    const box = this.chosen && target.closest('.ai-message')?.querySelector<HTMLInputElement>('.ai-tick');
    if (!box) return;
    // The box itself has changed already.
    if (target !== box) event.preventDefault();
    this.tick(box, target === box ? box.checked : !box.checked);
  }
}
