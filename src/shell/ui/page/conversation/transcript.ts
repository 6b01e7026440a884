import { Motion } from '../motion/motion';
import { NewestInView } from './newest-in-view';

/** How long, in ms, the page may draw earlier messages before it shows its next picture. */
const SLICE_MS = 5;
const FOLDED = 'ai-folded';

interface TranscriptOptions<Entry extends { id: string }> {
  /** The stored messages, oldest first. */
  entries: () => readonly Entry[];
  /** A message and what stands before it, such as its time. `previous` is there also when it isn't drawn. */
  draw: (entry: Entry, previous: Entry | undefined) => readonly HTMLElement[];
  /** Shows and hides the card of an empty conversation. */
  welcome: (on: boolean) => void;
  /** Hears how many messages `addEarlier` could bring. */
  onEarlier?: (count: number) => void;
  /** A button over the list that leads a reader who has gone up back to the end. */
  wayBack?: HTMLElement | null;
}

/**
 * A conversation in a list that scrolls. What the list holds from the start stays, in front of the messages. Between and
 * behind these everybody may put cards and lines, and take them away again.
 */
export class Transcript<Entry extends { id: string }> {
  readonly newest: NewestInView;
  private readonly fixed: ReadonlySet<Element>;
  /** Changes when the list is emptied: what is still to be drawn belonged to another conversation. */
  private round = 0;
  /** The list scrolls by whole pixels only; what that leaves over must not add up. */
  private slip = 0;

  constructor(
    readonly list: HTMLElement,
    private readonly options: TranscriptOptions<Entry>,
  ) {
    this.fixed = new Set(list.children);
    this.newest = new NewestInView(list, options.wayBack ?? null);
  }

  /** The stored messages that are drawn, folded ones too. */
  get messages(): HTMLElement[] {
    return [...this.list.querySelectorAll<HTMLElement>(':scope > .ai-message[data-id]')];
  }

  clear(): void {
    this.round++;
    for (const part of this.parts) part.remove();
  }

  /** Shows the end of the conversation: its last `count` messages. */
  show(count: number): void {
    this.clear();
    const { entries, draw, welcome } = this.options;
    const stored = entries();
    const from = Math.max(0, stored.length - count);
    welcome(stored.length === 0);
    this.list.append(...stored.slice(from).flatMap((entry, index) => draw(entry, stored[from + index - 1])));
    this.newest.jump();
    this.tellEarlier();
  }

  /** Adds something at the end. What is new comes in gently. */
  append(parts: readonly HTMLElement[], isNew = true): void {
    this.options.welcome(false);
    if (isNew && !Motion.reduce) for (const part of parts) part.classList.add('ai-enters');
    this.list.append(...parts);
  }

  /**
   * Unfolds what was folded and puts up to `count` earlier messages above it, a few for each picture. What the reader
   * looks at stays in its place.
   */
  addEarlier(count = Number.POSITIVE_INFINITY): void {
    let drawn = 0;
    this.keepPlace(() => {
      for (const part of this.folded) part.classList.remove(FOLDED);
      drawn = this.drawAbove(count);
    });
    this.tellEarlier();
    const { round } = this;
    if (drawn > 0 && drawn < count) requestIdleCallback(() => round === this.round && this.addEarlier(count - drawn));
  }

  /** Takes old parts off the page until earlier messages are asked for. */
  fold(parts: Iterable<HTMLElement>): void {
    for (const part of parts) part.classList.add(FOLDED);
    this.tellEarlier();
  }

  private get parts(): Element[] {
    return [...this.list.children].filter((part) => !this.fixed.has(part));
  }

  private get folded(): Element[] {
    return this.parts.filter((part) => part.classList.contains(FOLDED));
  }

  /** How many stored messages are older than those that are drawn. */
  private get undrawn(): number {
    const oldest = this.messages[0]?.dataset.id;
    const index = this.options.entries().findIndex(({ id }) => id === oldest);
    return Math.max(0, index);
  }

  /** At least one, and as many more as there is time for. */
  private drawAbove(count: number): number {
    const { undrawn, options } = this;
    const stored = options.entries();
    const until = performance.now() + SLICE_MS;
    const parts: HTMLElement[] = [];
    let drawn = 0;
    while (drawn < Math.min(count, undrawn) && (drawn === 0 || performance.now() < until)) {
      drawn++;
      parts.unshift(...options.draw(stored[undrawn - drawn]!, stored[undrawn - drawn - 1]));
    }
    this.parts[0]?.before(...parts);
    return drawn;
  }

  private keepPlace(change: () => void): void {
    const topOf = (part: Element): number => part.getBoundingClientRect().top;
    const edge = topOf(this.list);
    const seen = this.parts.find((part) => part.getBoundingClientRect().bottom > edge);
    const place = seen ? topOf(seen) - this.slip : 0;
    change();
    // On a hidden page nothing is seen.
    if (!seen) return;
    this.list.scrollTop += topOf(seen) - place;
    this.slip = topOf(seen) - place;
  }

  private tellEarlier(): void {
    const folded = this.messages.filter((message) => message.classList.contains(FOLDED));
    this.options.onEarlier?.(this.undrawn + folded.length);
  }
}
