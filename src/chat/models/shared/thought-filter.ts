import { startedEnd } from '../../../base/data/shared/text';
import { OwnTurn } from './own-turn';

const OPEN = '<think>';
const CLOSE = '</think>';
const TAG = /<\/?think>/i;

/** A whole answer without what the model has put between such tags. */
export const withoutThoughts = (answer: string): string => answer.replace(/<think>[\s\S]*?<\/think>/gi, '');

/**
 * Separates what a model thinks from what it says, for services that send both as one text, with tags around the
 * thoughts. Some leave out the opening tag: then all before the first closing one was a thought, and the text begins
 * anew. A quoted tag is part of the text. What the model says ends with its turn.
 */
export class ThoughtFilter {
  text = '';
  thinking = '';
  private state: 'begin' | 'think' | 'speak' = 'begin';
  /** Something has come behind its turn. */
  goesOn = false;
  /** May be the beginning of a tag. */
  private pending = '';
  private turn: OwnTurn;

  constructor(
    private readonly listeners: { onText(piece: string): void; onThinking(piece: string): void },
    private readonly endsAtSpeaker = false,
  ) {
    this.turn = new OwnTurn(endsAtSpeaker);
  }

  get isOver(): boolean {
    return this.turn.isOver;
  }

  take(piece: string): void {
    this.goesOn ||= this.isOver && piece.trim() !== '';
    let rest = this.pending + piece;
    this.pending = '';
    while (rest && !this.isOver) rest = this[this.state](rest);
  }

  /** Nothing more comes, or something other than text. */
  end(): void {
    if (this.state === 'think') this.addThinking(this.pending);
    else this.addText(this.pending);
    this.pending = '';
    this.add(this.turn.rest());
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
      this.addThinking(this.withoutTag(rest, CLOSE));
      return '';
    }
    this.addThinking(rest.slice(0, close));
    this.state = 'begin';
    return rest.slice(close + CLOSE.length);
  }

  private speak(rest: string): string {
    const { 0: tag, index: place } = TAG.exec(rest) ?? { 0: '', index: 0 };
    if (!tag) {
      this.addText(this.withoutTag(rest, CLOSE, OPEN));
      return '';
    }
    const end = place + tag.length;
    const before = this.text + this.turn.open + rest.slice(0, place);
    const opens = tag.toLowerCase() === OPEN;
    const closesQuoted = !opens && before.toLowerCase().includes(OPEN);
    if (this.turn.isInCode || closesQuoted || /[`'"‘“「『]$/.test(before)) {
      this.addText(rest.slice(0, end));
      return rest.slice(end);
    }
    if (opens || this.thinking) {
      this.addText(rest.slice(0, place));
      if (opens) this.state = 'think';
      return rest.slice(end);
    }
    this.text = '';
    this.turn = new OwnTurn(this.endsAtSpeaker);
    this.addThinking(before);
    this.state = 'begin';
    return rest.slice(end);
  }

  private withoutTag(rest: string, ...tags: string[]): string {
    const length = rest.length - Math.max(...tags.map((tag) => startedEnd(rest.toLowerCase(), tag)));
    this.pending = rest.slice(length);
    return rest.slice(0, length);
  }

  private addText(piece: string): void {
    this.add(this.turn.take(piece));
  }

  private add(piece: string): void {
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
