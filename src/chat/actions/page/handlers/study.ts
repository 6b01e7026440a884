/*
 * Adds, advances and deletes study goals for the chat, and works out what the card says about it
 * beforehand. The goals belong to the functions on modules: they are read through getGoals and
 * changed by addGoal, updateGoalProgress and deleteGoal, whose falsy answer, or absence, becomes a
 * Refusal. Handlers and forecasts share the finders and progressAfter.
 */
import { readNumber } from '../../../../base/data/shared/numbers';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import type { StudyGoal } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { keywordOf, Refusal, textOf } from '../../shared/fields';
import { found } from '../../shared/matching';
import { affected, type ForecastsOf, type HandlersOf } from './handler';

const WHAT = '这个学习目标';
const DEFAULT_TOTAL = 100;
const DEFAULT_UNIT = '次';

const allGoals = (): StudyGoal[] => modules.getGoals?.() ?? [];

/** Models also name a goal by a longer text, such as "读《三体》第一部" for "三体". */
function goalToUpdate(action: ChatAction): StudyGoal {
  // The match works in both directions, and the first goal in list order wins. The check for an
  // empty title is needed because every keyword includes the empty string, so such a goal would
  // match anything.
  const keyword = keywordOf(action, 'title');
  return found(
    allGoals().filter(({ title }) => title && (title.includes(keyword) || keyword.includes(title))),
    WHAT,
  )[0]!;
}

function progressAfter(goal: StudyGoal, { delta }: ChatAction): number {
  const step = readNumber(delta);
  // Compared with null so that a step of 0 still counts as a number.
  if (step === null) throw new Refusal('没说进度是多少');
  // Capped at the total: 95 of 100 with a step of 10 gives 100, not 105. There is no lower limit
  // here: 3 with a step of -5 gives -2, and update_study refuses if updateGoalProgress turns that
  // down.
  return Math.min(goal.completed + step, goal.total);
}

function goalToDelete(action: ChatAction): StudyGoal {
  const goals = allGoals();
  // A given id decides alone; when it fits no goal, the title isn't tried.
  if (action.id)
    return found(
      goals.filter(({ id }) => id === action.id),
      WHAT,
    )[0]!;
  const keyword = keywordOf(action, 'title');
  // The exact title goes first. With the goals "读书笔记" and "读书" in that order, the keyword "读书"
  // would otherwise delete the first.
  return (
    goals.find(({ title }) => title === keyword) ??
    found(
      goals.filter(({ title }) => title.includes(keyword)),
      WHAT,
    )[0]!
  );
}

export const studyHandlers: HandlersOf<'add_goal' | 'update_study' | 'delete_goal'> = {
  add_goal({ title, total, unit, category }) {
    if (
      !modules.addGoal?.(
        textOf(title),
        textOf(total || DEFAULT_TOTAL),
        textOf(unit || DEFAULT_UNIT),
        textOf(category || '其他'),
      )
    )
      throw new Refusal('目标的名字或总量不对');
    followUp(() => modules.renderGoalList?.());
    followUp(() => modules.renderGoalStats?.());
  },
  update_study(action) {
    const goal = goalToUpdate(action);
    if (!modules.updateGoalProgress?.(goal.id, progressAfter(goal, action))) throw new Refusal('进度不能小于 0');
  },
  delete_goal(action) {
    if (!modules.deleteGoal?.(goalToDelete(action).id)) throw new Refusal('目标没有删掉');
  },
};

export const studyForecasts: ForecastsOf<keyof typeof studyHandlers> = {
  // The same defaults as in the handler, so the card shows the total and unit that will be
  // written. A total of 0 or an empty one becomes 100 in both.
  add_goal: ({ total, unit }) => ({ fields: { total: total || DEFAULT_TOTAL, unit: unit || DEFAULT_UNIT } }),
  update_study(action) {
    const goal = goalToUpdate(action);
    const { title, completed, total, unit } = goal;
    return { fields: { title }, lines: [`${completed} → ${progressAfter(goal, action)}，共 ${total} ${unit}`] };
  },
  delete_goal: (action) => affected('title', [goalToDelete(action).title]),
};
