/*
 * Draws one tool call as a collapsible card. The head is there at once; arguments and outcome
 * become elements when the card is first opened or something is added to it. `draw` and `finish`
 * may come in either order: `isDrawn` and `outcome` tell each of them what the other has done, so
 * the outcome is drawn once.
 */
import { el } from '../../../../base/dom/page/elements';
import { callTitle, callViews, type Outcome, outcomeViews } from '../../shared/call-views';
import { viewElement } from './views';
import type { WorkPart } from './work-stream';

/** A call on the page. */
export interface ShownCall extends WorkPart {
  /** `note` stands behind the title. */
  finish(outcome: Outcome, note?: string): void;
}

/** Closed at first; what it holds is drawn when it is opened. */
export class CallCard implements ShownCall {
  readonly element: HTMLDetailsElement;
  private readonly mark = el('span', { class: 'agent-tool-running-dot', title: '运行中' });
  private readonly head: HTMLElement;
  private readonly body = el('div', { class: 'agent-tool-body' });
  private outcome?: Outcome;
  private isDrawn = false;

  constructor(
    private readonly toolName: string,
    private readonly args: unknown,
  ) {
    const { label, main } = callTitle(toolName, args);
    const badge = el('span', { class: 'agent-badge' });
    this.head = el('summary', { class: 'agent-tool-summary' }, this.mark, badge, el('b', {}, label), ' ');
    this.head.append(el('span', { class: 'agent-tool-main', title: main }, main));
    this.element = el('details', { class: 'agent-tool-details' }, this.head, this.body);
    // `toggle` also fires when code sets `open`, so both ways of opening lead to `draw`.
    this.element.addEventListener('toggle', () => this.element.open && this.draw());
  }

  get isRunning(): boolean {
    return !this.outcome;
  }

  /** Shows something while the call runs. */
  add(element: HTMLElement): void {
    // Drawing comes first, so that the arguments stand above what the running call adds.
    this.draw();
    this.body.append(element);
  }

  finish(outcome: Outcome, note = ''): void {
    // The first outcome counts; a second one would append another note and another OUT section.
    if (this.outcome) return;
    this.outcome = outcome;
    this.mark.className = 'agent-tool-mark';
    this.mark.title = '';
    this.mark.textContent = outcome.success ? '✓' : '⚠';
    this.head.classList.toggle('fail', !outcome.success);
    if (note) this.head.append(el('span', { class: 'agent-tool-note' }, note));
    // A card that was drawn while the call ran needs the outcome now; otherwise `draw` takes it
    // from the field later.
    if (this.isDrawn) this.drawOutcome(outcome);
  }

  private draw(): void {
    if (this.isDrawn) return;
    this.isDrawn = true;
    this.body.append(...callViews(this.toolName, this.args).map(viewElement));
    if (this.outcome) this.drawOutcome(this.outcome);
  }

  private drawOutcome(outcome: Outcome): void {
    const label = el('p', { class: 'agent-tool-card-section-label' }, 'OUT');
    this.body.append(label, ...outcomeViews(this.toolName, outcome).map(viewElement));
  }
}
