import { gapOf } from '../../main/result-text';

const HALF = 51_200; // characters

/** Keeps the beginning of what is added, and the end, where programs say what went wrong. */
export class CappedText {
  private head = '';
  private tail = '';
  private missing = 0;

  add(piece: string): void {
    const room = Math.max(0, HALF - this.head.length);
    this.head += piece.slice(0, room);
    this.tail += piece.slice(room);
    // Not for every line of a long output.
    if (this.tail.length > 2 * HALF) this.shorten();
  }

  get text(): string {
    if (this.tail.length > HALF) this.shorten();
    return this.missing > 0 ? this.head + gapOf(this.missing) + this.tail : this.head + this.tail;
  }

  private shorten(): void {
    this.missing += this.tail.length - HALF;
    this.tail = this.tail.slice(-HALF);
  }
}
