/*
 * Draws the study goals as cards that can be sorted and filtered, and the figures that sum them
 * up. Sort, filter, card order and the opened histories are module variables, so a redraw takes
 * them from there and not from the page. Two ways lead to the drawing: renderGoalList drops the
 * kept order and sorts afresh, while refreshGoalList leaves cards in place as long as no new one
 * has joined. Clicks on a card go to updateGoalProgress. Each card works with the goal it was
 * drawn from, so the list has to be drawn again after a change for the buttons to count from the
 * new amount.
 */
import { html, nothing, render } from 'lit-html';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { clamp, percentOf, roundTo } from '../../../base/data/shared/numbers';
import { byId, setText } from '../../../base/dom/page/elements';
import { LongList } from '../../../base/dom/page/long-list';
import { keeping } from '../../../shell/store/page/keep';
import type { Day, StudyGoal } from '../../../shell/store/shared/records';
import { showPrompt } from '../../../shell/ui/page/dialogs';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { nameInRow } from '../../../shell/ui/page/name-in-row';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../shell/ui/page/toast';
import {
  amountMeant,
  calcStreak,
  categoryOf,
  daysLeft,
  GOAL_CATEGORIES,
  goalQuotaInfo,
  isFinished,
  isHurried,
  percentDone,
  progressDays,
  progressOf,
  sortGoals,
} from '../shared/goals';
import { openGoalEditor } from './goal-editor';
import { findGoal, getGoals, updateGoalProgress } from './goals';

const ALL = '全部';
const DEADLINE_NOTICE_DAYS = 3;

/**
 * A key and a direction, which sortGoals splits at the hyphen; this one puts the newest goal
 * first.
 */
let sort = 'createdAt-desc';
let filter = ALL;
/** The ids of the cards. */
let order: string[] = [];
/** Goals whose history is open. */
const opened = new Set<string>();
/**
 * Made by the first refreshGoalList, since its element must be on the page by then. Until that,
 * showGoal finds nothing to reveal.
 */
let list: LongList<StudyGoal> | undefined;

/**
 * Counts over all goals, whatever the filter. One finished of four gives 25%; without goals the
 * rate is 0%, as 0 / 0 would be NaN.
 */
export function renderGoalStats(): void {
  const goals = getGoals();
  const finished = goals.filter(isFinished).length;
  setText('goal-total-count', String(goals.length));
  setText('goal-completed-count', String(finished));
  setText('goal-inprogress-count', String(goals.length - finished));
  setText('goal-completion-rate', `${goals.length > 0 ? percentOf(finished / goals.length) : 0}%`);
}

export function sortBy(value: string): void {
  sort = value;
  renderGoalList();
}

/** "全部" or "": all. */
function filterGoals(category: string): void {
  filter = category || ALL;
  renderGoalList();
}

export function renderGoalList(): void {
  // With no places kept, refreshGoalList can't put the goals back where they were, so the chosen
  // sort stands.
  order = [];
  refreshGoalList();
}

/** A filter that would hide this goal gives way. */
export function unhideGoal(goal: StudyGoal): void {
  // Compared through categoryOf, as in the list itself: a goal of an unknown category is found
  // under 其他.
  if (filter !== ALL && filter !== categoryOf(goal)) filterGoals(ALL);
}

/** For who looks for it: its place in the list is to be seen. */
export function showGoal(id: string): void {
  const goal = findGoal(id);
  if (!goal) return;
  // Has to come before reveal: it redraws at once if the filter hid the goal, and only then does
  // the list contain it.
  unhideGoal(goal);
  list?.reveal((shown) => shown.id === id);
}

/** Until one is added, the cards stay in their places: sorted anew, the next click on "+" would meet another goal. */
export function refreshGoalList(): void {
  const tags = [ALL, ...GOAL_CATEGORIES].map(
    (category) =>
      html`<button
        class="goal-filter-tag chip ${category === filter ? 'active' : ''}"
        type="button"
        aria-pressed=${category === filter}
        @click=${() => filterGoals(category)}
      >
        ${category}
      </button>`,
  );
  render(tags, byId('goal-filter-tags')!);
  const element = byId('goal-list')!;
  const onDrawn = (): void => element.querySelectorAll<HTMLElement>('.goal-percent').forEach(countPercent);
  // Created once and kept, since later draws only hand it other goals. The id as key ties a card
  // to its goal when goals move or go.
  list ??= new LongList(element, { pageSize: 20, key: ({ id }) => id, draw: goalCard, empty, onDrawn });
  const goals = getGoals().filter((goal) => filter === ALL || categoryOf(goal) === filter);
  const sorted = sortGoals(goals, sort);
  const places = new Map(order.map((id, place) => [id, place]));
  // With the order b, a, c and b deleted, a and c both have places and stay put. A new d has none,
  // so the whole list keeps the fresh sort. Sorting in place is fine here, because sortGoals
  // returned an array of its own.
  if (sorted.every(({ id }) => places.has(id))) sorted.sort((a, b) => places.get(a.id)! - places.get(b.id)!);
  order = sorted.map(({ id }) => id);
  list.show(sorted, true);
}

const empty = html`<div class="empty-state">
  <svg class="icon"><use href="#i-target"></use></svg>暂无学习目标，添加第一个吧！
</div>`;

/** Counts on from the percentage that the card showed before. */
function countPercent(label: HTMLElement): void {
  // A label drawn for the first time has no earlier figure and starts at its own percentage; one
  // that is there already is left alone.
  label.dataset.tickV ??= label.dataset.percent;
  Motion.tickTo(label, Number(label.dataset.percent), { suffix: '%', duration: 0.5 });
}

/**
 * Two decimals are for display only: 1.23456 shows as 1.23, while the stored amount keeps its
 * digits.
 */
const numberText = (value: number): string => String(roundTo(value, 2));

function goalCard(goal: StudyGoal) {
  const today = localDateStr();
  // Left unrounded for the bar and the level, so 29.9 is still low, 30 is medium and 70 is high.
  // The label shows percentDone instead.
  const percent = progressOf(goal) * 100;
  const level = percent < 30 ? 'low' : percent < 70 ? 'medium' : 'high';
  // Clamped because updateGoalProgress refuses negative amounts: from 0.5, a step of −1 gives 0
  // instead of a refusal.
  const step = (by: number): void => void updateGoalProgress(goal.id, clamp(goal.completed + by, 0, goal.total));
  return html`<article class="card goal-card ${isFinished(goal) ? 'goal-card-completed' : ''}" data-id=${goal.id}>
    <header class="goal-head">
      <span class="tag goal-category" data-category=${goal.category}>${goal.category}</span>
      <h2 class="goal-title" title=${goal.title}>${goal.title}</h2>
      ${isFinished(goal) ? nothing : [deadlineTag(goal, today), quota(goal, today, step)]}
    </header>
    <div class="goal-progress">
      <div class="progress"><div class="progress-fill ${level}" style="width: ${percent.toFixed(2)}%"></div></div>
      <b class="goal-percent ${level}" data-percent=${percentDone(goal)}></b>
      <button class="goal-amount" type="button" title="填写进度" @click=${() => askProgress(goal)}>
        ${numberText(goal.completed)}/${numberText(goal.total)} <small>${goal.unit}</small>
      </button>
    </div>
    <footer class="goal-foot">
      ${history(goal)} ${streakTag(goal)}
      <button class="icon-btn btn-sm" type="button" title="编辑" aria-label=${nameInRow('编辑', goal.title)} @click=${() => openGoalEditor(goal.id)}>
        <svg class="icon"><use href="#i-pencil"></use></svg>
      </button>
      <button class="btn btn-sm" type="button" data-quick title="减 1" aria-label=${nameInRow('减 1', goal.title)} @click=${() => step(-1)}>−</button>
      <button class="btn btn-sm" type="button" data-quick title="加 1" aria-label=${nameInRow('加 1', goal.title)} @click=${() => step(1)}>+</button>
    </footer>
    ${opened.has(goal.id) ? historyPanel(goal) : nothing}
  </article>`;
}

/** For steps larger than one. */
async function askProgress(goal: StudyGoal, suggested = numberText(goal.completed)): Promise<void> {
  const { id, title, total, unit } = goal;
  const question = `「${title}」一共 ${numberText(total)} ${unit}，现在完成了多少？`;
  const typed = await showPrompt('填写进度', suggested, '', question);
  // Left as it was, it undoes nothing that was done elsewhere meanwhile.
  if (typed === null || typed === numberText(goal.completed)) return;
  // Looked up again, since the amount may have changed while the prompt was open and "+20" counts
  // from the present one. If the goal was deleted meanwhile, the old copy still serves to read the
  // answer, and the update then returns false.
  const { value, problem = '没能更新，请重试' } = amountMeant(typed, findGoal(id) ?? goal);
  // The check is against undefined because 0 is a valid amount. keeping hands back the result at
  // once as answer, and in kept a promise of whether the saving worked.
  const { answer, kept } = keeping(() => value !== undefined && updateGoalProgress(id, value));
  if (!answer) showToast(problem, 'warning');
  // Asks again after an unreadable answer as well as after a failed save, with the typed text
  // filled in so that it isn't lost.
  if (!answer || !(await kept)) void askProgress(goal, typed);
}

function deadlineTag(goal: StudyGoal, today: Day) {
  const left = daysLeft(goal, today);
  // Three days ahead still shows a tag, four don't. The deadline day itself is 0 and not overdue;
  // that begins at −1.
  if (left === null || left > DEADLINE_NOTICE_DAYS) return nothing;
  return html`<span class="tag ${left < 0 ? 'danger' : 'warning'}">${left < 0 ? '已逾期' : `${left}天后截止`}</span>`;
}

function quota(goal: StudyGoal, today: Day, step: (by: number) => void) {
  const info = goalQuotaInfo(goal, today);
  // Asked before the mode, because a hurried goal is one kind of "degrade". A "degrade" without
  // hurry falls through to nothing below.
  if (isHurried(info)) return html`<span class="hint">时间紧了，能做多少做多少</span>`;
  if (info.mode === 'slow') return html`<span class="hint">大约 ${info.days} 天 1 ${goal.unit}</span>`;
  if (info.mode !== 'pill') return nothing;
  const take = async () => {
    // The sound waits for the saving, so a click whose progress wasn't kept stays silent.
    if (await keeping(() => step(info.quota)).kept) Sfx.tick();
  };
  return html`<button class="chip goal-quota" type="button" title="点一下，把今天的份加上" @click=${take}>
    今日建议 ${info.quota} ${goal.unit}
  </button>`;
}

function streakTag(goal: StudyGoal) {
  // A running streak goes before the record, and a best of a single day isn't shown.
  const { current, best } = calcStreak(goal.progressLog ?? [], new Date());
  if (current > 0) return html`<span class="tag gold">🔥 连续 ${current} 天</span>`;
  return best > 1 ? html`<span class="tag">最高连续 ${best} 天</span>` : nothing;
}

function history(goal: StudyGoal) {
  const isOpen = opened.has(goal.id);
  const entries = goal.progressLog?.length ?? 0;
  const count = entries > 0 ? ` (${entries})` : '';
  const closedText = entries > 0 ? `▼ 进度历史${count}` : '▸ 暂无进度记录';
  const toggle = (): void => {
    // delete tells whether the id was in the set, so this one line closes an open history and
    // opens a closed one.
    if (!opened.delete(goal.id)) opened.add(goal.id);
    refreshGoalList();
  };
  return html`<button class="goal-history-toggle" type="button" aria-expanded=${isOpen} @click=${toggle}>
    ${isOpen ? `▲ 进度历史${count}` : closedText}
  </button>`;
}

function historyPanel(goal: StudyGoal) {
  // Several changes on one day are summed up: from 5 to 3 and back to 5 comes to 0 and reads 没变.
  // The sign is written separately, hence the absolute value.
  const days = progressDays(goal.progressLog ?? []).map(({ day, change }) => {
    const amount = `${change < 0 ? '−' : '+'}${numberText(Math.abs(change))} ${goal.unit}`;
    return html`<li class=${change < 0 ? 'down' : 'up'}>${dayName(day)}<b>${change === 0 ? '没变' : amount}</b></li>`;
  });
  return days.length > 0
    ? html`<ol class="goal-history">${days}</ol>`
    : html`<p class="goal-history hint">开始记录进度后，每次变更都会显示在这里</p>`;
}
