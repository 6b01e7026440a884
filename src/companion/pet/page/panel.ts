/*
 * Shows the pet outside its own page: as a strip below the home page's character and, after a
 * click on that, as a dialog with its level, needs, care, history and attributes.
 * `renderElsewhere` redraws both from the current pet, and the dialog skips this while closed. An
 * open dialog also redraws every second and has a character of its own, both of which end in
 * `onClosed`.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { byId, el } from '../../../base/dom/page/elements';
import { ATTR_META, ATTRS } from '../../../life/growth/shared/attributes';
import { modules } from '../../../shell/modules/page/modules';
import { Dialog } from '../../../shell/ui/page/dialog';
import { sleepAfterOf } from '../../engine/shared/idle-times';
import { NEED_LABELS, NEEDS } from '../shared/care';
import { bondOf, MAX_PET_LEVEL, totalExpToLevel } from '../shared/growth';
import type { Pet } from '../shared/record';
import { careButtons, snackRow } from './care';
import { historyList } from './history';
import { currentPet, levelNow } from './pet';
import { coinLines, needBars, showAttributes } from './status';

const dialog = new Dialog('pet-modal', { onClosed });
let seconds: ReturnType<typeof setInterval> | undefined;

/**
 * Takes a fraction, not a percentage: 0.456 gives a width of 46%.
 */
const expBar = (progress: number): TemplateResult =>
  html`<div class="progress"><div class="progress-fill" style="width: ${Math.round(progress * 100)}%"></div></div>`;

function rank({ intimacy }: Pet): TemplateResult {
  const { total, level, progress, stage } = levelNow();
  // Experience is a running total, so the level's start is taken off both sides. If a level began
  // at 300 and the next at 450, a total of 360 would read 60 / 150. At the highest level there is
  // no next one to count towards, so the total stands alone.
  const start = totalExpToLevel(level);
  const exp =
    level >= MAX_PET_LEVEL
      ? `已满级 · 累计经验 ${total}`
      : `经验 ${total - start} / ${totalExpToLevel(level + 1) - start}`;
  return html`<p><strong>Lv.${level}</strong> ${stage.name} · ${bondOf(intimacy).name} · ${intimacy}</p>
    ${expBar(progress)}
    <p class="hint">${exp}</p>`;
}

function attributes(): TemplateResult {
  // Until the user's stats can be read, each attribute shows level 1.
  const stats = modules.LifeSim?.getStats();
  return html`<ul class="pet-attributes">
    ${ATTRS.map((attr) => {
      const { label } = ATTR_META[attr];
      return html`<li>${label}<strong>Lv.${stats?.[attr]?.level ?? 1}</strong></li>`;
    })}
  </ul>`;
}

function renderPanel(): void {
  const pet = currentPet();
  // Changes of the pet arrive here whether or not the dialog is open.
  if (!pet || !dialog.isOpen) return;
  const body = html`${rank(pet)} ${needBars(pet.states)}
    <div class="pet-cares">${careButtons(pet)}</div>
    ${snackRow(pet)}
    <h3 class="card-title">成长史</h3>
    ${historyList(pet.history)}
    <h3 class="card-title">五维成长（角色等级来源）</h3>
    ${attributes()}
    <button
      class="btn btn-quiet"
      type="button"
      @click=${() => {
        dialog.close();
        showAttributes();
      }}
    >
      查看完整五维成长 →
    </button>`;
  render(body, byId('pet-modal-body')!);
}

/**
 * Without this the timer would go on, and the next opening would start a second one beside it.
 */
function onClosed(): void {
  clearInterval(seconds);
  modules.LorwenAvatar?.endNamed('pet-modal');
}

/** The pet's state over another page. */
function openPanel(): void {
  const pet = currentPet();
  if (!pet || dialog.isOpen) return;
  // Opens before rendering, because `renderPanel` does nothing while the dialog is closed.
  dialog.open();
  renderPanel();
  const idle = { standbyAfter: 45_000, sleepAfter: sleepAfterOf(pet.behavior) };
  // Created here and not in `renderPanel`, which runs each second and would start the character
  // anew every time.
  modules.LorwenAvatar?.createNamed('pet-modal', byId('pet-modal-stage')!, { idle, lite: true });
  // Redraws even when the pet hasn't changed, for what depends on the clock alone.
  seconds = setInterval(renderPanel, 1000);
}

function strip(pet: Pet): TemplateResult {
  const { total, level, progress, stage } = levelNow();
  // Needs can be fractions; they are cut, not rounded, so 79.9 shows as 79 and 100 appears only
  // when it is reached.
  return html`<span><strong>Lv.${level}</strong> ${stage.name}</span>
    <span title=${coinLines(pet).join(' · ')}>硬币 ${pet.coins}</span>
    <span class="pet-hud-exp" title="累计经验 ${total}">${expBar(progress)}</span>
    ${NEEDS.map((need) => html`<span class="count">${NEED_LABELS[need]} ${Math.trunc(pet.states[need])}</span>`)}`;
}

/** A strip below the home page's character, wherever a page has one. */
function renderHud(pet: Pet): void {
  const stage = byId('welcome-avatar-stage');
  if (!stage) return;
  let hud = byId('pet-hud');
  // The button is made once and then found by its id, so it gets a single click listener, and
  // later renders only update its content.
  if (!hud) {
    hud = el('button', { id: 'pet-hud', type: 'button', title: '点击打开 Pet 面板' });
    hud.addEventListener('click', openPanel);
    stage.after(hud);
  }
  render(strip(pet), hud);
}

export function renderElsewhere(): void {
  const pet = currentPet();
  if (!pet) return;
  renderHud(pet);
  renderPanel();
}
