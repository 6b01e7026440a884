import { el } from '../../../base/dom/page/elements';
import type { FloatRoute } from '../../../shell/bridge/shared/types';
import type { Ms } from '../../../shell/store/shared/records';
import { type Sign, signLines } from '../shared/signs';
import { drawBoard } from './drawings';

const SHOWN_MS: Ms = 8000;
const FADE_MS: Ms = 420;

/** Lets something of the page fade by its style sheet, and takes it away. */
export function fadeOut(element: Element): void {
  element.classList.add('is-leaving');
  setTimeout(() => element.remove(), FADE_MS);
}

/** The board that the companion holds up over its head. */
export class Placard {
  /** Where a click leads while it is up. */
  route: FloatRoute | null = null;
  private board: HTMLElement | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly waiting: Sign[] = [];

  /** `onShow`: for each that goes up. */
  constructor(
    private readonly element: HTMLElement,
    private readonly onShow: () => void,
  ) {}

  /** One after the other: each is there to be read. */
  show(sign: Sign): void {
    if (this.route || this.waiting.length > 0) this.waiting.push(sign);
    else this.holdUp(sign);
  }

  private holdUp({ text, route }: Sign): void {
    this.board = el('div', { class: 'float-placard', role: 'status' }, drawBoard());
    this.board.append(el('span', {}, signLines(text).join('\n')));
    this.element.append(this.board);
    this.element.classList.add('holds-placard');
    this.route = route;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.hide(), SHOWN_MS);
    this.onShow();
  }

  hide(): void {
    clearTimeout(this.timer);
    this.route = null;
    this.element.classList.remove('holds-placard');
    if (this.board) fadeOut(this.board);
    this.board = null;
    if (this.waiting.length > 0) this.timer = setTimeout(() => this.holdUp(this.waiting.shift()!), FADE_MS);
  }
}
