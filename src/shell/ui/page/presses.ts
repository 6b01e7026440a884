import { isComposing, isTyping } from '../../../base/dom/page/keys';

/** So long a question stands on the screen before a press can be meant for it. */
export const READ_MS = 500;

let pressedAt = Number.NEGATIVE_INFINITY;
let hasTyped = false;

const isText = (event: KeyboardEvent): boolean =>
  isComposing(event) || (!event.ctrlKey && !event.metaKey && event.key.length === 1);

export function watchPresses(): void {
  const note = (isTyped: boolean): void => {
    pressedAt = performance.now();
    hasTyped = isTyped;
  };
  document.addEventListener('keydown', (event) => note(isTyping() && isText(event)), { capture: true });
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
  const wait = READ_MS - (isQuestion ? 0 : performance.now() - pressedAt);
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
