import { isComposing, isTyping, PRESS_MS } from '../../../base/dom/page/keys';
import { showToast } from './toast';

const NEVER = Number.NEGATIVE_INFINITY;
/** As long as a dialog is on its way out where things may move. */
const LEAVING_MS = 220;

let pressedAt = NEVER;
let hasTyped = false;
let goneAt = NEVER;

/** Enter has no meaning for a moment: what it was for has just left the screen, and the focus is back where that began. */
export function dropNextEnter(): void {
  goneAt = performance.now();
}

const isText = (event: KeyboardEvent): boolean =>
  isComposing(event) || (!event.ctrlKey && !event.metaKey && event.key.length === 1);

export function watchPresses(): void {
  keepDoubleClicksInPlace();
  const note = (isTyped: boolean): void => {
    pressedAt = performance.now();
    hasTyped = isTyped;
  };
  document.addEventListener(
    'keydown',
    (event) => {
      note(isTyping() && isText(event));
      if (event.key !== 'Enter' || event.timeStamp - goneAt >= LEAVING_MS) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  document.addEventListener('pointerdown', () => note(false), { capture: true });
}

/** Whoever is writing a text has pressed nothing that could have led to a question. */
export const isWriting = (): boolean => hasTyped && isTyping();

const releases = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>();

/**
 * Keeps the user from pressing anything in `panel` that can't have been read yet: by the second of two quick presses, or
 * by one that was meant for what lay there before. What can only be taken note of waits for a second press alone.
 */
export function holdPresses(panel: HTMLElement | null, isQuestion = true): void {
  if (!panel) return;
  const wait = PRESS_MS - (isQuestion ? 0 : performance.now() - pressedAt);
  clearTimeout(releases.get(panel));
  panel.inert = wait > 0;
  if (panel.inert)
    releases.set(
      panel,
      setTimeout(() => panel.toggleAttribute('inert', false), wait),
    );
}

/** Marks a dialog that came by itself: keys are for it only once the user has gone into it. */
export const UNASKED = 'data-unasked';

export const isPassedBy = (dialog: HTMLElement): boolean =>
  dialog.hasAttribute(UNASKED) && !dialog.contains(document.activeElement);

/** They open pickers of their own, which the press before the click has closed. */
const FIELDS = 'input:not([type=checkbox], [type=radio]), textarea, select';

/**
 * A double click counts as one click: the second would do the same again, or press what the first has brought under the
 * pointer. What is made for quick presses, such as the steps of a month, says so with the attribute `data-quick`.
 */
function keepDoubleClicksInPlace(): void {
  let first: Element | undefined;
  let firstQuick: Element | null = null;
  document.addEventListener(
    'click',
    (event) => {
      const target = event.target as Element;
      const quick = target.closest('[data-quick]');
      if (event.detail < 2) [first, firstQuick] = [target, quick];
      if (event.detail < 2 || (quick && quick === firstQuick) || target.matches(FIELDS)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    { capture: true },
  );
  document.addEventListener(
    'dblclick',
    (event) => {
      // A menu that has closed, or a line that was cut: nobody meant what lay below.
      if (first?.checkVisibility() === false) event.stopImmediatePropagation();
    },
    { capture: true },
  );
}

/** Whoever wants something stopped goes on pressing until they see that it has. */
const ALARM_MS = 4000;

/** Of a button that sends, and then stops what it has sent: which presses mean what it says. */
export class Presses {
  private hasSent = false;
  /** When a press has sent something that the next one would stop; each of those that follow at once counts anew. */
  private sentAt = NEVER;
  /** Since when what was stopped stands in the box again; each press in alarm counts anew. */
  private heldSince = NEVER;

  /** The user has seen how things stand: the next press counts. */
  forget(): void {
    this.sentAt = NEVER;
    this.heldSince = NEVER;
  }

  /** From now on the next press would stop something. */
  beginToStop(): void {
    if (this.hasSent) this.sentAt = performance.now();
    this.hasSent = false;
  }

  /** What was stopped stands in the box again. */
  holdStopped(): void {
    this.heldSince = performance.now();
  }

  /** Whether a press counts, made at `time`; `stops`: the button stops something now. */
  counts(time: number, stops: boolean): boolean {
    if (stops && time - this.sentAt < PRESS_MS) {
      this.sentAt = time;
      return false;
    }
    if (!stops && time - this.heldSince < ALARM_MS) {
      this.heldSince = time;
      showToast('已经停下了。想重新发送，先点一下输入框', 'info');
      return false;
    }
    this.hasSent = !stops;
    return true;
  }
}
