/*
 * Shows a plan as a list of steps and lets the user copy unfinished ones into their own list. Each
 * button carries the normalized text of its step, and whether it is disabled records if the step
 * has been transferred; `open` reads this from the page. The buttons for one step and for all of
 * them both go through `transfer`, mark what succeeded and then let `showAll` update the common
 * button.
 */
import { el } from '../../../../base/dom/page/elements';
import { modules } from '../../../../shell/modules/page/modules';
import { keeping } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import { textButton } from '../../../../shell/ui/page/text-button';
import { showToast } from '../../../../shell/ui/page/toast';
import { type PlanItem, planProgress } from '../../shared/plan';
import { isTransferred, normalizeContent, planTransfer, SOURCE } from '../../shared/plan-to-memo';
import type { ShownCall } from './call-card';

const ICONS = { pending: '○', in_progress: '◐', completed: '✓' };

/**
 * An unknown status counts as pending. `hasOwn` keeps inherited names such as `toString` from
 * passing as one.
 */
const statusOf = ({ status }: PlanItem): keyof typeof ICONS =>
  Object.hasOwn(ICONS, status) ? (status as keyof typeof ICONS) : 'pending';

/** Settles once the user's list is on the disk; `failed` ones aren't in it. */
async function transfer(contents: readonly string[]): Promise<{ added: number; existed: number; failed: string[] }> {
  // Compared with the stored list at the time of the click, because it may have changed since the
  // card was drawn.
  const { add, skip } = planTransfer(Store.load('tasks', []), contents);
  // Keeps the texts for which `addTask` gives nothing truthy; if the function isn't there, that is
  // each of them.
  const { answer, kept } = keeping(() =>
    add.filter((text) => !modules.addTask?.(text, 'daily', null, null, null, null, SOURCE)),
  );
  // If the list didn't reach the disk, everything that was to be added counts as failed. With
  // three to add and one refused, `added` is 2; if saving fails, it is 0 and `failed` holds all
  // three.
  const failed = (await kept) ? answer : add;
  return { added: add.length - failed.length, existed: skip.length, failed };
}

/** The agent's plan as it stands after a call, with ways into the user's own list. */
export class PlanCard implements ShownCall {
  readonly element: HTMLDetailsElement;
  readonly isRunning = false;
  private readonly body = el('div', { class: 'agent-tool-body agent-todo-body' });
  private readonly all = textButton('', () => this.transferAll(), 'btn-quiet');

  constructor(items: readonly PlanItem[]) {
    const head = el('summary', {}, el('span', { class: 'agent-todo-icon' }, '◫'));
    head.append(
      el('span', { class: 'agent-badge' }),
      el('b', {}, '任务计划'),
      ' ',
      el('span', { class: 'agent-todo-sum-badge' }, planProgress(items)),
    );
    this.element = el('details', { class: 'agent-tool-details agent-todo-details', open: true }, head, this.body);
    const tasks = Store.load('tasks', []);
    this.body.append(...items.map((item) => this.row(item, isTransferred(tasks, item.content))));
    // A plan with nothing to transfer, such as one whose steps are all completed, gets no common
    // button.
    if (this.buttons.length === 0) return;
    this.body.append(el('div', { class: 'agent-todo-actions' }, this.all));
    this.all.textContent = `全部未完成转备忘（${this.open.length}）`;
    // Comes after the label with the count, which it replaces when every step is in the list
    // already.
    this.showAll();
  }

  /** What the tool says of a plan is meant for the model. */
  finish(): void {}

  private get buttons(): HTMLButtonElement[] {
    return [...this.body.querySelectorAll<HTMLButtonElement>('.agent-todo-transfer')];
  }

  private get open(): HTMLButtonElement[] {
    return this.buttons.filter(({ disabled }) => !disabled);
  }

  private row(item: PlanItem, isThere: boolean): HTMLElement {
    const status = statusOf(item);
    // A step in progress is shown in its active wording, but the button below carries `content`,
    // so the list receives the plain form.
    const text = (status === 'in_progress' && item.activeForm) || item.content;
    const row = el('div', { class: `agent-todo-item agent-todo-${status}` });
    row.append(el('span', { class: 'agent-todo-icon' }, ICONS[status]), el('span', { class: 'agent-todo-text' }, text));
    const content = normalizeContent(item.content);
    if (status === 'completed' || !content) return row;
    const button = textButton('转备忘', () => this.transferOne(button), 'btn-quiet agent-todo-transfer');
    button.dataset.content = content;
    if (isThere) this.markTransferred(button);
    row.append(button);
    return row;
  }

  private markTransferred(button: HTMLButtonElement): void {
    button.classList.add('transferred');
    Object.assign(button, { textContent: '已转入', disabled: true });
  }

  private async transferOne(button: HTMLButtonElement): Promise<void> {
    const { added, failed } = await transfer([button.dataset.content!]);
    // On failure the button stays enabled for another try. When nothing failed and nothing was
    // added, the step was there already: it is marked without a toast.
    if (failed.length > 0) return showToast('转入备忘失败，请重试', 'error');
    if (added > 0) showToast('已加入备忘录（日清单）');
    this.markTransferred(button);
    this.showAll();
  }

  private async transferAll(): Promise<void> {
    // Taken before the wait, so that the answer is applied to the same buttons that were asked
    // about.
    const buttons = this.open;
    const { added, existed, failed } = await transfer(buttons.map(({ dataset }) => dataset.content!));
    // Steps that were in the list already are marked as well. Two rows with the same text share
    // their result, since the text is what is compared.
    for (const button of buttons) if (!failed.includes(button.dataset.content!)) this.markTransferred(button);
    if (added > 0)
      showToast(
        existed > 0 ? `已转入 ${added} 项，另有 ${existed} 项已在备忘录` : `已转入 ${added} 项到备忘录（日清单）`,
      );
    else if (existed > 0 && failed.length === 0) showToast('这些计划项均已在备忘录，无需重复转入', 'info');
    // May follow the toast above: of three steps with one added, one present and one failed, the
    // user hears of all three, and the failed one stays open.
    if (failed.length > 0) showToast(`${failed.length} 项转入失败，请重试`, 'error');
    this.showAll();
  }

  private showAll(): void {
    if (this.open.length === 0) Object.assign(this.all, { textContent: '已全部转入备忘', disabled: true });
  }
}
