/*
 * Connects the pet to the rest of the app: it publishes the modules, binds the controls and
 * subscribes to whatever may change the pet or its look. All this happens in `registerPet`, before
 * there is a pet; `start` wakes it once the Store is ready. From then on changes run one way: a
 * new day or new stats call `refresh`, and the listeners redraw from the current pet.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { publish } from '../../../shell/modules/page/modules';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { Store } from '../../../shell/store/page/store';
import { onNewDay } from '../../../shell/ui/page/new-day';
import { registerPage } from '../../../shell/ui/page/pages';
import type { EmotionId } from '../../engine/page/api';
import { STAMP_DEFS } from '../shared/stamps';
import { stateLine } from '../shared/state-line';
import { bindBehaviorControls, fillSettingsCard } from './behavior-controls';
import { PetBus } from './bus';
import { bindDish, foldDish } from './care';
import { celebrateLevel } from './celebration';
import { checkStamps, spendForDraw } from './draws';
import { bindManual } from './manual';
import { currentMood } from './mood';
import { renderElsewhere } from './panel';
import { currentPet, refresh, wakePet, whenLevelRises, whenPetChanges } from './pet';
import { followEvenings } from './pet-diary';
import { closePage, openPage, renderPage } from './pet-page';
import { followBehavior, rewardStreak } from './rewards';
import { bindStage } from './stage';
import { keepTipsInside } from './tips';

export const PetStamps = { STAMP_DEFS };
/**
 * What other modules may call. A refresh or a page redraw before the pet has started does nothing.
 */
export const LorwenPet = {
  refresh,
  rewardStreak,
  /** "" before the pet has started. */
  buildStateLine: (isBadTime?: boolean) => stateLine(currentPet()?.states, isBadTime),
  /** Before the avatar shows a reply. */
  adjustReplyEmotion: (id: EmotionId | null): EmotionId => id || currentMood(),
  spendForDraw,
  refreshPage: renderPage,
};

/**
 * The pet wakes first: stamps and diary both read the current pet and give up without one.
 */
function start(): void {
  wakePet();
  attempt('宠物印章', checkStamps);
  attempt('宠物日记', followEvenings);
  fillSettingsCard();
}

export function registerPet(): void {
  registerSettingsCards({
    page: 'pet',
    fill: fillSettingsCard,
    words: {
      'settings-pet-card': [
        '养成与命运扭蛋',
        '养成、宠物、扭蛋、命运扭蛋、抽蛋、硬币、喂食、浮标、角色形象、Lorwen形象、打扮间',
      ],
    },
  });
  publish('PetBus', PetBus);
  publish('PetStamps', PetStamps);
  publish('LorwenPet', LorwenPet);

  bindStage();
  bindDish();
  bindManual();
  bindBehaviorControls();
  keepTipsInside();

  // The day and the user's stats both feed `refresh`: one moves the pet's calendar on, the other
  // decides its level.
  onNewDay(refresh);
  PetBus.on(followBehavior);
  Store.on('lifeSimStats', refresh);
  // These have to be in place before `start`, because waking the pet already announces a change.
  // `refresh` also announces one when the pet stays the same, so a drawing that depends on the
  // user's stats keeps up.
  whenPetChanges(checkStamps);
  whenPetChanges(renderPage);
  whenPetChanges(renderElsewhere);
  // Called only after the new level has been stored. Levels found while the pet wakes pass without
  // it.
  whenLevelRises(celebrateLevel);
  document.addEventListener('store-ready', start);
  // Entering and leaving start and stop the page's timer and the pet's talking, while changes in
  // between arrive through `renderPage`.
  registerPage({ route: 'pet', section: 'pet-section', enter: openPage, leave: closePage, escape: foldDish });
}
