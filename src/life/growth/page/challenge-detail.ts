/*
 * Draws the page of a single challenge run as a lit-html template: its figures, today's check-in,
 * the grid of days and the seals. `challengeDetail` reads today's state and the stats once and
 * hands them on to the cards, which fetch what else they need from the store. Ticks and resets go
 * to the challenge store and change nothing on the page directly. The page shows them when it is
 * drawn again from the stored data.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { eveningDay } from '../../../base/data/shared/dates';
import { dayText, weekDay } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import type { ChallengeInstance } from '../../../shell/store/shared/records';
import { showAlert, showConfirm } from '../../../shell/ui/page/dialogs';
import { Router } from '../../../shell/ui/page/router';
import { achievementsOfChallenge, conditionOf, isHighTier } from '../shared/achievement-definitions';
import type { ChallengeDefinition } from '../shared/challenge-definitions';
import { hasEnded } from '../shared/challenge-progress';
import { DAY_STATES, dayStates, type Today, todayOf } from './challenge-days';
import { countUnlockedForChallenge } from './challenge-list';
import { unlockedIds } from './challenge-records';
import { computeInstanceStats, isRunning, recordItemEvent, resetInstance } from './challenge-store';
import { renderSeal } from './seal';

/**
 * The promise about seals holds because `resetInstance` writes check-ins, day snapshots and the
 * instance, and leaves `userAchievements` alone.
 */
const RESET_QUESTION =
  '重置后，当前挑战的全部打卡记录与连续天数将清零，开始日期重置为今天。已解锁的印章仍保留，需要重新累积才能解锁新印章。确定重置吗？';

/**
 * Both parts must exist: `renderDetail` goes back to the list when either is gone, so the sections
 * below don't check for null.
 */
interface Shown {
  instance: ChallengeInstance;
  definition: ChallengeDefinition;
}

export function challengeDetail(shown: Shown): TemplateResult {
  const { instance, definition } = shown;
  const today = todayOf(instance, definition);
  const { totalDays, maxStreak } = computeInstanceStats(instance.id);
  // False as soon as the days are over, even while the status still says 'active'. The check-in
  // card and today's figure are then left out.
  const isActive = isRunning(instance);
  const { durationDays } = definition;
  const dayLine = html`第 <b>${today.day}</b> 天 / 共 ${durationDays} 天`;
  const endLine = html`已结束 · ${durationDays} 天里完成了 <b>${totalDays}</b> 天`;
  // The reset button asks for the status and not for `isActive`: a challenge whose days have run
  // out can still be begun anew, while `resetInstance` would refuse a completed one.
  return html`<div class="challenge-bar">
      <button class="btn btn-quiet" type="button" @click=${() => Router.navigateTo('challenge')}>← 返回挑战列表</button>
      ${instance.status === 'active' ? html`<button class="btn" type="button" @click=${() => void reset(shown)}>重置挑战</button>` : ''}
    </div>
    <header class="challenge-title">
      <h1>${definition.name}</h1>
      <p class="page-note">
        ${hasEnded(instance, definition, eveningDay()) ? endLine : dayLine} · 始于 ${dayText(instance.startDate)}
      </p>
    </header>
    <div class="card challenge-figures">
      ${figure(totalDays, '天', '累 计 完 成')}${figure(maxStreak, '天', '最 长 连 续')}
      ${isActive ? figure(today.done.size, `/${definition.items.length}`, '今 日 完 成') : ''}
    </div>
    <div class="challenge-columns">
      ${isActive ? checkIn(shown, today) : ''}${progressMatrix(shown, totalDays)}${milestones(definition)}
    </div>`;
}

/**
 * `unit` stands small behind the value, so 3 done items out of 5 with the unit '/5' read as 3/5.
 */
const figure = (value: number, unit: string, label: string): TemplateResult =>
  html`<div class="stat"><span class="stat-value">${value}<small>${unit}</small></span><span class="stat-label">${label}</span></div>`;

function section(title: string, note: string, content: unknown): TemplateResult {
  return html`<section class="card">
    <div class="card-head">
      <h2 class="card-title">${title}</h2>
      <span class="page-note">${note}</span>
    </div>
    ${content}
  </section>`;
}

/**
 * Works on the current evening day alone: `done` was read for it, and `recordItemEvent` takes the
 * same day when it is given no date.
 */
function checkIn(shown: Shown, { done }: Today): TemplateResult {
  const { items } = shown.definition;
  const rows = items.map(({ id, name }) => {
    const isDone = done.has(id);
    // A click has already flipped the box by the time of the redraw. `live` compares with the box
    // itself and not with the value drawn last, so the box ends up as the store says even if the
    // tick was not kept. The action follows from the drawn state: a done item sends 'uncomplete'.
    return html`<label class="list-row checkin-item ${isDone ? 'done' : ''}">
      <input
        class="js-checkin-item"
        type="checkbox"
        .checked=${live(isDone)}
        @change=${() => record(shown, [id], isDone ? 'uncomplete' : 'complete')}
      />
      <span class="grow">${name}</span>${isDone ? renderSeal('check', { size: 26 }) : ''}
    </label>`;
  });
  // Ids still open, in the order of the definition. With 5 items and 2 done it holds 3, and when
  // it is empty the button for all is left out.
  const left = items.filter(({ id }) => !done.has(id)).map(({ id }) => id);
  const completeAll = ({ currentTarget }: Event): void => {
    // The button goes with the last open item, and would take the keyboard along.
    (currentTarget as HTMLElement).closest('section')?.querySelector<HTMLElement>('.js-checkin-item')?.focus();
    // Comes after the focus has moved, because the redraw that follows can take the button out of
    // the page.
    record(shown, left, 'complete');
  };
  const all = html`<button class="btn btn-sm" type="button" @click=${completeAll}>全部完成</button>`;
  const note = `${weekDay(eveningDay())} · ${done.size} / ${items.length}`;
  return section('今日打卡', note, html`<div class="list">${rows}</div>${left.length > 0 ? all : ''}`);
}

/**
 * Each item gets its own event, so that it can be taken back by itself later. Every call reads the
 * log again and adds to what the one before it left.
 */
function record({ instance }: Shown, itemIds: string[], action: 'complete' | 'uncomplete'): void {
  for (const id of itemIds) recordItemEvent(instance.id, id, action);
}

function progressMatrix({ instance, definition }: Shown, totalDays: number): TemplateResult {
  const { durationDays } = definition;
  // `place` counts from 0 and the label from 1. On day 3 the first two cells are 'done' or empty,
  // the third is 'today' and the rest are empty. Today's cell stays 'today' even with all items
  // done, so the total in the card's note can be one higher than the number of cells marked done.
  const cells = dayStates(instance, durationDays).map(
    (state, place) =>
      html`<li class="challenge-day ${state}" aria-label="第 ${place + 1} 天，${DAY_STATES[state]}">${place + 1}</li>`,
  );
  const legend = html`<p class="challenge-legend">
    <i class="challenge-day done"></i>已完成<i class="challenge-day today"></i>今天<i class="challenge-day"></i>待打卡
  </p>`;
  const matrix = html`<ol class="challenge-matrix">${cells}</ol>${legend}`;
  return section(`${durationDays} 天进度`, `${totalDays} / ${durationDays}`, matrix);
}

/**
 * Asks for the definition and not the instance, since a seal belongs to the challenge: one
 * unlocked in an earlier run is lit here too.
 */
function milestones({ id: challengeId }: ChallengeDefinition): TemplateResult {
  const unlocked = unlockedIds();
  const achievements = achievementsOfChallenge(challengeId);
  const seals = achievements.map((achievement) => {
    const isUnlocked = unlocked.has(achievement.id);
    const condition = conditionOf(achievement);
    // Gold needs both a high tier and the unlock; a high seal that is still locked is drawn like
    // other locked ones.
    const look = { size: 56, locked: !isUnlocked, gold: isUnlocked && isHighTier(achievement) } as const;
    return html`<li class=${isUnlocked ? 'unlocked' : ''} title=${condition}>
      ${renderSeal(achievement.glyph, look)}<span>${condition}</span>
    </li>`;
  });
  const note = `已点亮 ${countUnlockedForChallenge(challengeId)} / ${achievements.length}`;
  return section('成就里程碑', note, html`<ul class="challenge-milestones">${seals}</ul>`);
}

/**
 * The instance may have changed while the question was open, and an ended one is refused when
 * three others are running. `resetInstance` throws in both cases, and its message is shown to the
 * user.
 */
async function reset({ instance }: Shown): Promise<void> {
  if (!(await showConfirm(RESET_QUESTION, '重置挑战'))) return;
  try {
    resetInstance(instance.id);
  } catch (error) {
    void showAlert(errorMessage(error), '挑战');
  }
}
