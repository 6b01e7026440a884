import { el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { textButton } from '../../../shell/ui/page/text-button';
import { settleClaim } from '../../actions/page/cards';

/** In the user's voice, since it goes out as their message. */
const WRITE_NOW = '刚才说的那件事，帮我记下来';

/** The user knows now that nothing was written. */
export function endClaim(id: string): void {
  for (const line of document.querySelectorAll<HTMLElement>('.ai-unwritten')) if (line.dataset.id === id) line.remove();
  void settleClaim(id);
}

/** Under a reply that only says it has written something: until the user has answered, nobody takes that for a fact. */
export function unwrittenLine(id: string): HTMLElement {
  const writeNow = (): void => {
    endClaim(id);
    void modules.sendMessage?.(WRITE_NOW);
  };
  return el(
    'div',
    { class: 'ai-unwritten', 'data-id': id },
    el('span', {}, '这件事还没有写进软件'),
    textButton('现在记', writeNow),
    textButton('不用记', () => endClaim(id), 'btn-quiet'),
  );
}
