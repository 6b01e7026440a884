/*
 * Sets up the study page: the form for new goals, the sort box, the celebration and the redraws. A
 * new goal goes from the form through store to addGoal; the Store then announces the change to
 * studyGoals, and draw brings figures and cards up to date. The page's own code only wires these
 * together, while the list keeps its state in goal-list.
 */
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { focusEmpty } from '../../../base/dom/page/fields';
import { onEnter } from '../../../base/dom/page/keys';
import { publish } from '../../../shell/modules/page/modules';
import { whenRestored } from '../../../shell/recycle/page/trash';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { focusShown } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { GOAL_CATEGORIES } from '../shared/goals';
import { bindGoalEditor } from './goal-editor';
import { refreshGoalList, renderGoalList, renderGoalStats, showGoal, sortBy, unhideGoal } from './goal-list';
import { addGoal, whenGoalIsFinished } from './goals';

export function registerStudyPage(): void {
  publish('showGoal', showGoal);
  registerPage({
    route: 'study',
    start,
    // Deadlines and daily shares count from today.
    enter: renderGoalList,
    search: () => focusShown('goal-sort-select'),
  });
}

function start(): void {
  bindForm();
  bindGoalEditor();
  bindCelebration();
  const sort = byId('goal-sort-select', HTMLSelectElement)!;
  sort.addEventListener('change', () => sortBy(sort.value));
  // Refreshes instead of sorting anew, so that cards don't move under the pointer after a click on
  // "+".
  const draw = (): void => {
    renderGoalStats();
    refreshGoalList();
  };
  Store.on('studyGoals', draw);
  // A goal brought back from the trash would stay unseen if the filter hid its category.
  whenRestored('goal', unhideGoal);
  // Deadlines and daily shares count from today.
  onNewDay(renderGoalList);
  draw();
}

/**
 * Each name is both a key of the form's values and the end of an element id, such as goal-title.
 */
const FIELDS = ['title', 'total', 'unit', 'category', 'deadline'] as const;
type Texts = Record<(typeof FIELDS)[number], string>;

const field = (name: keyof Texts): HTMLInputElement => byId<HTMLInputElement>(`goal-${name}`)!;

/**
 * Serves for adding only, so find has no record to return. show empties the texts but keeps the
 * chosen category, ready for another goal of the same kind.
 */
const form = new RecordForm<never, Texts>({
  id: 'goal-form',
  keys: [],
  find: () => undefined,
  first: () => field('title'),
  show: () => ({ title: '', total: '', unit: '', deadline: '', category: field('category').value }),
  ...plainFields(FIELDS, field),
});

/**
 * The result tells the form whether the goal was accepted. unhideGoal makes sure that it shows
 * under the present filter.
 */
function store({ values: { title, total, unit, category, deadline } }: Edit<never, Texts>): boolean {
  const goal = addGoal(title, total, unit, category, deadline);
  if (goal) unhideGoal(goal);
  else showToast('添加目标失败', 'error');
  return goal !== false;
}

async function add(): Promise<void> {
  if (focusEmpty(field('title'), field('total'), field('unit'))) return showToast('请填写完整的目标信息', 'warning');
  await form.save(store, '目标已添加');
}

function bindForm(): void {
  // The options must be there before form.begin, because show reads the category's value.
  field('category').replaceChildren(...GOAL_CATEGORIES.map((name) => new Option(name)));
  form.begin();
  onClick('add-goal', add);
  for (const name of ['title', 'unit', 'deadline'] as const) onEnter(field(name), () => void add());
}

function bindCelebration(): void {
  const dialog = new Dialog('goal-celebrate-modal');
  // Replaces the empty handler in goals.ts; a goal finished before this page has started opens no
  // dialog.
  whenGoalIsFinished((title) => {
    setText('celebrate-goal-name', title);
    dialog.open();
  });
}
