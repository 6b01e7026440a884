import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { clearedWhen, focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { holdsUnread } from '../../../base/dom/page/read-fields';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { focusLater } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { showToast } from '../../../shell/ui/page/toast';
import { GOAL_CATEGORIES } from '../shared/goals';
import { bindGoalEditor } from './goal-editor';
import { refreshGoalList, renderGoalList, renderGoalStats, sortBy } from './goal-list';
import { addGoal, whenGoalIsFinished } from './goals';

export function registerStudyPage(): void {
  registerPage({
    route: 'study',
    start,
    // Deadlines and daily shares count from today.
    enter: renderGoalList,
    search: () => focusLater(() => byId('goal-sort-select'), 0),
  });
}

function start(): void {
  bindForm();
  bindGoalEditor();
  bindCelebration();
  const sort = byId('goal-sort-select', HTMLSelectElement)!;
  sort.addEventListener('change', () => sortBy(sort.value));
  const draw = (): void => {
    renderGoalStats();
    refreshGoalList();
  };
  Store.on('studyGoals', draw);
  // Deadlines and daily shares count from today.
  onNewDay(renderGoalList);
  draw();
}

function bindForm(): void {
  const [title, total, unit, deadline] = ['title', 'total', 'unit', 'deadline'].map(
    (name) => byId(`goal-${name}`, HTMLInputElement)!,
  ) as [HTMLInputElement, HTMLInputElement, HTMLInputElement, HTMLInputElement];
  const category = byId('goal-category', HTMLSelectElement)!;

  const add = async (): Promise<void> => {
    if (focusEmpty(title, total, unit)) return showToast('请填写完整的目标信息', 'warning');
    if (holdsUnread(total, deadline)) return;
    const texts = [title, total, unit].map((field) => field.value.trim()) as [string, string, string];
    const { answer, kept } = keeping(() => addGoal(...texts, category.value, deadline.value));
    if (!answer) return showToast('添加目标失败', 'error');
    title.focus();
    if (await clearedWhen(kept, [title, total, unit, deadline])) showToast('目标已添加', 'success');
  };
  category.replaceChildren(...GOAL_CATEGORIES.map((name) => new Option(name)));
  onClick('add-goal', add);
  for (const field of [title, unit, deadline]) onEnter(field, () => void add());
}

function bindCelebration(): void {
  const dialog = new Dialog('goal-celebrate-modal');
  whenGoalIsFinished((title) => {
    setText('celebrate-goal-name', title);
    dialog.open();
  });
}
