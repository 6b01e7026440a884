import { localDateStr } from '../../../base/data/shared/dates';
import { onClick, setText } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import { longDay, weekdayName } from '../shared/days';

type Field = HTMLInputElement | HTMLSelectElement;
const fieldOf = (name: string): Field => document.querySelector<Field>(`#task-quick-${name}`)!;

const dialog = new Dialog('task-quick-modal');
let date: Day;

/** For a task that is due that day, or today. */
export function openTaskQuickModal(day: Day = localDateStr()): void {
  date = day;
  setText('task-quick-day', `${longDay(day)} ${weekdayName(day)}`);
  for (const name of ['text', 'start', 'end', 'priority']) fieldOf(name).value = '';
  fieldOf('repeat').value = 'none';
  dialog.open(fieldOf('text'));
}

async function create(): Promise<void> {
  if (dialog.isLeaving || !modules.addTask) return;
  if (focusEmpty(fieldOf('text'))) return showToast('请输入任务内容', 'warning');
  if (holdsUnread(dialog.element)) return;
  const [text, start, end, priority, repeat] = ['text', 'start', 'end', 'priority', 'repeat'].map((name) =>
    fieldOf(name).value.trim(),
  ) as [string, string, string, string, string];
  const hours = [start, start && end].filter(Boolean).join('-');
  const rule = repeat === 'none' ? null : { type: repeat as RepeatRule['type'], interval: 1 };
  const { answer, kept } = keeping(() =>
    modules.addTask?.(
      hours ? `${text}（${hours}）` : text,
      'daily',
      date,
      start || null,
      (priority || null) as TaskRecord['priority'],
      rule,
    ),
  );
  if (!answer) return showToast('创建失败，请重试', 'error');
  if (await dialog.closeWhen(kept)) showToast('任务创建成功');
}

export function initTaskQuickModal(): void {
  onClick('task-quick-save', () => void create());
  for (const name of ['text', 'start', 'end']) onEnter(fieldOf(name), () => void create());
}
