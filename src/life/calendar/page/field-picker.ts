import type { Dispose } from '../../../base/data/shared/disposers';
import { byId } from '../../../base/dom/page/elements';
import { isComposing } from '../../../base/dom/page/keys';
import { popupAt, watchPopup } from '../../../shell/ui/page/popups';

interface Choices {
  layer: string;
  /** The fields of all pages that it fills, by their `data-holds`. */
  holds: string;
  /** Draws what there is to choose for a field. */
  show: (field: HTMLInputElement) => void;
  /** What a key does while it is open. false: the key belongs to the field. */
  onKey?: (key: string) => boolean;
}

/** Opens at a click into a field. The field keeps the focus: whoever types instead closes it. */
export class FieldPicker {
  field: HTMLInputElement | null = null;
  private forget: Dispose | undefined;

  constructor(private readonly choices: Choices) {
    const capture = { capture: true };
    document.addEventListener('click', ({ target }) => this.fills(target) && this.open(target), capture);
    document.addEventListener('keydown', (event) => this.onKey(event), capture);
    for (const type of ['input', 'focusout'])
      document.addEventListener(type, ({ target }) => target === this.field && this.close());
    this.layer.addEventListener('mousedown', (event) => event.preventDefault());
    this.layer.addEventListener('click', ({ target }) => target === this.layer && this.close());
  }

  choose(value: string): void {
    const chosen = this.field;
    this.close();
    if (!chosen || chosen.value === value) return;
    chosen.value = value;
    for (const type of ['input', 'change']) chosen.dispatchEvent(new Event(type, { bubbles: true }));
  }

  private get layer(): HTMLElement {
    return byId(this.choices.layer)!;
  }

  private fills(target: EventTarget | null): target is HTMLInputElement {
    const isField = target instanceof HTMLInputElement && target.dataset.holds === this.choices.holds;
    return isField && !target.disabled && !target.readOnly && target !== this.field;
  }

  private open(field: HTMLInputElement): void {
    this.close();
    this.field = field;
    this.choices.show(field);
    field.select();
    this.layer.classList.add('visible');
    popupAt(this.layer.querySelector<HTMLElement>('.date-popup')!, field);
    this.forget = watchPopup(this.layer, () => this.close());
  }

  private close(): void {
    this.field = null;
    this.forget?.();
    this.layer.classList.remove('visible');
  }

  private onKey(event: KeyboardEvent): void {
    const { target, key } = event;
    if (isComposing(event)) return;
    const { onKey } = this.choices;
    // What keys can't choose in is of no use to whoever types.
    if (onKey && (key === 'F4' || key === 'ArrowDown') && this.fills(target)) this.open(target);
    else if (!this.field || target !== this.field || !onKey?.(key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}
