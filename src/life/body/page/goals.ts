/*
 * Shows the body goals with the progress towards the target weight, and saves what the user enters
 * for them. The goals lie within the body stats, so both the summary and the form start from
 * `loadBodyStats`, and `store` writes the stats back with only the goals replaced. `readGoals`
 * stands between storage and use on each of these ways. `renderGoalsView` draws the summary, while
 * `bindGoals` starts the form and connects its fields and button.
 */
import { html, render } from 'lit-html';
import { percentOf } from '../../../base/data/shared/numbers';
import { byId, onClick } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import type { BodyGoals } from '../../../shell/store/shared/records';
import { type Edit, plainFields, RecordForm } from '../../../shell/ui/page/record-form';
import { showToast } from '../../../shell/ui/page/toast';
import { calcBMI } from '../shared/body';
import { currentWeight, goalsWarning, readGoals, type WeightProgress, weightProgress } from '../shared/goals';
import { loadBodyStats, saveBodyStats } from './records';

const FIELDS: Readonly<Record<keyof BodyGoals, string>> = {
  startWeight: 'bs-goal-start-weight',
  targetWeight: 'bs-goal-target-weight',
  targetBodyFat: 'bs-goal-target-fat',
  dailyKcal: 'bs-goal-daily-kcal',
};
/**
 * Form, binding and the check for emptiness all go through this list, so a new goal needs only its
 * entry in `FIELDS` and an input of that id.
 */
const GOALS = Object.keys(FIELDS) as (keyof BodyGoals)[];

type Texts = Record<keyof BodyGoals, string>;

const fieldOf = (goal: keyof BodyGoals): HTMLInputElement => byId(FIELDS[goal], HTMLInputElement)!;

const form = new RecordForm<BodyGoals, Texts>({
  id: 'bs-goals',
  keys: ['bodyStats'],
  stays: true,
  // There is one set of goals, so the id isn't looked at.
  find: () => readGoals(loadBodyStats()),
  show: (goals) => Object.fromEntries(GOALS.map((goal) => [goal, String(goals?.[goal] ?? '')])) as Texts,
  ...plainFields(GOALS, fieldOf),
});

export function renderGoalsView(): void {
  const stats = loadBodyStats();
  const goals = readGoals(stats);
  const weight = currentWeight(stats.records);
  const bmi = calcBMI(weight, stats.heightCm);
  // A goal that is null or undefined ends its `&&` there, and lit-html draws nothing for it.
  const figures = html`<p class="bs-goal-figures">
    ${bmi === null ? html`<span class="hint">记录身高和体重后自动计算 BMI</span>` : html`<span>BMI <b>${bmi}</b></span>`}
    ${goals.targetBodyFat && html`<span>目标体脂 <b>${goals.targetBodyFat}%</b></span>`}
    ${goals.dailyKcal && html`<span>每日热量 <b>${Math.round(goals.dailyKcal)} kcal</b></span>`}
  </p>`;
  render(html`${figures}${progressView(weightProgress(goals, weight))}`, byId('bs-goal-summary')!);
}

/**
 * Once the three states without a bar are dealt with, the type leaves only the one that has a
 * share and both weights.
 */
function progressView(progress: WeightProgress) {
  if (progress.state === 'none') return '';
  if (progress.state === 'pointless') return html`<p class="hint">起始体重与目标体重相同，无需进度</p>`;
  if (progress.state === 'incomplete')
    return html`<p class="hint">补齐起始体重、目标体重并记录当前体重后，显示进度条</p>`;
  const { share, current, target } = progress;
  const percent = percentOf(share);
  // 39 is low, 40 to 74 medium, 75 and above high.
  const level = percent < 40 ? 'low' : percent < 75 ? 'medium' : 'high';
  // The absolute difference serves losing and gaining alike: 72.5 → 70 and 67.5 → 70 both leave
  // 2.5 kg.
  const rest = html`距目标还差 <b>${Math.abs(target - current).toFixed(1)} kg</b>（${current} → ${target} kg）`;
  // The current weight is named only if it differs from the target, as when the user has gone past
  // it.
  const done = current === target ? '已达标' : `已达标（当前 ${current} kg）`;
  return html`<div class="bs-goal-progress">
      <div class="progress" role="progressbar" aria-valuenow=${percent}>
        <div class="progress-fill ${level}" style="width: ${(share * 100).toFixed(1)}%"></div>
      </div>
      <b>${percent}%</b>
    </div>
    <p>${share === 1 ? done : rest}</p>`;
}

/**
 * The changes are laid over the stored goals before the check, so a new target weight is judged
 * together with a start weight entered earlier. A warning stops the write; with all fields empty
 * there is no check, and the goals are cleared.
 */
function store({ changes, values }: Edit<BodyGoals, Texts>): boolean {
  const stats = loadBodyStats();
  const goals = readGoals({ goals: { ...readGoals(stats), ...changes } as BodyGoals });
  // Who has emptied all fields wants none of them any more.
  const warning = Object.values(values).some(Boolean) && goalsWarning(goals);
  if (warning) showToast(warning, 'warning');
  else saveBodyStats({ ...stats, goals });
  return !warning;
}

async function save(): Promise<void> {
  // Empty fields mean two things: with nothing changed there is nothing to save, so the user is
  // asked for a value; after a change they are a wish to clear the goals.
  const isEmpty = GOALS.every((goal) => !fieldOf(goal).value.trim());
  if (isEmpty && !form.isChanged) return showToast('请至少填写一个目标值', 'warning');
  await form.save(store, isEmpty ? '目标已清除' : '目标已保存');
}

export function bindGoals(): void {
  // These goals have no dialog that opens with a record's id, so the form begins here, under a
  // fixed one.
  form.begin('goals');
  for (const goal of GOALS) onEnter(fieldOf(goal), () => void save());
  onClick('bs-goals-save-btn', () => void save());
}
