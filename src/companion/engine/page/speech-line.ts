import { pause } from '../../../base/data/shared/timers';
import { el } from '../../../base/dom/page/elements';

const TYPE_MS = 70;
const HOLD_MS = 1300;
const ERASE_MS = 45;
/** Above the top of the element it belongs to, in px. */
const RISE = 45;

let line: HTMLElement | null = null;
/** Counts the calls: a new text takes the place of a running one. */
let latest = 0;

/** Types a text over the element, holds it and erases it again. */
export async function showSpeech(element: HTMLElement, text: string): Promise<void> {
  if (!text) return;
  const mine = ++latest;
  line ??= document.body.appendChild(el('div', { class: 'lorwen-speech-bubble' }));
  place(line, element);
  const letters = [...text];
  const steps = [
    ...letters.map((_, i) => ({ length: i + 1, ms: TYPE_MS })),
    { length: letters.length, ms: HOLD_MS },
    ...letters.map((_, i) => ({ length: letters.length - i - 1, ms: ERASE_MS })),
  ];
  for (const { length, ms } of steps) {
    line.textContent = letters.slice(0, length).join('');
    await pause(ms);
    if (mine !== latest) return;
  }
  line.classList.remove('visible');
}

function place(bubble: HTMLElement, element: HTMLElement): void {
  const { left, top, width } = element.getBoundingClientRect();
  bubble.style.left = `${left + width / 2}px`;
  bubble.style.top = `${top - RISE}px`;
  bubble.classList.add('visible');
}
