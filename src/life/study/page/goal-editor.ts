import { changesSince } from '../../../base/data/shared/objects';
import { byId, onClick } from '../../../base/dom/page/elements';
import { focusEmpty, numericFilter } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { keeping } from '../../../shell/store/page/keep';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { refuseFarDay } from '../../../shell/ui/page/far-day';
import { showToast } from '../../../shell/ui/page/toast';
import { GOAL_CATEGORIES } from '../shared/goals';
import { deleteGoal, editGoal, findGoal } from './goals';

let editing = '';
let filledWith: ReturnType<typeof readForm>;

const dialog = new Dialog('goal-edit-modal');
const field = (name: string): HTMLInputElement => byId<HTMLInputElement>(`goal-edit-${name}`)!;

const readForm = () => ({
  title: field('title').value.trim(),
  total: field('total').value.trim(),
  unit: field('unit').value.trim(),
  category: field('category').value,
  deadline: field('deadline').value,
});

export function openGoalEditor(id: string): void {
  const goal = findGoal(id);
  if (!goal) return;
  editing = id;
  field('title').value = goal.title;
  field('total').value = String(goal.total);
  field('unit').value = goal.unit;
  field('category').value = GOAL_CATEGORIES.includes(goal.category) ? goal.category : '其他';
  field('deadline').value = goal.deadline ?? '';
  filledWith = readForm();
  dialog.open(field('title'));
}

async function save(): Promise<void> {
  if (focusEmpty(...['title', 'total', 'unit'].map(field))) return showToast('请填写完整的目标信息', 'warning');
  if (refuseFarDay(field('deadline'))) return;
  const typed = readForm();
  const { title, total, unit, category, deadline } = {
    ...typed,
    ...findGoal(editing),
    ...changesSince(filledWith, typed),
  };
  const { answer, kept } = keeping(() => editGoal(editing, title, total, unit, category, deadline));
  if (!answer) return showToast('编辑目标失败', 'error');
  if (await dialog.closeWhen(kept)) showToast('目标已更新', 'success');
}

async function remove(): Promise<void> {
  const id = editing;
  if (!(await showConfirm('确定要删除这个学习目标吗？删除后可在回收站恢复。', '删除目标'))) return;
  const { answer, kept } = keeping(() => deleteGoal(id));
  if (answer && (await dialog.closeWhen(kept))) showToast('目标已删除', 'success');
}

export function bindGoalEditor(): void {
  field('category').replaceChildren(...GOAL_CATEGORIES.map((category) => new Option(category)));
  numericFilter(field('total'), true);
  for (const name of ['title', 'total', 'unit', 'deadline']) onEnter(field(name), () => void save());
  onClick('goal-edit-save', () => void save());
  onClick('goal-edit-delete', () => void remove());
}
