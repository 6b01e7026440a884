/*
 * Runs the dialog in which a study goal is edited or deleted. `form` knows which goal is open and
 * fills the fields from it; `save` and `remove` act on that goal. A save first needs title, total
 * and unit, then the user's word if the new total is below what is done, and only then reaches
 * `editGoal`.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { numberOf } from '../../../base/dom/page/read-fields';
import { tellDeleted } from '../../../shell/recycle/page/restore-latest';
import { keeping } from '../../../shell/store/page/keep';
import type { StudyGoal } from '../../../shell/store/shared/records';
import { showConfirm, showQuestion } from '../../../shell/ui/page/dialogs';
import { plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { categoryOf, GOAL_CATEGORIES, recounted } from '../shared/goals';
import { deleteGoal, editGoal, findGoal } from './goals';

const FIELDS = ['title', 'total', 'unit', 'category', 'deadline'] as const;
type GoalField = (typeof FIELDS)[number];

const field = (name: GoalField): HTMLInputElement => byId<HTMLInputElement>(`goal-edit-${name}`)!;

const form = new RecordForm<StudyGoal, Record<GoalField, string>>({
  id: 'goal-edit-modal',
  keys: ['studyGoals'],
  type: 'goal',
  first: () => field('title'),
  find: findGoal,
  texts: { title: 'line' },
  // Fields hold text, so the total becomes a string and a missing deadline an empty one.
  show: (goal) => ({
    title: goal!.title,
    total: String(goal!.total),
    unit: goal!.unit,
    category: categoryOf(goal!),
    deadline: goal!.deadline ?? '',
  }),
  ...plainFields(FIELDS, field),
});

export const openGoalEditor = (id: string): Promise<boolean> => form.open(id);

/** More done than there is to do may be a slip in the new total. */
async function isMeant(): Promise<boolean> {
  const goal = findGoal(form.id);
  const total = numberOf(field('total'));
  const unit = field('unit').value.trim();
  // Counted with the new unit and total, not the stored ones. If this gives 30, a total of 20 asks
  // the user and one of 30 does not. Without a goal or a usable total no question comes up.
  const done = goal && total ? recounted(goal, { unit, total }).completed : 0;
  if (!total || done <= total) return true;
  return showQuestion(
    `已经完成了 ${done} ${unit}，新的总量只有 ${total} ${unit}。就算全部完成了吗？`,
    '总量比完成的少',
  );
}

async function save(): Promise<void> {
  if (focusEmpty(...(['title', 'total', 'unit'] as const).map(field)))
    return showToast('请填写完整的目标信息', 'warning');
  if (!(await isMeant())) return;
  await form.save(({ id, record, changes }) => {
    // What `changes` holds wins over the record; other fields keep their stored value.
    const { title, total, unit, category, deadline } = { ...record!, ...changes };
    const saved = editGoal(id, title, total, unit, category, deadline);
    if (!saved) showToast('编辑目标失败', 'error');
    return saved;
  }, '目标已更新');
}

async function remove(): Promise<void> {
  // Taken before the question, so that the answer applies to the goal that was open when it was
  // asked.
  const { id } = form;
  if (!(await showConfirm('确定要删除这个学习目标吗？删除后可在回收站恢复。', '删除目标'))) return;
  const { answer, kept } = keeping(() => deleteGoal(id));
  // The message waits until the form has closed on a deletion that was kept.
  if (answer && (await form.closeWhenDeleted(kept))) tellDeleted('目标已删除');
}

export function bindGoalEditor(): void {
  // The options must be there before a goal is shown, as a select cannot take a value that it has
  // no option for.
  field('category').replaceChildren(...GOAL_CATEGORIES.map((category) => new Option(category)));
  for (const name of ['title', 'total', 'unit', 'deadline'] as const) onEnter(field(name), () => void save());
  onClick('goal-edit-save', () => void save());
  onClick('goal-edit-delete', () => void remove());
}
