/*
 * Shows the tail of a running thought and, once settled, its time and length. `add` gathers text
 * and asks for a drawing in the next frame; `settle` replaces the live view for good.
 */
import { el } from '../../../../base/dom/page/elements';

const TAIL = 200;

/** Shows that the model thinks, not what: the end of its thoughts, and in the end how long they were. */
export class Thinking {
  private readonly body = el('p', { class: 'agent-thinking-live-body' });
  private readonly badge = el('span', { class: 'agent-badge' });
  readonly element = el(
    'div',
    { class: 'agent-thinking-live' },
    el('p', { class: 'agent-thinking-live-header' }, el('i', { class: 'agent-inline-dot' }), this.badge, '思考中'),
    this.body,
  );
  private readonly since = Date.now();
  private tail = '';
  private length = 0;
  private frame = 0;
  isRunning = true;

  add(text: string): void {
    this.length += text.length;
    // 150 characters kept and 100 new ones make 250, of which the last 200 stay. `length` goes on
    // counting all of them.
    this.tail = (this.tail + text).slice(-TAIL);
    // A frame id is never 0, so 0 means that no drawing is due; `draw` sets it back.
    this.frame ||= requestAnimationFrame(() => this.draw());
  }

  settle(): void {
    cancelAnimationFrame(this.frame);
    this.isRunning = false;
    // At least one second: 400 ms would round to 0.
    const seconds = Math.max(1, Math.round((Date.now() - this.since) / 1000));
    this.element.classList.add('agent-thinking-settled');
    const mark = el('span', { class: 'agent-tool-mark' }, '✓');
    this.element.replaceChildren(mark, this.badge, ` 已思考 ${seconds}s · ${this.length} 字`);
  }

  private draw(): void {
    this.frame = 0;
    this.body.textContent = `${this.length > TAIL ? '…' : ''}${this.tail} ▍`;
  }
}
