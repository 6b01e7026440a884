/*
 * Turns a chat action about a study goal into a plan: the texts to show for it and an `act` that
 * does the write. Planning looks the goal up, works out the amounts and throws `Unclear` or
 * `Refusal` where that fails; goals are changed through `modules` inside `act` alone. A falsy
 * answer from a module, or a module method that isn't there, becomes a `Refusal` too, so a write
 * that failed doesn't pass for done.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { roundTo } from '../../../../base/data/shared/numbers';
import { isScaled } from '../../../../base/data/shared/quantities';
import { morningOf } from '../../../../life/study/shared/goals';
import { modules } from '../../../../shell/modules/page/modules';
import type { StudyGoal } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { amountOf, dueDayOf, Refusal, textOf, trimmedText, Unclear } from '../../shared/fields';
import { meantBy, oneFound } from '../../shared/matching';
import { type ActionKind, type Plan, spoken, targetsOf } from './kind';

const WHAT = '这个学习目标';
/** Sums are what people get on paper: 1.1 and 2.2 make 3.3. */
const DIGITS = 6;

/**
 * Asks the module afresh on each call, so `act` sees the goals as they stand then. Without
 * `getGoals` the list is empty and lookups find nothing.
 */
const allGoals = (): StudyGoal[] => modules.getGoals?.() ?? [];
const titleOf = ({ title }: StudyGoal): string => title;
const nameOf = ({ title, completed, total, unit }: StudyGoal): string => `${title}（${completed} / ${total} ${unit}）`;

function goalMeant(action: ChatAction): StudyGoal {
  return oneFound(meantBy(action, 'title', allGoals(), titleOf), WHAT, nameOf);
}

/** Models also name a goal by a longer text, such as "读《三体》第一部" for "三体". */
function goalToUpdate(action: ChatAction): StudyGoal {
  const word = trimmedText(action.title);
  // An empty title has to be dropped first, since every text includes "".
  const inside = allGoals().filter(({ title }) => title && word.includes(title));
  // Of goals "三" and "三体", both inside "读《三体》第一部", the longer title wins. With nothing inside this
  // is -Infinity, which is never used because the function returns before that.
  const longest = Math.max(...inside.map(({ title }) => title.length));
  const isNamed = meantBy(action, 'title', allGoals(), titleOf).length > 0;
  if (isNamed || inside.length === 0) return goalMeant(action);
  return oneFound(
    inside.filter(({ title }) => title.length === longest),
    WHAT,
    nameOf,
  );
}

/**
 * Caps at the total: 18 of 20 with a step of 5 gives 20, not 23. There is no lower bound here; the
 * plan refuses a negative result.
 */
const progressAfter = ({ completed, total }: StudyGoal, step: number): number =>
  Math.min(roundTo(completed + step, DIGITS), total);

export const studyKinds = {
  add_goal: {
    label: '新建学习目标',
    fields:
      'title、total（数字）、unit、category（"编程"、"语言"、"运动"、"阅读"、"音乐"、"其他"）、deadline（YYYY-MM-DD，选填，哪天之前完成）',
    plan(action, now) {
      const title = trimmedText(action.title);
      const unit = trimmedText(action.unit) || '次';
      const category = textOf(action.category || '其他');
      // A total that is missing, empty or the number 0 becomes 100 before it is read.
      const total = amountOf(action.total || 100, { unit });
      if (!title) throw new Unclear('没说目标叫什么');
      if (total === null || total <= 0) throw new Unclear('总量看不懂');
      const deadline = dueDayOf(action.deadline, now);
      return {
        line: `${title}（目标 ${total} ${unit}，分类：${category}）`,
        details: deadline ? [`${spoken(deadline, now)}前完成`] : [],
        // If a goal with this id already stands in the list, `act` ends quietly instead of adding
        // it twice.
        act(idOf) {
          const id = idOf('goal_');
          if (allGoals().some((goal) => goal.id === id)) return;
          if (!modules.addGoal?.(title, total, unit, category, deadline, id)) throw new Refusal('目标没有加上');
        },
      };
    },
  },
  update_study: {
    label: '学习进度',
    fields:
      'title（已有目标的标题）、delta（这次增加多少，数字，记多了写负数；用户说的是今天的总数，就减去「今天的学习进度」）、unit',
    follows: true,
    plan(action, at): Plan {
      const goal = goalToUpdate(action);
      const { id, title, completed, total, unit } = goal;
      // A numeric `reaches`, the field that this plan also returns in `settled`, is a target and
      // not a step: 12 with 10 completed gives 2.
      const step =
        typeof action.reaches === 'number' ? action.reaches - completed : amountOf(action.delta, { unit }, action.unit);
      // Stops both null and 0; the message depends on whether `delta` held any text.
      if (!step) throw new Unclear(trimmedText(action.delta) ? '进度看不懂' : '没说进度是多少');
      // Nobody writes 3000 万字 of 20 in a day: it was told in a smaller unit.
      if (step > total && isScaled(unit)) throw new Refusal(`${step}${unit}比整个目标还多，没说清楚是多少`);
      const after = progressAfter(goal, step);
      // A morning value below `completed` means that the day already has progress: from 10 in the
      // morning, 12 now and 15 after, the card shows 5 for today.
      const morning = morningOf(goal, localDateStr(at));
      if (after < 0) throw new Refusal('进度不能小于 0');
      if (after === completed) throw new Refusal('这个目标已经完成了');
      return {
        line: `${title} 进度 ${step < 0 ? '' : '+'}${step}${unit}`,
        details: [
          `${completed} → ${after}，共 ${total} ${unit}`,
          // Whoever tells the day's sum sees that it is added to what stands there.
          morning < completed && `今天一共会是 ${roundTo(after - morning, DIGITS)} ${unit}`,
        ],
        targets: targetsOf([goal], titleOf),
        settled: { reaches: after },
        // Adds the step to what the goal holds by now, not to what was planned: a plan of 10 → 12
        // ends at 13 if the goal has meanwhile reached 11.
        act() {
          const now = allGoals().find((entry) => entry.id === id);
          if (!now || !modules.updateGoalProgress?.(id, progressAfter(now, step))) throw new Refusal('进度没有记上');
        },
      };
    },
  },
  delete_goal: {
    label: '删除学习目标',
    fields: 'title（目标的标题）',
    // Uses `goalMeant` without the fallback of updates, where a title inside a longer text is
    // enough, because a wrong match here would remove a goal.
    plan(action): Plan {
      const goal = goalMeant(action);
      return {
        line: goal.title,
        targets: targetsOf([goal], titleOf),
        act() {
          if (!modules.deleteGoal?.(goal.id)) throw new Refusal('目标没有删掉');
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
