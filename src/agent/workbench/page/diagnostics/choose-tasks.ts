/*
 * Lets the user tick recorded tasks in a dialog and turns the outcome into one promise.
 * chooseTasks keeps the resolver and the tasks in module state and opens the dialog. The buttons
 * answer through finish, and closing the dialog answers null. Each change of the ticks goes
 * through tick, which redraws the list, the count and the export button together. initTaskChoice
 * has to run first, as it creates the list that tick draws into.
 */
import { html, type TemplateResult } from 'lit-html';
import { timeName } from '../../../../base/data/shared/day-names';
import { cutText } from '../../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { LongList } from '../../../../base/dom/page/long-list';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { isOfLastWeek, type RecordedTask } from '../../shared/recorded-tasks';

const SHOWN_LENGTH = 46;

/** null: the user wants no export. */
type Choice = readonly RecordedTask[] | 'all' | null;

let tasks: readonly RecordedTask[] = [];
let ticked: ReadonlySet<RecordedTask> = new Set();
/**
 * Does nothing until chooseTasks puts a resolver here, so settling before any question is
 * harmless.
 */
let settle: (choice: Choice) => void = () => {};
let list: LongList<RecordedTask>;
const dialog = new Dialog('agent-diagnostics-modal', { onClosed: () => settle(null) });

export function initTaskChoice(): void {
  list = new LongList(byId('agent-diagnostics-tasks')!, { key: (task) => task, draw: rowView });
  onClick('agent-diagnostics-newest', () => tick(tasks.slice(0, 1)));
  onClick('agent-diagnostics-week', () => tick(tasks.filter((task) => isOfLastWeek(task, Date.now()))));
  onClick('agent-diagnostics-all', () => finish('all'));
  // Filtering the tasks, not spreading the set, keeps the recorded order whatever the order of
  // ticking.
  onClick('agent-diagnostics-export', () => finish(tasks.filter((task) => ticked.has(task))));
}

/** Asks which tasks an export covers. At first it is the newest one. */
export function chooseTasks(recorded: readonly RecordedTask[]): Promise<Choice> {
  return new Promise((resolve) => {
    settle = resolve;
    tasks = recorded;
    tick(tasks.slice(0, 1), false);
    dialog.open(byId('agent-diagnostics-export'));
  });
}

function finish(choice: Choice): void {
  // The answer must come before the close: onClosed settles with null, and a promise keeps only
  // its first result.
  settle(choice);
  dialog.close();
}

function tick(chosen: Iterable<RecordedTask>, keepsPlace = true): void {
  ticked = new Set(chosen);
  list.show(tasks, keepsPlace);
  setText('agent-diagnostics-count', ticked.size > 0 ? `已选 ${ticked.size} 条任务` : '未勾选任务');
  byId('agent-diagnostics-export', HTMLButtonElement)!.disabled = ticked.size === 0;
}

function rowView(task: RecordedTask): TemplateResult {
  const { prompt, ts, isDone } = task;
  // Ticks are compared by object identity, so a row must hold the very object that is in tasks.
  const toggle = () => tick(ticked.has(task) ? [...ticked].filter((other) => other !== task) : [...ticked, task]);
  return html`<label class="list-row">
    <input type="checkbox" .checked=${ticked.has(task)} @change=${toggle} />
    <span class="grow" title=${cutText(prompt, 300, '…')}>${cutText(prompt, SHOWN_LENGTH, '…')}</span>
    <small class="hint">${ts ? timeName(ts) : ''}</small>
    <span class="tag">${isDone ? '完成' : '未完成'}</span>
  </label>`;
}
