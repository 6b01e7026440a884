import { startedEnd } from '../../../base/data/shared/text';

const OPEN = '<think>';
const CLOSE = '</think>';

/** A whole answer without what the model has put between such tags. */
export const withoutThoughts = (answer: string): string => answer.replace(/<think>[\s\S]*?<\/think>/gi, '');

/**
 * Separates what a model thinks from what it says, for services that send both as one text, with tags around the
 * thoughts. Some leave out the opening tag: then all before the first closing one was a thought, and the text begins
 * anew. A quoted tag is part of the text.
 */
export class ThoughtFilter {
  text = '';
  thinking = '';
  private state: 'begin' | 'think' | 'speak' = 'begin';
  /** May be the beginning of a tag. */
  private pending = '';

  constructor(private readonly listeners: { onText(piece: string): void; onThinking(piece: string): void }) {}

  take(piece: string): void {
    let rest = this.pending + piece;
    this.pending = '';
    while (rest) rest = this[this.state](rest);
  }

  /** Nothing more comes. */
  end(): void {
    if (this.state === 'think') this.addThinking(this.pending);
    else this.addText(this.pending);
    this.pending = '';
  }

  /** Each step gives what it leaves to the next one. */
  private begin(rest: string): string {
    const start = rest.trimStart();
    if (start.toLowerCase().startsWith(OPEN)) {
      this.state = 'think';
      return start.slice(OPEN.length);
    }
    if (OPEN.startsWith(start.toLowerCase())) {
      this.pending = rest;
      return '';
    }
    this.state = 'speak';
    return this.thinking ? start : rest;
  }

  private think(rest: string): string {
    const close = rest.toLowerCase().indexOf(CLOSE);
    if (close < 0) {
      this.addThinking(this.withoutTag(rest));
      return '';
    }
    this.addThinking(rest.slice(0, close));
    this.state = 'begin';
    return rest.slice(close + CLOSE.length);
  }

  private speak(rest: string): string {
    const close = this.thinking ? -1 : rest.toLowerCase().indexOf(CLOSE);
    if (close < 0) {
      this.addText(this.thinking ? rest : this.withoutTag(rest));
      return '';
    }
    const before = this.text + rest.slice(0, close);
    const end = close + CLOSE.length;
    if (/[`'"‘“「『]$/.test(before) || before.toLowerCase().includes(OPEN)) {
      this.addText(rest.slice(0, end));
      return rest.slice(end);
    }
    this.text = '';
    this.addThinking(before);
    this.state = 'begin';
    return rest.slice(end);
  }

  private withoutTag(rest: string): string {
    const length = rest.length - startedEnd(rest.toLowerCase(), CLOSE);
    this.pending = rest.slice(length);
    return rest.slice(0, length);
  }

  private addText(piece: string): void {
    if (!piece) return;
    this.text += piece;
    this.listeners.onText(piece);
  }

  private addThinking(piece: string): void {
    if (!piece) return;
    this.thinking += piece;
    this.listeners.onThinking(piece);
  }
}
