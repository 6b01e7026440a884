import { cutText } from '../../../../base/data/shared/text';
import { isComposing } from '../../../../base/dom/page/keys';
import { Store } from '../../../store/page/store';
import { Autosave } from '../autosave';
import { showToast } from '../toast';
import { PendingList } from './pending-list';

const DRAFT_PAUSE_MS = 800;
const REMARK_LENGTH = 24;
/** Presses this close together mean one thing: those behind the one that sent don't stop what it has sent. */
export const DOUBLE_MS = 500;
/** Whoever wants something stopped goes on pressing until they see that it has. */
const ALARM_MS = 4000;
/** No sign that the user has seen what stands in the box. */
const PRESSES = ['Enter', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'];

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
  private lastPlaceholder = -1;
  private hasSent = false;
  /** When a press has sent something that the next one would stop; each of those that follow at once counts anew. */
  private sentAt = Number.NEGATIVE_INFINITY;
  /** Since when what was stopped stands in the box again; each press in alarm counts anew. */
  private heldSince = Number.NEGATIVE_INFINITY;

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
      if (isTrusted) this.forgetPresses();
    });
    document.addEventListener('pointerdown', ({ target }) => button.contains(target as Node) || this.forgetPresses());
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
    if (stops && this.hasSent) {
      this.hasSent = false;
      this.sentAt = performance.now();
    }
    button.disabled = false;
    button.textContent = label;
    button.title = title;
    button.classList.toggle('stops', stops);
  }

  /** What was stopped stands in the box again: a press that still means to stop doesn't send it. */
  holdStopped(): void {
    this.heldSince = performance.now();
  }

  set disabled(disabled: boolean) {
    this.box.disabled = disabled;
    this.options.button.disabled = disabled;
  }

  /** Never the same twice running. */
  changePlaceholder(): void {
    const { placeholders } = this.options;
    if (this.box.value) return;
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

  /** The user has seen how things stand: the next press means what the button says. */
  private forgetPresses(): void {
    this.sentAt = Number.NEGATIVE_INFINITY;
    this.heldSince = Number.NEGATIVE_INFINITY;
  }

  /** Enter and the button. When it was pressed counts: a busy page hears of it late. */
  private press(event: Event): void {
    const { timeStamp } = event;
    const { stops = false } = this.options.action();
    if (stops && timeStamp - this.sentAt < DOUBLE_MS) {
      this.sentAt = timeStamp;
      return;
    }
    if (!stops && timeStamp - this.heldSince < ALARM_MS) {
      this.heldSince = timeStamp;
      showToast('已经停下了。想重新发送，先点一下输入框', 'info');
      return;
    }
    this.hasSent = !stops;
    this.options.act(event);
  }

  private onKey(event: KeyboardEvent): void {
    if (!PRESSES.includes(event.key)) this.forgetPresses();
    if (isComposing(event) || this.options.onKey?.(event)) return;
    if (event.key !== 'Enter' || (event.shiftKey && !event.ctrlKey)) return;
    event.preventDefault();
    // A held Enter would go on to stop what it has started.
    if (!event.repeat) this.press(event);
  }
}
