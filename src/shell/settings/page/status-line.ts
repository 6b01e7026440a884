import { inWords } from '../../../base/data/shared/in-words';
import { byId, onClick } from '../../../base/dom/page/elements';
import { whileBusy } from '../../ui/page/busy';

type StatusState = 'loading' | 'success' | 'warning' | 'error' | '';
export type Say = (state: StatusState, text: string) => void;

/** What a card or row has to say about its last action: `<p class="status-line" role="status">`. */
export function setStatus(line: Element | null, state: StatusState, text: string): void {
  if (!line) return;
  line.className = `status-line ${state}`.trim();
  line.textContent = inWords(text);
}

/** A button that finds something out about what its card holds, and the line that tells it until that is changed. */
export function bindTest(buttonId: string, statusId: string, test: (say: Say) => Promise<void>): void {
  const line = byId(statusId);
  const button = byId(buttonId)!;
  let isChanged = false;
  button.closest('.card')?.addEventListener('input', () => {
    isChanged = true;
    if (!button.classList.contains('busy')) setStatus(line, '', '');
  });
  const say: Say = (state, text) => {
    if (isChanged) setStatus(line, '', '测的时候内容改过了，再测一次吧');
    else setStatus(line, state, text);
  };
  onClick(buttonId, () => {
    void whileBusy(button, () => {
      isChanged = false;
      return test(say);
    });
  });
}

/** The same for a button in a row of a list. */
export function testInRow(event: Event, test: (say: Say) => Promise<void>): void {
  const say = sayInRow(event);
  void whileBusy(event.currentTarget as HTMLElement, () => test(say));
}

/** Speaks in the row in which something was pressed. */
export function sayInRow({ currentTarget }: Event): Say {
  const line = (currentTarget as Element).closest('.list-row')!.querySelector('.status-line');
  return (state, text) => setStatus(line, state, text);
}
