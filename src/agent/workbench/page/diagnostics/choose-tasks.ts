import { html, render, type TemplateResult } from 'lit-html';
import { localDateStr, localTimeStr } from '../../../../base/data/shared/dates';
import { cutText } from '../../../../base/data/shared/text';
import { byId } from '../../../../base/dom/page/elements';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { isOfLastWeek, type RecordedTask } from '../../shared/recorded-tasks';

const SHOWN_LENGTH = 46;

/** null: the user wants no export. */
type Choice = readonly RecordedTask[] | 'all' | null;

let settle: (choice: Choice) => void = () => {};
const dialog = new Dialog('agent-diagnostics-modal', { onClosed: () => settle(null) });

/** Asks which tasks an export covers. At first it is the newest one. */
export function chooseTasks(tasks: readonly RecordedTask[]): Promise<Choice> {
  return new Promise((resolve) => {
    settle = resolve;
    draw(tasks, new Set(tasks.slice(0, 1)));
    dialog.open(byId('agent-diagnostics-export'));
  });
}

function finish(choice: Choice): void {
  settle(choice);
  dialog.close();
}

function draw(tasks: readonly RecordedTask[], ticked: ReadonlySet<RecordedTask>): void {
  const tick = (chosen: Iterable<RecordedTask>) => draw(tasks, new Set(chosen));
  const change = (task: RecordedTask, isOn: boolean) =>
    tick(tasks.filter((other) => (other === task ? isOn : ticked.has(other))));
  const quick = (label: string, act: () => void) =>
    html`<button class="btn btn-sm" type="button" @click=${act}>${label}</button>`;
  const view = html`<div class="agent-diagnostics-scope">
      <span class="hint">导出范围：</span>
      ${quick('最近1条', () => tick(tasks.slice(0, 1)))}
      ${quick('最近7天', () => tick(tasks.filter((task) => isOfLastWeek(task, Date.now()))))}
      ${quick('全部（完整日志）', () => finish('all'))}
    </div>
    <div class="list agent-diagnostics-tasks">${tasks.map((task) => rowView(task, ticked.has(task), change))}</div>
    <div class="modal-actions">
      <span class="hint">${ticked.size > 0 ? `已选 ${ticked.size} 条任务` : '未勾选任务'}</span>
      <button class="btn" type="button" data-close>取消</button>
      <button
        id="agent-diagnostics-export"
        class="btn btn-primary"
        type="button"
        ?disabled=${ticked.size === 0}
        @click=${() => finish(tasks.filter((task) => ticked.has(task)))}
      >
        导出所选
      </button>
    </div>`;
  render(view, byId('agent-diagnostics-body')!);
}

function rowView(
  task: RecordedTask,
  isTicked: boolean,
  change: (task: RecordedTask, isOn: boolean) => void,
): TemplateResult {
  const { prompt, ts, isDone } = task;
  const begun = new Date(ts);
  return html`<label class="list-row">
    <input
      type="checkbox"
      .checked=${isTicked}
      @change=${({ target }: Event) => change(task, (target as HTMLInputElement).checked)}
    />
    <span class="grow" title=${cutText(prompt, 300, '…')}>${cutText(prompt, SHOWN_LENGTH, '…')}</span>
    <small class="hint">${ts ? `${localDateStr(begun)} ${localTimeStr(begun)}` : ''}</small>
    <span class="tag">${isDone ? '完成' : '未完成'}</span>
  </label>`;
}
