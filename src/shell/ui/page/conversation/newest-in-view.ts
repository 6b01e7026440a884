import { oncePerFrame } from '../../../../base/dom/page/once-per-frame';
import { Motion } from '../motion/motion';

/** So near to the end, in px, the reader counts as being there. */
const NEAR = 32;
/** Part of the way to the end that one frame covers. */
const GLIDE = 0.3;

/**
 * Follows whatever makes a list grow while its reader is at the end: streamed text, cards, pictures, a lower window.
 * Whoever has gone up stays where they are.
 */
export class NewestInView {
  private following = true;
  /** Where the reader was when we last looked: from the top, and to the end. */
  private lastTop = 0;
  private lastWay = 0;
  private gliding = false;
  /** Something came after the last jump; until then, what grows only gets the size that it has. */
  private hasNews = false;
  /** Measuring after each of many changes would lay out the whole list each time. */
  private readonly noticeSoon = oncePerFrame(() => this.noticeReader());
  private readonly sizes: ResizeObserver;
  private readonly changes: MutationObserver;
  private readonly waiting = new Set<() => void>();

  /** `wayBack` is a button over the list, shown to a reader who has gone far up. */
  constructor(
    private readonly list: HTMLElement,
    private readonly wayBack: HTMLElement | null,
  ) {
    this.sizes = new ResizeObserver(() => this.followSizes());
    this.sizes.observe(list);
    for (const child of list.children) this.sizes.observe(child);
    this.changes = new MutationObserver((changes) => this.noticeChanges(changes));
    this.changes.observe(list, { childList: true });

    list.addEventListener('scroll', () => this.noticeReader(), { passive: true });
    // Before the scroll event: a glide would win against the first turn of the wheel.
    list.addEventListener('wheel', ({ deltaY }) => deltaY < 0 && list.scrollTop > 0 && this.leave(), { passive: true });
    wayBack?.addEventListener('click', () => this.glide(true));
  }

  /** Runs `act` once the reader is at the end, which may be now: it would take away what they look at. */
  whenThere(act: () => void): void {
    if (this.following) act();
    else this.waiting.add(act);
  }

  /** For a reader who turns to something in the list, such as a card that they open. */
  leave(): void {
    this.following = false;
  }

  /** For a reader who is done with it: they may be at the end. */
  comeBack(): void {
    this.noticeReader();
  }

  /** At once, before a page is seen. */
  jump(): void {
    this.noticeChanges(this.changes.takeRecords());
    this.hasNews = false;
    this.list.scrollTop = this.list.scrollHeight;
    this.look();
    this.arrive();
  }

  /** `anyway`: also for a reader who has gone up, such as after sending something. */
  glide(anyway = false): void {
    if (anyway) this.arrive();
    if (this.gliding) return;
    this.gliding = true;
    requestAnimationFrame(() => this.step());
  }

  private followSizes(): void {
    // What has shrunk moves the list up. Its scroll event comes later, and would look like the reader's.
    this.look();
    if (!this.following) this.showWayBack();
    else if (this.hasNews) this.glide();
    else this.step();
  }

  private step(): void {
    this.gliding = false;
    const way = this.wayToEnd();
    if (!this.following || way <= 0 || this.hasSelection()) return;
    const jumps = !this.hasNews || Motion.reduce || way > this.list.clientHeight;
    this.list.scrollTop += jumps ? way : Math.ceil(way * GLIDE);
    this.look();
    if (!jumps) this.glide();
  }

  private look(): void {
    this.lastTop = this.list.scrollTop;
    this.lastWay = this.wayToEnd();
  }

  private wayToEnd(): number {
    const { scrollHeight, clientHeight, scrollTop } = this.list;
    return scrollHeight - clientHeight - scrollTop;
  }

  private noticeChanges(changes: readonly MutationRecord[]): void {
    for (const { addedNodes } of changes)
      for (const node of addedNodes) {
        if (node instanceof Element) this.sizes.observe(node);
        if (node === this.list.lastChild) this.hasNews = true;
      }
    // A list that no longer scrolls doesn't say so.
    if (changes.some(({ removedNodes }) => removedNodes.length > 0)) this.noticeSoon();
  }

  /** Text that is being selected must not run away. */
  private hasSelection(): boolean {
    const selection = getSelection();
    return !!selection && !selection.isCollapsed && this.list.contains(selection.anchorNode);
  }

  /** Only the reader moves up and away from the end: a list that shrinks moves up with its end. */
  private noticeReader(): void {
    // On a hidden page every place is the end.
    if (this.list.clientHeight === 0) return;
    const { lastTop, lastWay } = this;
    this.look();
    const away = this.lastTop < lastTop ? this.lastWay - lastWay : 0;
    // Less than a pixel may be rounding.
    if (away >= 1) this.leave();
    else if (away <= 0 && this.lastWay <= NEAR) this.arrive();
    this.showWayBack();
  }

  private arrive(): void {
    this.following = true;
    const acts = [...this.waiting];
    this.waiting.clear();
    for (const act of acts) act();
    this.showWayBack();
  }

  private showWayBack(): void {
    const hidden = this.following || this.wayToEnd() < this.list.clientHeight / 2;
    if (this.wayBack && this.wayBack.hidden !== hidden) this.wayBack.hidden = hidden;
  }
}
