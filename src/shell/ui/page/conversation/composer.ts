import { cutText } from '../../../../base/data/shared/text';
import { isComposing } from '../../../../base/dom/page/keys';
import { Store } from '../../../store/page/store';
import { Autosave } from '../autosave';
import { Presses } from '../presses';
import { PendingList } from './pending-list';

const DRAFT_PAUSE_MS = 800;
const REMARK_LENGTH = 24;
/** No sign that the user has seen what stands in the box. */
const BLIND_KEYS = ['Enter', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'];

/** What a press on the button beside the box does now. */
export interface ComposerAction {
  label: string;
  title: string;
  stops?: boolean;
}

export interface ComposerOptions {
  button: HTMLButtonElement;
  /** Enter or the button, as the event tells. */
  act: (event: Event) => void;
  action: () => ComposerAction;
  /** Where unsent text is kept. */
  draft: 'aiInputDraft' | 'agentInputDraft';
  placeholders: readonly string[];
  remarksBar: HTMLElement;
  /** Gets every key but those of an input method, before the box acts on it. true: it was for something else. */
  onKey?: (event: KeyboardEvent) => boolean;
}

/** The box at the foot of a conversation: its keys, its button, and all that was typed and hasn't gone out yet. */
export class Composer {
  /** What the user says while something is running; it goes out at its end. */
  readonly remarks: PendingList<string>;
  private readonly autosave = new Autosave(() => this.saveDraft(), { pause: DRAFT_PAUSE_MS });
  private readonly presses = new Presses();
  private lastPlaceholder = -1;

  constructor(
    readonly box: HTMLTextAreaElement,
    private readonly options: ComposerOptions,
  ) {
    const { button, remarksBar, draft } = options;
    this.remarks = new PendingList<string>(remarksBar, {
      box,
      removal: '取消这条插话',
      draw: (text) => `插话：${cutText(text, REMARK_LENGTH, '…')}`,
      title: (text) => text,
      onChange: () => this.saveDraftSoon(),
    });
    const unsent = Store.load(draft);
    if (typeof unsent === 'string' && !box.value) box.value = unsent;
    this.changePlaceholder();
    box.addEventListener('focus', ({ relatedTarget }) => {
      // A click elsewhere on the page only borrows the focus.
      const isBack = relatedTarget instanceof Element && relatedTarget.closest('.module')?.contains(box);
      if (!isBack) this.changePlaceholder();
    });
    box.addEventListener('input', ({ isTrusted }) => {
      this.saveDraftSoon();
      this.showAction();
      if (isTrusted) this.presses.forget();
    });
    document.addEventListener('pointerdown', ({ target }) => button.contains(target as Node) || this.presses.forget());
    box.addEventListener('keydown', (event) => this.onKey(event));
    button.onclick = (event) => this.press(event);
  }

  get text(): string {
    return this.box.value.trim();
  }

  /** After every change of what the button would do. */
  showAction(): void {
    const { button, action } = this.options;
    const { label, title, stops = false } = action();
    if (stops) this.presses.beginToStop();
    button.disabled = false;
    button.textContent = label;
    button.title = title;
    button.classList.toggle('stops', stops);
  }

  /** What was stopped stands in the box again: a press that still means to stop doesn't send it. */
  holdStopped(): void {
    this.presses.holdStopped();
  }

  set disabled(disabled: boolean) {
    this.box.disabled = disabled;
    this.options.button.disabled = disabled;
  }

  /** Never the same twice running. */
  changePlaceholder(): void {
    const { placeholders } = this.options;
    const drawn = Math.floor(Math.random() * placeholders.length);
    this.lastPlaceholder = drawn === this.lastPlaceholder ? (drawn + 1) % placeholders.length : drawn;
    this.box.placeholder = placeholders[this.lastPlaceholder]!;
  }

  saveDraftSoon(): void {
    this.autosave.soon();
  }

  /** All that was typed and hasn't gone out: after a restart it stands in the box again. */
  saveDraft(): void {
    this.autosave.cancel();
    const { draft } = this.options;
    const unsent = [this.box.value, ...this.remarks.items].filter(Boolean).join('\n');
    if (unsent) void Store.save(draft, unsent);
    else if (Store.load(draft) !== undefined) void Store.invalidate(draft);
  }

  /** Enter and the button. When it was pressed counts: a busy page hears of it late. */
  private press(event: Event): void {
    const { stops = false } = this.options.action();
    if (this.presses.counts(event.timeStamp, stops)) this.options.act(event);
  }

  private onKey(event: KeyboardEvent): void {
    if (!BLIND_KEYS.includes(event.key)) this.presses.forget();
    if (isComposing(event) || this.options.onKey?.(event)) return;
    if (event.key !== 'Enter' || (event.shiftKey && !event.ctrlKey)) return;
    event.preventDefault();
    // A held Enter would go on to stop what it has started.
    if (!event.repeat) this.press(event);
  }
}
