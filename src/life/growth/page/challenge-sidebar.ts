/*
 * Draws the summary beside the challenge page: the number of seals collected and, below it, each
 * running challenge with today's progress. When none is running, the first challenge is offered
 * instead. Everything is read from the store at each draw, and the buttons lead through the same
 * open and start functions as the cards of the list.
 */
import { html, type TemplateResult } from 'lit-html';
import type { ChallengeInstance } from '../../../shell/store/shared/records';
import { ACHIEVEMENT_DEFS } from '../shared/achievement-definitions';
import { CHALLENGE_DEFS, getChallengeDef, shortName } from '../shared/challenge-definitions';
import { todayOf } from './challenge-days';
import { openInstance, startAndOpen } from './challenge-list';
import { unlockedIds } from './challenge-records';
import { getActiveInstances } from './challenge-store';

/**
 * Goes through the definitions and not the stored unlocks, so an unlock whose achievement is no
 * longer defined is left out and the count can't exceed the total shown beside it.
 */
export function countCollected(): number {
  const unlocked = unlockedIds();
  return ACHIEVEMENT_DEFS.filter(({ id }) => unlocked.has(id)).length;
}

export function sidebarSummary(): TemplateResult {
  const running = getActiveInstances();
  return html`<div class="challenge-collected">
      <span class="stat-value">${countCollected()}<small>/${ACHIEVEMENT_DEFS.length}</small></span>
      <span class="stat-label">已解锁印章</span>
    </div>
    ${running.length > 0 ? running.map(runningChallenge) : offer()}`;
}

function runningChallenge(instance: ChallengeInstance): TemplateResult | '' {
  const definition = getChallengeDef(instance.definitionId);
  // An instance can outlive its definition; it then takes up no room here.
  if (!definition) return '';
  const { day, done } = todayOf(instance, definition);
  const total = definition.items.length;
  // The bar is rounded to whole percent: 3 of 8 items make 37.5 and are drawn as 38%.
  return html`<div class="challenge-running">
    <strong>${definition.name}</strong>
    <small>第 ${day} / ${definition.durationDays} 天&nbsp;· 今日 ${done.size}/${total}</small>
    <div class="progress"><div class="progress-fill" style="width: ${Math.round((done.size / total) * 100)}%"></div></div>
    <button class="btn btn-sm" type="button" @click=${() => openInstance(instance.id)}>去打卡</button>
  </div>`;
}

function offer(): TemplateResult {
  // First in the order of the definitions; undefined when there are none, which leaves just the
  // hint.
  const [first] = Object.values(CHALLENGE_DEFS);
  if (!first) return html`<p class="hint">暂无挑战</p>`;
  return html`<div class="challenge-running">
    <small>暂无进行中的挑战</small>
    <button class="btn btn-sm" type="button" @click=${() => startAndOpen(first.id)}>开始「${shortName(first)}」</button>
  </div>`;
}
