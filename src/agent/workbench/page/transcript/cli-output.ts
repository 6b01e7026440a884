/*
 * Writes the progress of a coding CLI into the card of its call and keeps a waiting line with the
 * time passed. `hear` turns an event into an element, adds it to the card where needed and opens
 * the card once. The clock starts with the object, so `end` has to be called, or the interval goes
 * on. `waiting` is made here, but its place on the page is chosen by whoever owns the object.
 */
import { cutText } from '../../../../base/data/shared/text';
import { el } from '../../../../base/dom/page/elements';
import type { AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { toolLabel } from '../../../tools/shared/tool-card';
import { shortTime } from '../../shared/durations';
import type { CallCard } from './call-card';

type CliEvent = Extract<AgentProgressEvent, { type: 'cc_progress' }>;

const ARGS_LENGTH = 80;
const RESULT_LENGTH = 200;

/** What the coding CLI says and does, in the card of its call, and for how long it has been at it. */
export class CliOutput {
  private readonly time = el('span', { class: 'agent-cc-waiting-timer' }, '0s');
  readonly waiting = el(
    'p',
    { class: 'agent-cc-waiting' },
    el('i', { class: 'agent-inline-dot' }),
    el('span', { class: 'agent-cc-waiting-text' }, '超级工具执行中 ', this.time),
  );
  private readonly clock: ReturnType<typeof setInterval>;
  private readonly text = el('p', { class: 'agent-cc-text' });
  private hasOpened = false;

  constructor(private readonly card: CallCard) {
    const since = Date.now();
    this.clock = setInterval(() => {
      // Measured from the start instead of counted in ticks, because browsers may delay timers in
      // a background page.
      this.time.textContent = shortTime(Date.now() - since);
    }, 1000);
  }

  hear(event: CliEvent): void {
    const shown = this.elementOf(event);
    if (!shown) return;
    // The text paragraph returns with each text event; appending it again would move it below the
    // tool lines that came after it.
    if (!shown.isConnected) this.card.add(shown);
    // Once: whoever closes it has seen enough.
    if (!this.hasOpened) this.card.element.open = true;
    this.hasOpened = true;
  }

  end(): void {
    clearInterval(this.clock);
    this.waiting.remove();
  }

  private elementOf(event: CliEvent): HTMLElement | null {
    if (event.subtype === 'text') {
      this.text.append(event.text ?? '');
      return this.text;
    }
    if (event.subtype === 'tool_start') {
      const args = cutText(event.args ?? '', ARGS_LENGTH, '…');
      return el('p', { class: 'agent-cc-tool-line' }, `▸ ${toolLabel(event.toolName)} ${args}`);
    }
    if (event.subtype !== 'tool_result') return null;
    const [mark, tone] = event.success ? ['✓', 'ok'] : ['✗', 'fail'];
    const content = cutText(event.content ?? '', RESULT_LENGTH, '…');
    return el('p', { class: `agent-cc-tool-result ${tone}` }, `  ${mark} ${content}`);
  }
}
