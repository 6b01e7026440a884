import { cutText } from '../../../../base/data/shared/text';
import { closeMarks, readStreamed } from '../../shared/streamed-markdown';
import { Motion } from '../motion/motion';
import { tellAloud } from '../tell-aloud';
import { replyNodes } from './reply-nodes';

/** At least this long between two drawings, in ms. */
const PAUSE_MS = 30;
/** "[1]: https://…" changes what stands far above it. */
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m;

/** Part of the waiting text that one drawing shows: what arrives in jerks flows, a quarter of a second behind. */
const PACE = 0.3;
/** The longest that a whole text types itself, in frames. */
const MOST_FRAMES = 300;

/** Characters a frame for a text that is there already. */
function typingSpeed({ length }: string): number {
  if (length < 500) return length < 200 ? 8 : 5;
  return Math.max(2, length / MOST_FRAMES);
}

/**
 * Shows a reply that is still coming. Each frame draws only the block that grows: those above it stay as they are, with
 * whatever the reader has selected in them. Whoever hears the page is told the reply once, when it is complete.
 */
export class StreamedText {
  private text = '';
  private shown = 0;
  private frame = 0;
  private drawnAt = 0;
  /** Since the last drawing. */
  private frames = 0;
  /** Characters a frame; 0 for a text that is still coming. */
  private speed = 0;
  private typed = (): void => {};
  /** The settled part of the text, and how many of the bubble's nodes it takes. */
  private settled = '';
  private settledNodes = 0;

  constructor(
    private readonly bubble: HTMLElement,
    private readonly nodesOf: (markdown: string) => Node = replyNodes,
  ) {
    bubble.setAttribute('aria-live', 'off');
  }

  /** Takes the whole text so far. */
  update(text: string): void {
    this.text = text;
    if (text && !this.frame) this.frame = requestAnimationFrame(this.step);
  }

  /** Types a whole text, and settles when it stands there; `finish` shows the rest at once. */
  type(text: string): Promise<void> {
    this.speed = typingSpeed(text);
    this.update(text);
    return new Promise((done) => {
      this.typed = done;
      if (!text) done();
    });
  }

  /** Draws nothing more: what comes to stand in the bubble now is told like any other text. */
  cancel(): void {
    this.stop();
    this.bubble.removeAttribute('aria-live');
  }

  /** Shows the final text at once. */
  finish(text = this.text): void {
    this.stop();
    if (DEFINITION.test(text)) {
      this.settle('');
      this.replaceRest(text);
    } else this.draw(text, (rest) => rest);
    tellAloud(this.bubble.textContent.trim());
    this.typed();
  }

  private stop(): void {
    cancelAnimationFrame(this.frame);
    this.frame = 0;
  }

  private readonly step = (now: number): void => {
    this.frame = 0;
    this.frames++;
    if (now - this.drawnAt < PAUSE_MS) {
      this.update(this.text);
      return;
    }
    const waiting = this.text.length - this.shown;
    const more = Math.ceil(this.speed ? this.speed * this.frames : waiting * PACE);
    this.shown += Motion.reduce ? waiting : more;
    this.drawnAt = now;
    this.frames = 0;
    if (this.speed && this.shown >= this.text.length) {
      this.finish();
      return;
    }
    this.draw(cutText(this.text, this.shown), closeMarks);
    if (this.shown < this.text.length) this.update(this.text);
  };

  private draw(text: string, closed: (rest: string) => string): void {
    if (!text.startsWith(this.settled)) this.settle('');
    const { finished, inCode } = readStreamed(text, this.settled.length);
    if (finished > this.settled.length) {
      this.replaceRest(text.slice(this.settled.length, finished));
      this.settle(text.slice(0, finished));
    }
    const rest = text.slice(finished);
    this.replaceRest(inCode ? rest : closed(rest));
  }

  private settle(text: string): void {
    this.settled = text;
    this.settledNodes = text ? this.bubble.childNodes.length : 0;
  }

  private replaceRest(markdown: string): void {
    // A lone mark shows nothing yet: whatever waits in the bubble stays.
    if (!markdown && !this.settledNodes) return;
    while (this.bubble.childNodes.length > this.settledNodes) this.bubble.lastChild!.remove();
    this.bubble.append(this.nodesOf(markdown));
  }
}
