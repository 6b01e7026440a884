/*
 * Runs the small dialog that adds one daily task to a given day. Opening it blanks the five fields
 * and then sets the day in a variable of this module, which the later save reads back. The save
 * button and Enter in the three typed fields go the same way: the text is checked first, then the
 * form passes the values on, and the store step asks about a doubtful end time or adds the task.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { longDay, weekdayName } from '../../../base/data/shared/days';
import { onClick, setText } from '../../../base/dom/page/elements';
import { type Field, focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { say } from '../../../base/dom/page/read-fields';
import { modules } from '../../../shell/modules/page/modules';
import type { Day, RepeatRule, TaskRecord } from '../../../shell/store/shared/records';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';

const FIELDS = ['text', 'start', 'end', 'priority', 'repeat'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const fieldOf = (name: keyof Texts): Field => document.querySelector<Field>(`#task-quick-${name}`)!;

/**
 * Nothing is ever looked up here: `find` has no record to give, so the form starts from the blank
 * values of `show`.
 */
const form = new RecordForm<never, Texts>({
  id: 'task-quick-modal',
  keys: [],
  find: () => undefined,
  first: () => fieldOf('text'),
  show: () => ({ text: '', start: '', end: '', priority: '', repeat: 'none' }),
  ...plainFields(FIELDS, fieldOf),
});
let date: Day;

/** For a task that is due that day, or today. */
export async function openTaskQuickModal(day: Day = localDateStr()): Promise<void> {
  if (!(await form.open(''))) return;
  // Set only once the form has opened, so an opening that was turned down leaves the day of the
  // earlier one in place.
  date = day;
  setText('task-quick-day', `${longDay(day)} ${weekdayName(day)}`);
}

/** "下午3点" to "4点": the end is in the afternoon, too. */
function endsInAfternoon(start: string, end: string): boolean {
  // From 15:00 to 04:00 this gives 16:00, which is after the start, so the user is asked and
  // nothing is stored. From 15:00 to 02:00 it gives 14:00, still too early, and the times are
  // taken as they stand. The comparisons are of text, which works because both have two-digit
  // hours.
  const afternoon = `${Number(end.slice(0, 2)) + 12}${end.slice(2)}`;
  if (!start || !end || end > start || end >= '12:00' || afternoon <= start) return false;
  say(fieldOf('end') as HTMLInputElement, `结束比开始还早，是 ${afternoon} 吗？`);
  return true;
}

function store({ values: { text, start, end, priority, repeat } }: Edit<never, Texts>): boolean {
  if (endsInAfternoon(start, end)) return false;
  // An end without a start is dropped. With both the text gets "（15:00-16:00）", with a start alone
  // "（15:00）".
  const hours = [start, start && end].filter(Boolean).join('-');
  const added = modules.addTask?.(
    hours ? `${text.trim()}（${hours}）` : text.trim(),
    'daily',
    date,
    start || null,
    (priority || null) as TaskRecord['priority'],
    repeat === 'none' ? null : { type: repeat as RepeatRule['type'], interval: 1 },
  );
  if (!added) showToast('创建失败，请重试', 'error');
  return Boolean(added);
}

async function create(): Promise<void> {
  if (focusEmpty(fieldOf('text'))) return showToast('请输入任务内容', 'warning');
  await form.save(store, '任务创建成功');
}

export function initTaskQuickModal(): void {
  onClick('task-quick-save', () => void create());
  for (const name of ['text', 'start', 'end'] as const) onEnter(fieldOf(name), () => void create());
}
