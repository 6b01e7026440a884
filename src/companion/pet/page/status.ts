/*
 * Draws the pet's needs, level, bond and coins into fixed places of the page with lit-html.
 * `renderStatus` and `renderCoins` build templates from the pet they get and render them over what
 * stood there before. The level is the exception: it comes from `levelNow`, not from the argument,
 * so both have to tell of the same pet. Hints are built as lists of lines, which feed the visible
 * bubble and, where there is one, the `aria-label`.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, setText } from '../../../base/dom/page/elements';
import { ATTR_META, ATTRS } from '../../../life/growth/shared/attributes';
import { modules } from '../../../shell/modules/page/modules';
import { Router } from '../../../shell/ui/page/router';
import { dailyEarned, ECONOMY } from '../../gacha/shared/coins';
import { NEED_LABELS, NEEDS, type Needs } from '../shared/care';
import { bondOf, MAX_PET_LEVEL, STAGES, totalExpToLevel } from '../shared/growth';
import { historyLine } from '../shared/history';
import type { Pet } from '../shared/record';
import { openRecords } from './history';
import { openManual } from './manual';
import { levelNow } from './pet';
import { tip } from './tips';

/** Past the switch to the home page. */
const SCROLL_AFTER_MS = 650;

/** The stage whose distance is told on the way there. */
const BLOOM = STAGES[2]!;

/**
 * Counts within the level: if it begins at 100 and the next at 150, a total of 120 reads 20 / 50.
 * The highest level returns early, as there is no next one to measure against.
 */
function levelTip({ total, level, stage }: ReturnType<typeof levelNow>): string[] {
  const title = `Lv.${level} · ${stage.name}`;
  if (level >= MAX_PET_LEVEL) return [title, `已满级 · 累计经验 ${total}`];
  const start = totalExpToLevel(level);
  const way = `本级 ${total - start} / ${totalExpToLevel(level + 1) - start}`;
  return level < BLOOM.min ? [title, way, `距「${BLOOM.name}」${BLOOM.min - level} 级`] : [title, way];
}

/** The level in its ring, which closes on the way to the next one. */
function levelRing(): TemplateResult {
  const info = levelNow();
  const lines = levelTip(info);
  // The last circle has a `pathLength` of 100, so its way is a percentage: a progress of 0.256
  // becomes 26.
  return html`<div class="pet-level pet-tip-host" tabindex="0" role="img" aria-label=${lines.join(' · ')}>
    <svg viewBox="0 0 100 100" aria-hidden="true">
      <circle cx="50" cy="50" r="44"></circle>
      <circle cx="50" cy="50" r="44"></circle>
      <circle cx="50" cy="50" r="44" pathLength="100" style="--way: ${Math.round(info.progress * 100)}"></circle>
    </svg>
    <span class="pet-level-number"><small>Lv.</small>${info.level}</span>
    ${tip(lines)}
  </div>`;
}

/**
 * Cuts decimals before anything else, so the bar, the number and the `low` mark agree: 29.9 shows
 * 29 and is low, 30 is not.
 */
export const needBars = (needs: Needs): TemplateResult =>
  html`<dl class="pet-needs">
    ${NEEDS.map((need) => {
      const value = Math.trunc(needs[need]);
      return html`<div class="pet-need ${value < 30 ? 'low' : ''}">
        <dt>${NEED_LABELS[need]}</dt>
        <dd class="progress"><div class="progress-fill" style="width: ${value}%"></div></dd>
        <dd class="pet-need-value">${value}</dd>
      </div>`;
    })}
  </dl>`;

/**
 * The highest bond has no `next`, and the line with the distance falls away.
 */
function bondTip(intimacy: number): string[] {
  const { name, next } = bondOf(intimacy);
  const lines = [`羁绊：${name}`, `亲密度 ${intimacy}`];
  return next ? [...lines, `距「${next.name}」${next.min - intimacy}`] : lines;
}

function attributesTip(): string[] {
  // Without stats, or for an attribute they lack, level 1 is shown.
  const stats = modules.LifeSim?.getStats();
  return ['五维来源', ATTRS.map((attr) => `${ATTR_META[attr].label} ${stats?.[attr]?.level ?? 1}`).join(' · ')];
}

function recentTip({ history }: Pet): string[] {
  // The history grows at its end, so the last two are turned round to put the newest first.
  // `slice` copies, which leaves the pet's own list in order.
  const newest = history.slice(-2).toReversed();
  const lines = newest.map((entry) => `${dayName(localDateStr(new Date(entry.ts)))} ${historyLine(entry)}`);
  return ['成长史 · 最近', ...(lines.length > 0 ? lines : ['还没有成长记录'])];
}

export function showAttributes(): void {
  Router.navigateTo('welcome');
  // The attributes are looked up when the time is over, not before, and a page without them is
  // left where it is.
  setTimeout(() => byId('life-sim-attrs')?.scrollIntoView({ behavior: 'smooth', block: 'center' }), SCROLL_AFTER_MS);
}

/** A button that tells something, and may lead on. */
function infoButton(icon: string, lines: string[], open: () => void): TemplateResult {
  return html`<button class="icon-btn pet-tip-host" type="button" aria-label=${lines.join(' · ')} @click=${open}>
    <svg class="icon"><use href=${icon}></use></svg>${tip(lines)}
  </button>`;
}

function infoButtons(pet: Pet): TemplateResult {
  // Asked anew at each render: without this module its button is left out.
  const dressingRoom = modules.LorwenPetAppearance;
  const look = ['角色形象定制', '五官、装饰和它们的位置'];
  return html`${infoButton('#i-pentagon', attributesTip(), showAttributes)}
  ${infoButton('#i-book-open', recentTip(pet), openRecords)}
  ${dressingRoom ? infoButton('#i-palette', look, () => dressingRoom.open()) : nothing}
  ${infoButton('#i-wrench', ['饲养手册', '抽蛋配方 · 相处方式 · 硬币账本'], openManual)}`;
}

function headBrief({ history, intimacy }: Pet): string {
  const since = history[0] ? localDateStr(new Date(history[0].ts)).slice(5) : localDateStr();
  return `UNDER THE LAMP · SINCE ${since} · ${intimacy} AFFINITY`;
}

/** What stands left of the stage. */
export function renderStatus(pet: Pet): void {
  const { stage } = levelNow();
  const status = html`${levelRing()}
    <p class="pet-rank">
      ${stage.name}<span class="pet-bond pet-tip-host" tabindex="0">
        <svg class="icon"><use href="#i-heart"></use></svg>${bondOf(pet.intimacy).name}${tip(bondTip(pet.intimacy))}
      </span>
    </p>
    ${needBars(pet.states)}
    <div class="pet-info">${infoButtons(pet)}</div>`;
  // lit-html changes just the parts that differ, so a focused button keeps its focus through a new
  // render. The element must exist by now.
  render(status, byId('pet-page-status')!);
  setText('pet-page-head-brief', headBrief(pet));
}

export function coinLines(pet: Pet): string[] {
  const left = ECONOMY.DAILY_CAP - dailyEarned(pet, localDateStr());
  return [
    `硬币余额 ${pet.coins}`,
    '喂食 · 互动 · 升级 · 行为得币',
    `今日还可得 ${left}（抽一次 ${ECONOMY.DRAW_COST}）`,
  ];
}

/** The coins, beside the machine that takes them. */
export function renderCoins(pet: Pet): void {
  const badge = html`<span class="pet-coins pet-tip-host" tabindex="0">
    <svg class="icon"><use href="#i-coins"></use></svg>硬币 <strong>${pet.coins}</strong>${tip(coinLines(pet))}
  </span>`;
  render(badge, byId('pet-page-coins')!);
}
