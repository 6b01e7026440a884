/*
 * Draws the growth force, the attributes and the behaviour log into places that the caller names
 * or that the page already has. The lists are lit templates passed through `draw`, which takes
 * over a container at its first use and updates it afterwards. The force card is existing markup
 * whose texts and ring are set directly. A missing place is skipped without an error. `placeOf`,
 * `percent`, `draw` and `recentLogs` also serve the growth page.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { timeName } from '../../../base/data/shared/day-names';
import { ownValue } from '../../../base/data/shared/objects';
import { byId, setText } from '../../../base/dom/page/elements';
import { Motion } from '../../../shell/ui/page/motion/motion';
import { ATTR_META, ATTRS, expForNextLevel, getLevelTitle } from '../shared/attributes';
import { type BehaviourGroup, gainsOf, newestBehaviours, sourceLabel } from '../shared/behaviour-groups';
import { FULL_FORCE, stageOf, trendOf } from '../shared/growth-stages';
import { getEvents, getGrowthForce, getStats } from './growth-engine';

type Place = string | HTMLElement;

/**
 * Circumference of a circle of radius 55, about 345.6. It must match the radius of the drawn ring,
 * or the filled part will be off.
 */
const RING_LENGTH = 2 * Math.PI * 55;

export const placeOf = (place: Place): HTMLElement | null => (typeof place === 'string' ? byId(place) : place);

/**
 * `whole` must not be 0, as the result would be NaN or Infinity and make an unusable width.
 */
export const percent = (part: number, whole: number): number => Math.round((part / whole) * 100);

/**
 * Held weakly, so a container that has left the page can still be collected.
 */
const drawn = new WeakSet<HTMLElement>();

/** Takes the place of whatever the container's owner had in it. */
export function draw(template: TemplateResult, container: HTMLElement): void {
  // Lit keeps foreign content beside its own, so the first draw clears it. Later draws must not:
  // lit would lose the nodes it updates.
  if (!drawn.has(container)) container.replaceChildren();
  drawn.add(container);
  render(template, container);
}

/** Fills the growth-force card of the page; its ring and texts roll on from what they show. */
export function renderGrowthForce(): void {
  if (!byId('life-sim-growth-force-card')) return;
  const force = getGrowthForce();
  const stage = stageOf(force);
  const value = byId('life-sim-growth-force-value');
  if (value) Motion.tickTo(value, Math.round(force));
  setText('life-sim-growth-force-trend', trendOf(force));
  setText('life-sim-growth-force-stage', stage.name);
  setText('life-sim-growth-force-hint', stage.hint);
  const ring = document.getElementById('life-sim-growth-ring');
  ring?.style.setProperty('stroke-dasharray', String(RING_LENGTH));
  // The single dash is as long as the ring, and the offset hides what is missing: at half force
  // about 172.8 stays hidden, at full force 0. The cap at 1 keeps a higher force from pushing the
  // offset below 0.
  ring?.style.setProperty('stroke-dashoffset', String(RING_LENGTH * (1 - Math.min(force / FULL_FORCE, 1))));
}

/** The five attributes with level and progress. */
export function renderAttributes(place: Place): void {
  const container = placeOf(place);
  if (!container) return;
  const stats = getStats();
  const cells = ATTRS.map((attr) => {
    const { label, color, icon } = ATTR_META[attr];
    const { level, exp } = stats[attr];
    const need = expForNextLevel(level);
    return html`<div class="life-sim-attr" data-attr=${attr} style="--attr: ${color}">
      <span class="life-sim-attr-icon" aria-hidden="true">${icon}</span>
      <span class="life-sim-attr-label">${label}</span>
      <span class="life-sim-attr-level" data-level=${level}></span>
      <span class="life-sim-attr-title">${getLevelTitle(level)}</span>
      <span class="progress life-sim-attr-bar" title="${exp} / ${need}">
        <span class="progress-fill" style="width: ${percent(exp, need)}%"></span>
      </span>
    </div>`;
  });
  draw(html`<div class="life-sim-attrs">${cells}</div>`, container);
  // The level spans are empty in the template because their text is written here, after `draw` has
  // put them in the page. The target travels through `data-level`, which gives a string.
  for (const element of container.querySelectorAll<HTMLElement>('.life-sim-attr-level'))
    Motion.tickTo(element, Number(element.dataset.level), { prefix: 'Lv.' });
}

/** The newest behaviours of the whole log. */
export function renderLogs(place: Place, limit = 5): void {
  const container = placeOf(place);
  // A limit of 0 also means 5.
  if (container) draw(recentLogs(newestBehaviours(getEvents(), limit || 5, new Date())), container);
}

export function recentLogs(groups: BehaviourGroup[]): TemplateResult {
  if (groups.length === 0) return html`<p class="life-sim-empty">还没有近期成长记录，去完成一件小事吧</p>`;
  return html`<ol class="life-sim-logs">${groups.map(logRow)}</ol>`;
}

function logRow(group: BehaviourGroup): TemplateResult {
  // A group without a bonus gives undefined, and the row then has no tag.
  const reason = group.items.find((event) => event.isBonus)?.bonusReason;
  const gains = gainsOf(group).map(({ attribute, value }) => {
    // The log may name an attribute that the table lacks; the row then shows the raw name without
    // a colour.
    const meta = ownValue(ATTR_META, attribute);
    return html`<span class="life-sim-log-gain" style=${meta ? `--attr: ${meta.color}` : ''}
      >${meta?.label ?? attribute} +${value}</span
    >`;
  });
  return html`<li class="life-sim-log">
    <time>${timeName(Date.parse(group.timestamp))}</time>
    <span class="life-sim-log-source">${sourceLabel(group.actionType)}</span>
    <span class="life-sim-log-arrow">→</span>
    <span class="life-sim-log-gains">${gains}${reason ? html`<span class="tag gold">${reason}</span>` : ''}</span>
  </li>`;
}
