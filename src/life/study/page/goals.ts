/*
 * Reads the stored goals and carries out each change to them. A change starts from a fresh read,
 * builds a new goal and hands the whole list to keep; input that can't be used gives false and
 * saves nothing. Progress passes from updateGoalProgress through changeGoal to keep, with
 * reportProgress as the step to follow, which feeds LifeSim and the celebration. Functions return
 * before the saving is done, so whoever needs its outcome wraps the call in keeping.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { timedId } from '../../../base/data/shared/ids';
import { clamp, roundTo } from '../../../base/data/shared/numbers';
import { readNumber, readQuantity } from '../../../base/data/shared/quantities';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, StudyGoal } from '../../../shell/store/shared/records';
import { loggedProgress, recounted, withNumbers } from '../shared/goals';

type NumberLike = number | string;

export function getGoals(): StudyGoal[] {
  // A goal that has its numbers comes back as the same object, not a copy, so callers build a new
  // one instead of changing it.
  return (Store.load('studyGoals') ?? []).map(withNumbers);
}

export function findGoal(id: string): StudyGoal | undefined {
  return getGoals().find((goal) => goal.id === id);
}

/** What the user fills in, cleaned; null when it can't be a goal. */
function goalFields(title: string, total: NumberLike, unit: string, category: string, deadline?: Day | null) {
  const name = String(title ?? '').trim();
  const unitName = String(unit ?? '').trim();
  const { value: amount } = readQuantity(total, { unit: unitName });
  // A total of 0 is refused here along with an unreadable one.
  if (!name || !unitName || !amount) return null;
  return { title: name, total: amount, unit: unitName, category: category || '其他', deadline: deadline || null };
}

/** False: refused. */
export function addGoal(
  title: string,
  total: NumberLike,
  unit: string,
  category: string,
  deadline?: Day | null,
  ownId?: string,
): StudyGoal | false {
  const fields = goalFields(title, total, unit, category, deadline);
  if (!fields) return false;
  const goals = getGoals();
  const now = Date.now();
  // Only a made id is compared with those in use; whoever passes ownId has to see that it is
  // unique.
  const id = ownId ?? timedId('goal_', now, (taken) => goals.some((goal) => goal.id === taken));
  const goal: StudyGoal = {
    id,
    ...fields,
    completed: 0,
    dailyTarget: 0,
    weeklyTarget: 0,
    createdAt: now,
    updatedAt: now,
    progressLog: [],
  };
  const saved = attempt('添加学习目标', () => {
    void keep({ studyGoals: [...goals, goal] });
    return goal;
  });
  return saved ?? false;
}

/** Saves a changed copy. */
function changeGoal(step: string, old: StudyGoal, changes: Partial<StudyGoal>, then?: () => void): StudyGoal | false {
  // updatedAt comes last, so nothing in changes can override it.
  const goal = { ...old, ...changes, updatedAt: Date.now() };
  const saved = attempt(step, () => {
    // Matched by id and not by object, since editGoal may pass a recounted copy as old.
    void keep({ studyGoals: getGoals().map((entry) => (entry.id === old.id ? goal : entry)) }, then);
    return goal;
  });
  return saved ?? false;
}

/** `completed` is the whole amount done so far, not a step. */
export function updateGoalProgress(id: string, completed: NumberLike): StudyGoal | false {
  const old = findGoal(id);
  const wanted = readNumber(completed);
  if (!old || wanted === null || wanted < 0) return false;
  const from = old.completed;
  // Steps such as 5.1 and 3.3 add up to what they do on paper.
  const to = Math.min(roundTo(wanted, 10), old.total);
  const log = old.progressLog ?? [];
  // An unchanged amount adds no entry. A real change also forgets reached, the amount from before
  // a smaller total, which no longer describes what was done.
  const changes =
    to === from ? {} : { progressLog: loggedProgress(log, { from, to, at: Date.now() }), reached: undefined };
  return changeGoal('更新目标进度', old, { completed: to, ...changes }, () => reportProgress(old, to));
}

function reportProgress({ id, title, category, completed: from, total }: StudyGoal, to: number): void {
  if (to <= from) return;
  const action = category === '运动' ? 'exercise' : 'study-progress';
  followUp(() => modules.LifeSim?.addEvent(action, id, { title, from, to }));
  // Only the crossing counts: from 8 to 10 of 10 celebrates, while a goal that was already full
  // doesn't do so again.
  if (to >= total && from < total) onFinished(title);
}

/**
 * Does nothing until a handler is set; there is one at a time, and a new one replaces it.
 */
let onFinished: (title: string) => void = () => {};

/** Called with the title of a goal whose progress has just reached its total. */
export function whenGoalIsFinished(celebrate: (title: string) => void): void {
  onFinished = celebrate;
}

export function updateGoalSubtargets(id: string, daily: NumberLike, weekly: NumberLike): StudyGoal | false {
  const old = findGoal(id);
  // Unreadable input becomes 0, and the upper bound keeps Infinity out.
  const target = (value: NumberLike): number => clamp(readNumber(value) ?? 0, 0, Number.MAX_VALUE);
  return old ? changeGoal('更新子目标', old, { dailyTarget: target(daily), weeklyTarget: target(weekly) }) : false;
}

/**
 * Logs no progress, and finishing a goal by a smaller total isn't celebrated. What was reached beyond that
 * total counts again when it is put right.
 */
export function editGoal(
  id: string,
  title: string,
  total: NumberLike,
  unit: string,
  category: string,
  deadline?: Day | null,
): StudyGoal | false {
  const stored = findGoal(id);
  const fields = goalFields(title, total, unit, category, deadline);
  if (!stored || !fields) return false;
  const old = recounted(stored, fields);
  // Take 120 of 300 cut to a total of 30: completed is 30, reached 120. A total of 40 then gives
  // 40 and still remembers 120; 300 gives 120 and forgets it. reached counts only while the goal
  // is full, and it must be read after recounted, so that it is in the new unit.
  const reached = Math.max(old.completed, (old.completed >= old.total && old.reached) || 0);
  return changeGoal('编辑目标', old, {
    ...fields,
    completed: Math.min(reached, fields.total),
    reached: reached > fields.total ? reached : undefined,
  });
}

/** Into the recycle bin. */
export function deleteGoal(id: string): boolean {
  const removed = findGoal(id);
  if (!removed) return false;
  const rest = getGoals().filter((goal) => goal.id !== id);
  void discard([{ type: 'goal', item: removed, label: removed.title }], { studyGoals: rest });
  return true;
}
