/*
 * Draws the album of all defined achievements, unlocked or not, and lets unlocked seals be put on
 * and taken off. The definitions decide which cells there are and in what order; the stored
 * unlocks only decide how each one looks. A click saves a changed list and draws nothing itself:
 * the store's event redraws the album while it is open.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { AchievementUnlock } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import {
  ACHIEVEMENT_DEFS,
  type AchievementDefinition,
  conditionOf,
  isHighTier,
} from '../shared/achievement-definitions';
import { getChallengeDef, shortName } from '../shared/challenge-definitions';
import { getAchievements, saveAchievements } from './challenge-records';
import { countCollected } from './challenge-sidebar';
import { renderSeal } from './seal';

const dialog = new Dialog('achievement-modal');

// Also when the disk has refused a seal that was just put on.
Store.on('userAchievements', () => dialog.isOpen && drawAlbum());

export function openAchievementModal(): void {
  drawAlbum();
  dialog.open();
}

function drawAlbum(): void {
  const body = byId('achievement-modal-body');
  if (!body) return;
  // If an achievement has several unlocks, the last one wins here. The toggle searches from the
  // end for the same reason, so a click changes the unlock that is shown.
  const unlocks = new Map(getAchievements().map((unlock) => [unlock.definitionId, unlock]));
  const album = html`<header class="achievement-album-head">
      <h3>成 就 印 章 册</h3>
      <p class="page-note">
        已收集 ${countCollected()} / ${ACHIEVEMENT_DEFS.length}<i class="challenge-dot"></i>点击印章装备为主勋章
      </p>
    </header>
    <ul class="achievement-grid">${ACHIEVEMENT_DEFS.map((definition) => cell(definition, unlocks.get(definition.id)))}</ul>
    <p class="achievement-note">
      <b>关于印章册</b>　挑战过程中达成的每一个里程碑，都会在这里盖下一枚印章。已点亮的印章永久属于你，<b>不会因挑战删除而消失</b>。
    </p>`;
  render(album, body);
}

function cell(definition: AchievementDefinition, unlock?: AchievementUnlock): TemplateResult {
  const { id, name, glyph, rule } = definition;
  const condition = conditionOf(definition);
  // Only some rules belong to a challenge; for those its short name goes before the condition.
  const challenge = 'challengeId' in rule ? getChallengeDef(rule.challengeId) : null;
  const equipped = unlock?.equipped ?? false;
  // Gold needs both a high tier and an unlock, so a locked seal doesn't give its tier away.
  const look = { size: 56, locked: !unlock, gold: unlock && isHighTier(definition), equipped } as const;
  const state = equipped ? 'equipped' : unlock ? 'unlocked' : 'locked';
  return html`<li>
    <button
      class="achievement-cell ${state}"
      type="button"
      title=${condition}
      aria-pressed=${equipped}
      ?disabled=${!unlock}
      @click=${() => toggleEquippedAchievement(id)}
    >
      ${renderSeal(glyph, look)}
      <strong>${name}</strong>
      <small>${challenge ? `${shortName(challenge)} · ` : ''}${condition}</small>
      <em>${{ equipped: '已装备', unlocked: '点击装备', locked: '未解锁' }[state]}</em>
    </button>
  </li>`;
}

/** Any number of seals can be worn; the home page shows the one put on first. */
function toggleEquippedAchievement(definitionId: string): void {
  const unlocks = getAchievements();
  const worn = unlocks.findLast((unlock) => unlock.definitionId === definitionId);
  if (!worn) return;
  const equipped = !worn.equipped;
  // The time of putting on serves as the order, so a seal taken off and put on again moves behind
  // the others. -1 marks one that isn't worn.
  const changed = { ...worn, equipped, equippedOrder: equipped ? Date.now() : -1 };
  // Compares the object itself, not the id, so another unlock of the same achievement stays as it
  // was. The list and the unlock are copied, not changed in place.
  saveAchievements(unlocks.map((unlock) => (unlock === worn ? changed : unlock)));
}
