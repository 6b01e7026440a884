/*
 * Draws the list of challenges as cards and offers the two ways in, starting a challenge and
 * opening a run. `challengeList` chooses which runs of each definition to show, `cardParts` turns
 * the state of a run into texts and a button, and `challengeCard` sets these into a common frame.
 * The detail page and the sidebar share the helpers for opening, starting and counting seals.
 */
import { html, type TemplateResult } from 'lit-html';
import { eveningDay, localDateStr } from '../../../base/data/shared/dates';
import { dayText } from '../../../base/data/shared/day-names';
import { errorMessage } from '../../../base/data/shared/objects';
import type { ChallengeInstance } from '../../../shell/store/shared/records';
import { showAlert } from '../../../shell/ui/page/dialogs';
import { Router } from '../../../shell/ui/page/router';
import { achievementsOfChallenge } from '../shared/achievement-definitions';
import { CHALLENGE_DEFS, type ChallengeDefinition } from '../shared/challenge-definitions';
import { getDayIndex } from '../shared/challenge-progress';
import { dayStates } from './challenge-days';
import { getInstances, unlockedIds } from './challenge-records';
import { computeInstanceStats, isRunning, startChallenge } from './challenge-store';
import { renderSeal } from './seal';

/** Days that a card's chain shows. */
const CHAIN_DAYS = 21;

/**
 * The instance has to be made first, since the route needs its id. When `startChallenge` refuses,
 * for instance because three are already running, the page stays where it is and the message is
 * shown.
 */
export function startAndOpen(definitionId: string): void {
  try {
    openInstance(startChallenge(definitionId).id);
  } catch (error) {
    void showAlert(errorMessage(error), '挑战');
  }
}

/**
 * With an id the 'challenge' route shows that run, without one the list.
 */
export const openInstance = (id: string): void => Router.navigateTo('challenge', id);

/**
 * Counts by definition across all runs, so a restart doesn't lower the number.
 */
export function countUnlockedForChallenge(definitionId: string): number {
  const unlocked = unlockedIds();
  return achievementsOfChallenge(definitionId).filter(({ id }) => unlocked.has(id)).length;
}

export function challengeList(): TemplateResult {
  const instances = getInstances();
  const cards = Object.values(CHALLENGE_DEFS).flatMap((definition, place) => {
    // `filter` gives a new array, so `reverse` leaves the stored order alone. The run added last
    // comes first; `last` is undefined for a challenge that was never begun, and that still yields
    // a card, the one that offers the start.
    const [last, ...earlier] = instances.filter(({ definitionId }) => definitionId === definition.id).reverse();
    // Older runs get a card only while their status is 'active'. From A active, B completed, C
    // active come the cards C and A; from A active, B completed come B and A.
    const shown = [last, ...earlier.filter(({ status }) => status === 'active')];
    // The number follows the place of the definition, so all cards of the third challenge carry
    // No.003.
    return shown.map((instance) => challengeCard(definition, instance, `No.${String(place + 1).padStart(3, '0')}`));
  });
  return html`<header class="page-head">
      <h1>我的挑战</h1>
      <p class="page-note">在坚持中收集你的印章<i class="challenge-dot"></i>每一枚都是你给自己的证明</p>
    </header>
    <div class="challenge-cards">
      ${cards}
      <div class="challenge-card coming">
        <strong>更 多 挑 战</strong>
        <span>即将推出 · 敬请期待</span>
      </div>
    </div>`;
}

/**
 * `state` doubles as the CSS class of the card. It is not the status of the instance: a run whose
 * days are over is drawn as 'completed' while its status remains 'active'.
 */
interface CardParts {
  state: 'pending' | 'active' | 'completed';
  stamp: string;
  tag?: string;
  body: TemplateResult;
  footer: TemplateResult;
  button: TemplateResult;
}

function challengeCard(definition: ChallengeDefinition, instance: ChallengeInstance | undefined, number: string) {
  const { state, stamp, tag, body, footer, button } = cardParts(definition, instance);
  return html`<article class="card challenge-card ${state}">
    <div class="challenge-stamp"><b>${stamp}</b><small>${number}</small></div>
    <h2 class="card-title">${definition.name}</h2>
    ${tag ? html`<span class="tag">${tag}</span>` : ''}
    <div class="challenge-card-body">${body}</div>
    <footer><span>${footer}</span>${button}</footer>
  </article>`;
}

/**
 * Shared by both kinds of finished card. The seals are those of the challenge as a whole, not of
 * this run alone.
 */
const lookBack = ({ id, definitionId }: ChallengeInstance): Pick<CardParts, 'footer' | 'button'> => ({
  footer: html`已获 <b>${countUnlockedForChallenge(definitionId)}</b> 枚印章`,
  button: html`<button class="btn btn-quiet" type="button" @click=${() => openInstance(id)}>查看详情 →</button>`,
});

function cardParts(definition: ChallengeDefinition, instance?: ChallengeInstance): CardParts {
  const { id, description, durationDays } = definition;
  // Must stand before the next check, which also matches the status 'active'; the other way round,
  // an ended run would still invite the user to check in.
  if (instance?.status === 'active' && !isRunning(instance)) {
    const { totalDays, maxStreak } = computeInstanceStats(instance.id);
    return {
      state: 'completed',
      stamp: '已结束',
      body: html`<p>${durationDays} 天里完成了 ${totalDays} 天 · 最长连续 ${maxStreak} 天</p>`,
      ...lookBack(instance),
    };
  }
  if (instance?.status === 'active') {
    return {
      state: 'active',
      stamp: '进行中',
      tag: `第 ${getDayIndex(instance, eveningDay())} / ${durationDays} 天`,
      body: html`<p>${description}</p>
        ${miniChain(instance, definition)}`,
      footer: html`最长连续 <b>${computeInstanceStats(instance.id).maxStreak}</b> 天`,
      button: html`<button class="btn btn-primary" type="button" @click=${() => openInstance(instance.id)}>
        去打卡
      </button>`,
    };
  }
  if (instance?.status === 'completed') {
    // `completedAt` holds a UTC timestamp, so it passes through a `Date` before it is named as a
    // day. A run without one shows a dash.
    const date = instance.completedAt ? dayText(localDateStr(new Date(instance.completedAt))) : '-';
    return {
      state: 'completed',
      stamp: '已完成',
      body: html`<p class="challenge-finished">
        ${renderSeal('completion', { size: 24, gold: true })}完成于 ${date} · 最长连续
        ${computeInstanceStats(instance.id).maxStreak} 天
      </p>`,
      ...lookBack(instance),
    };
  }
  // Reached without an instance, and also when the last one was abandoned or deleted: the
  // challenge is then offered like a new one.
  return {
    state: 'pending',
    stamp: '待挑战',
    tag: `${durationDays} 天`,
    body: html`<p>${description}</p>`,
    footer: html`可获 <b>${achievementsOfChallenge(id).length}</b> 枚印章`,
    button: html`<button class="btn btn-primary" type="button" @click=${() => startAndOpen(id)}>开始挑战</button>`,
  };
}

/**
 * Shows the first days of the run, not the latest ones. For 50 days on day 30 it draws 21 cells,
 * none of them 'today', and the text behind them names day 30. On day 5 the text is just '→更多',
 * and a challenge of up to 21 days has no text.
 */
function miniChain(instance: ChallengeInstance, { durationDays }: ChallengeDefinition): TemplateResult {
  const day = getDayIndex(instance, eveningDay());
  const cells = dayStates(instance, Math.min(durationDays, CHAIN_DAYS)).map(
    (state) => html`<i class="challenge-day ${state}"></i>`,
  );
  const more = day > CHAIN_DAYS ? `→更多（今第 ${day} 天）` : '→更多';
  return html`<div class="challenge-chain"><div>${cells}</div>${durationDays > CHAIN_DAYS ? html`<span>${more}</span>` : ''}</div>`;
}
