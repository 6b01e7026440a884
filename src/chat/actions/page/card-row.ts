import { cutText } from '../../../base/data/shared/text';
import { el } from '../../../base/dom/page/elements';
import type { CardEntry } from '../../../shell/store/shared/records';
import type { ChatAction } from '../shared/actions';
import { differences } from '../shared/compared';
import { MAX_DELETED, Several } from '../shared/matching';
import { wordsOf } from './action-words';
import { isYetToBeMade, kindOf, type Meaning, meaningOf, reasonOf } from './dispatcher';
import type { Plan, Target } from './kinds/kind';

/** Longer ones open on a click. */
const DETAIL_LENGTH = 60;

function folded(summary: string, text: string): HTMLElement {
  return el('details', {}, el('summary', { class: 'hint' }, summary), el('p', {}, text));
}

const detail = (text: string): HTMLElement =>
  text.length > DETAIL_LENGTH ? folded(cutText(text, DETAIL_LENGTH, '…'), text) : el('p', { class: 'hint' }, text);

export const problem = (text: string): HTMLElement => el('p', { class: 'ai-card-problem' }, text);

const ENDS: Partial<Record<CardEntry['state'], string>> = { cancelled: '已取消', replaced: '后来改了，看下面那张' };

/** An action that nobody is asked about any more. */
export function endedRow({ action, state, line, problem: reason }: CardEntry): HTMLElement {
  const end = ENDS[state];
  return el(
    'li',
    {},
    el('span', { class: 'ai-card-label' }, kindOf(action)?.label ?? '其他'),
    el(
      'div',
      {},
      el('p', {}, line || wordsOf(action)),
      end && el('p', { class: 'hint' }, end),
      state === 'failed' && problem(`没做成：${reason ?? '出了点问题'}`),
    ),
  );
}

/** One action on the card: what it will do, and to which records. */
export class CardRow {
  readonly element: HTMLElement;
  private readonly body = el('div');
  private meaning: Meaning | undefined;
  /** What the row says, and the records as they were then. */
  private shown = '';
  /** Names the records that the row shows: others that fit as well by now aren't meant. */
  private named: ChatAction;
  private choice: HTMLSelectElement | undefined;

  constructor(
    private readonly asked: ChatAction,
    private readonly now: Date,
    private readonly earlier: readonly ChatAction[],
    /** What the user has said of it; "" where that may be about something else. */
    private readonly words = '',
  ) {
    this.named = asked;
    this.element = el('li', {}, el('span', { class: 'ai-card-label' }, kindOf(asked)?.label ?? '其他'), this.body);
    this.refresh();
  }

  /** Whether all is still as the row says; else it shows that. */
  refresh(): boolean {
    const { plan, problem } = meaningOf(this.named, this.now);
    const shown = JSON.stringify(plan ?? [reasonOf(problem), problem instanceof Several && problem.candidates]);
    if (shown === this.shown) return true;
    this.shown = shown;
    this.meaning = plan ? { plan } : { problem };
    if (plan?.targets) this.named = { ...this.asked, id: plan.targets.map(({ id }) => id) };
    this.draw();
    return false;
  }

  /** What it is about. */
  get line(): string {
    return this.meaning?.plan?.line ?? wordsOf(this.asked);
  }

  /** Why it can't be done. */
  get fault(): string {
    return reasonOf(this.meaning?.problem);
  }

  /** The same action, as it can be done once more without doing more. */
  get settledAction(): ChatAction {
    return { ...(this.action ?? this.named), ...this.meaning?.plan?.settled };
  }

  /** The user has yet to say which record is meant. */
  get asks(): HTMLElement | undefined {
    return this.choice?.value === '' ? this.choice : undefined;
  }

  get canBeDone(): boolean {
    return !!this.meaning?.plan || !!this.choice || isYetToBeMade(this.asked, this.meaning!, this.earlier);
  }

  /** What is to be done; null: the user has taken all of it off. */
  get action(): ChatAction | null {
    const boxes = [...this.body.querySelectorAll<HTMLInputElement>('input[type=checkbox]')];
    if (boxes.length === 0) return this.named;
    const id = boxes.filter(({ checked }) => checked).map(({ value }) => value);
    return id.length > 0 ? { ...this.named, id } : null;
  }

  /** What the user has to know before any of it is done: "" for nothing. */
  get appeal(): string {
    const ids = [this.action?.id].flat();
    if (this.meaning?.plan?.isOpen && !this.action) return '先勾上要删的是哪几条';
    return this.meaning?.plan?.isOpen && ids.length > MAX_DELETED ? `一次最多删 ${MAX_DELETED} 条，少勾几条吧` : '';
  }

  /** null: it was done. */
  conclude(reason: string | null): void {
    this.body.querySelector('.ai-card-undone')?.remove();
    for (const field of this.body.querySelectorAll<HTMLInputElement>('input, select')) field.disabled = true;
    if (reason !== null) this.body.append(problem(`没做成：${reason}`));
  }

  private draw(): void {
    const { plan, problem: reason } = this.meaning!;
    if (plan) this.body.replaceChildren(...(this.choice ? [this.choice] : []), ...this.planned(plan));
    else if (reason instanceof Several) this.ask(reason);
    else this.body.replaceChildren(...this.refused(reason));
  }

  private planned({ line, details = [], text, leftOut = [], targets = [], isOpen }: Plan): HTMLElement[] {
    return [
      el('p', {}, line),
      ...(targets.length > 1 ? targets.map((target) => box(target, !isOpen)) : []),
      ...details.filter((entry) => !!entry).map((entry) => detail(String(entry))),
      ...(text ? [folded('全文', text)] : []),
      ...[...leftOut, ...this.differences].map(problem),
    ];
  }

  private get differences(): string[] {
    try {
      return differences(this.asked, this.words, this.now);
    } catch {
      // What nobody can read is told already.
      return [];
    }
  }

  private refused(reason: unknown): HTMLElement[] {
    const words = wordsOf(this.asked);
    const isOpen = isYetToBeMade(this.asked, { problem: reason }, this.earlier);
    const undone = el('p', { class: 'ai-card-problem ai-card-undone' }, `现在做不了：${reasonOf(reason)}`);
    return [...(words ? [el('p', {}, words)] : []), ...(isOpen ? [] : [undone])];
  }

  private ask({ candidates, likely }: Several): void {
    const options = candidates.map(({ id, name }) => el('option', { value: id, selected: id === likely }, name));
    const choice = el(
      'select',
      { class: 'input', 'aria-label': '是哪一条' },
      !likely && el('option', { value: '' }, '是哪一条？'),
      ...options,
    );
    const take = (): void => {
      this.named = choice.value ? { ...this.asked, id: choice.value } : this.asked;
      this.refresh();
    };
    choice.addEventListener('change', take);
    this.choice = choice;
    if (likely) take();
    else this.body.replaceChildren(el('p', {}, wordsOf(this.asked)), choice);
  }
}

/** One of several records: what is taken off stays as it is. */
const box = ({ id, name }: Target, checked: boolean): HTMLElement =>
  el('label', { class: 'ai-card-target' }, el('input', { type: 'checkbox', value: id, checked }), name);
